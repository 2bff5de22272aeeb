#include "publish/job/DeviceCopies.h"
#include "PublishFixture.h"
#include "qvxcore/Utf.h"

#include <functional>

namespace {

class Dialog : public ZqPlPlotProgress {
public:
    int sheetCancelledAt = -1; // position of the progress bar; -1: never
    std::function<bool()> cancelsPlot = [] { return false; };

    bool isPlotCancelled() override { return cancelsPlot(); }
    bool isSheetCancelled() override { return sheetCancelledAt >= 0 && position_ >= sheetCancelledAt; }
    void setRange(int, int) override { position_ = 0; }
    void getRange(int& lower, int& upper) const override { lower = upper = 0; }
    void setPosition(int position) override { position_ = position; }
    int position() const override { return position_; }

private:
    int position_ = 0;
};

}

class DeviceCopies : public PublishFixture {
protected:
    DeviceCopies()
    {
        std::filesystem::create_directory(folder / "spool");
        std::filesystem::create_directories(folder / "home");
        writeFile(folder / "home/Plotter.kpc", "base=PostScript.kpc\nfolder=" + (folder / "spool") + "\n");
        writeFile(folder / "plan.krt", R"(<drawing version="1"><layout name="A" tab="1" media="A4" plot="layout"/>
            <layout name="B" tab="2" media="A4" plot="layout"/></drawing>)");
        list.entries.resize(2);
        for (const char* name : {"A", "B"}) {
            writeFile(folder / name, std::string(10000, *name));
            ZqPlDSDEntry& entry = list.entries[plots.size()];
            entry.krtName = entry.orgSheetPath = path("plan.krt");
            entry.layout = QVXCore::toUtf16(name);
            plots.push_back({&entry, path(name), device("Plotter")});
        }
        list.sheetType = list.devices;
        list.noOfCopies = 3;
    }

    std::shared_ptr<ZqPlPlotConfig> device(const char* name)
    {
        return zqplPlotConfigManagerPtr()->load(path("home/" + std::string(name) + ".kpc"));
    }

    bool send()
    {
        publish::JobLog log({});
        log.startJob(list, true);
        PlotProgressHelper progress(nullptr, false, 2, &dialog, true, true);
        devices = publish::DeviceCopies{list, plots, true, log, progress}.send();
        log.isPublished = !devices.empty();
        const bool isComplete = !log.isCancelled;
        result = log.finish();
        return isComplete;
    }

    // Returns a letter for each plot in the device's folder: first the first copy of each sheet, then the second copies
    // and so on. Incomplete plots are left out.
    std::string spooled() const
    {
        std::string names;
        for (const char* name :
            {"plan-A-1.ps", "plan-B-1.ps", "plan-A-2.ps", "plan-B-2.ps", "plan-A-3.ps", "plan-B-3.ps"})
            if (readFile(folder / (std::string("spool/") + name)) == std::string(10000, name[5])) names += name[5];
        return names;
    }

    ZqPlDSDData list;
    ZqArray<publish::WaitingPlot> plots;
    Dialog dialog;
    ZqPublishJobResult result;
    std::set<ZqString> devices;
};

TEST_F(DeviceCopies, areSentAsCollatedSets)
{
    for (const int copies : {0, 3}) { // 0 copies count as 1
        list.noOfCopies = copies;
        EXPECT_TRUE(send());
        EXPECT_EQ(spooled(), copies == 0 ? "AB" : "ABABAB");
        EXPECT_EQ(result, zqPublished);
    }
    // The first set is complete before the second one starts.
    std::filesystem::remove_all(folder / "spool");
    std::filesystem::create_directory(folder / "spool");
    dialog.cancelsPlot = [this] { return spooled().size() == 3; };
    send();
    EXPECT_EQ(spooled(), "ABA");
}

TEST_F(DeviceCopies, areSentToTheDeviceOfTheirSheet)
{
    std::filesystem::create_directory(folder / "hall");
    writeFile(folder / "home/Hall.kpc", "base=PostScript.kpc\nfolder=" + (folder / "hall") + "\n");
    plots[1].device = device("Hall");
    EXPECT_TRUE(send());
    EXPECT_EQ(spooled(), "AAA");
    EXPECT_EQ(readFile(folder / "hall/plan-B-3.ps"), std::string(10000, 'B'));
    EXPECT_EQ(devices, (std::set<ZqString>{u"Hall", u"Plotter"}));
}

TEST_F(DeviceCopies, areStillSentToOtherDevicesWhenOneFails)
{
    std::filesystem::create_directory(folder / "gone");
    writeFile(folder / "home/Gone.kpc", "base=PostScript.kpc\nfolder=" + (folder / "gone") + "\n");
    plots[0].device = device("Gone");
    std::filesystem::remove(folder / "gone");
    EXPECT_TRUE(send());
    EXPECT_EQ(spooled(), "BBB");
    const std::string log = readFile(folder / "home/plot.log");
    const size_t error = log.find("Error 4037: The plot device is not available: Gone.kpc, " + folder / "gone");
    EXPECT_NE(error, log.npos) << log;
    EXPECT_EQ(error, log.rfind("Error")) << "Only the first copy must be tried and logged\n" << log;
    EXPECT_EQ(result, zqPublishedWithErrors);
}

TEST_F(DeviceCopies, leaveNoPartialFileWhenCancelled)
{
    dialog.sheetCancelledAt = 2;
    EXPECT_FALSE(send());
    EXPECT_TRUE(std::filesystem::is_empty(folder / "spool"));
}
