#include "publish/services/BackgroundPlot.h"
#include "PublishFixture.h"
#include "publish/job/ProxyPlotter.h"
#include "qvxcore/Utf.h"

// Offers the functions of a module that plots in the background, and records how they are called.
class BackgroundPlot : public PublishFixture {
protected:
    BackgroundPlot()
    {
        calls.clear();
        zqrxRegisterService(u"BGPLOT");
        offer<bool(ZqPlDSDData&)>(u"zqbgPackageAndRun", [](ZqPlDSDData& received) {
            calls += number(received.entries.size()) + u" sheets of type " + number(size_t(received.sheetType)) + u"; ";
            return acceptsLists;
        });
        offer<void(const ZqPlDSDEntry&, int, int)>(
            u"zqbgCurrentSheetInfo", [](const ZqPlDSDEntry& sheet, int i, int count) {
                calls += sheet.title + u' ' + number(size_t(i)) + u'/' + number(size_t(count)) + u"; ";
            });
        offer<void(ZqText)>(u"zqbgQVXOutput", [](ZqText file) { calls += file.substr(file.rfind(u'/') + 1); });

        writeFile(folder / "house.krt", R"(<drawing version="1">
            <pagesetup name="PDF" config="KRT To PDF.kpc" media="A4"/>
            <layout name="Ground" tab="1" media="A4" plot="layout"/>
            <layout name="Upper" tab="2" media="A4" plot="layout"/>
        </drawing>)");
        list.sheetType = list.onePdf;
        list.destinationName = path("all.pdf");
        for (const ZqText layout : {u"Ground", u"Upper"}) {
            ZqPlDSDEntry& sheet = list.entries.emplace_back();
            sheet.krtName = path("house.krt");
            sheet.title = sheet.layout = layout;
        }
    }

    template<class Function> static void offer(ZqText name, Function* function)
    {
        zqrxRegisterFunction(u"BGPLOT", name, reinterpret_cast<void*>(function));
    }
    static ZqString number(size_t value) { return QVXCore::toUtf16(std::to_string(value)); }

    static inline ZqString calls;
    static inline bool acceptsLists;
    ZqPlDSDData list;
};

TEST_F(BackgroundPlot, receivesTheWholeList)
{
    zqbgAllowBGPlot = true;
    list.sheetType = list.devices;
    for (ZqPlDSDEntry& sheet : list.entries) {
        sheet.setupType = sheet.ofDrawing;
        sheet.NPS = u"PDF"; // its device writes PDF, so the list becomes one PDF file
    }
    for (const bool accepts : {true, false}) {
        acceptsLists = accepts;
        host::commands().failed = false;
        BgPackagingAndPublish(list, publish::Job(list).data, true);
        EXPECT_EQ(host::commands().failed, !accepts) << "The command must fail exactly if the list is not accepted";
    }
    EXPECT_EQ(calls, u"2 sheets of type 6; 2 sheets of type 6; ");
    EXPECT_FALSE(std::filesystem::exists(folder / "all.pdf")) << "The job must not run in this process, too";
}

TEST_F(BackgroundPlot, isNotifiedOfEachSheetAndFile)
{
    background().isThisProcess = true;
    publish::Job job(list);
    BgPackagingAndPublish(list, job.data, true);
    EXPECT_EQ(calls, u"Ground 1/2; Upper 2/2; all.pdf");
    EXPECT_EQ(printed.find("Wrote"), printed.npos) << printed;
}
