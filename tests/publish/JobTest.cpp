#include "PublishFixture.h"
#include "host/PdfPage.h"
#include "publish/JobPlotter.h"
#include "qvxcore/Utf.h"

#include <functional>
#include <set>

class PublishJob : public PublishFixture {
protected:
    PublishJob()
    {
        writeFile(folder / "house.krt", R"(<drawing version="1">
            <pagesetup name="Small" config="KRT To PDF.kpc" media="A5" plot="layout"/>
            <layout name="Model" model="yes" tab="0" media="A4" plot="extents" scale="1:1">
                <text at="0 0" height="5">Space</text>
            </layout>
            <layout name="Ground" tab="1" current="yes" media="A4" plot="layout" config="PostScript.kpc">
                <text at="50 50" height="5">Kitchen</text>
            </layout>
            <layout name="Upper" tab="2" media="A4" plot="layout" config="PostScript.kpc">
                <text at="50 50" height="5">Bedroom</text>
            </layout>
        </drawing>)");
        std::filesystem::create_directory(folder / "out");
        list.destinationName = path("out/all.pdf");
        list.projectPath = path("out");
        addSheet(u"Ground");
        addSheet(u"Upper");
    }

    ZqString path(const std::string& name) const { return QVXCore::toUtf16(folder / name); }

    ZqPlDSDEntry& addSheet(ZqText layout)
    {
        ZqPlDSDEntry& entry = list.entries.emplace_back();
        entry.krtName = entry.orgSheetPath = path("house.krt");
        entry.title = entry.layout = layout;
        return entry;
    }

    ZqPublishJobResult publish()
    {
        publish::Job job(list);
        return ZqPublishProxyPlotter().plotIt(job.data, false, 0, nullptr);
    }

    // What lies in the folder for results, by name, with the words of PDF files.
    std::string results() const
    {
        std::set<std::filesystem::path> files;
        for (const auto& file : std::filesystem::directory_iterator(folder / "out"))
            files.insert(file.path());
        std::string all;
        for (const auto& file : files) {
            all += file.filename().string() + ":";
            std::istringstream text(file.extension() == ".pdf" ? pdfText(file) : "");
            for (std::string word; text >> word;)
                all += " " + word;
            all += "\n";
        }
        return all;
    }

    std::string log() const { return readFile(folder / "home/plot.log"); }

    ZqPlDSDData list;
};

TEST_F(PublishJob, makesWhatTheListAsksFor)
{
    const struct {
        std::function<void()> changeList;
        ZqPublishJobResult result;
        const char* results;
    } cases[] = {
        {[&] { list.sheetType = 6; }, zqPublished, "all.pdf: Kitchen Bedroom\n"},
        {[&] { list.destinationName = path("out/house"); }, zqPublished, "house.pdf: Kitchen Bedroom\n"},
        {[&] { list.sheetType = 5; }, zqPublished, "Ground.pdf: Kitchen\nUpper.pdf: Bedroom\n"},
        {[&] { list.entries[1].title = u"Ground"; }, zqPublished, "Ground-2.pdf: Bedroom\nGround.pdf: Kitchen\n"},
        {[&] { list.entries[1].title = u"../up.1"; }, zqPublished, "Ground.pdf: Kitchen\n___up_1.pdf: Bedroom\n"},
        {[&] { list.entries[0].plotToFileName = path("out/own.pdf"); }, zqPublished,
            "___up_1.pdf: Bedroom\nown.pdf: Kitchen\n"},
        {[&] { list.entries[0].has3dQvxSetup = true; }, zqPublishedWithErrors, "___up_1.pdf: Bedroom\n"},
        {[&] {
             list.sheetType = 2;
             list.entries[0] = list.entries[1];
             list.entries[0].plotToFileName = path("out/own.ps");
         },
            zqPublished, ".._up.1.ps:\nown.ps:\n"},
    };
    for (const auto& expected : cases) {
        expected.changeList();
        EXPECT_EQ(publish(), expected.result) << log();
        EXPECT_EQ(results(), expected.results);
        std::filesystem::remove_all(folder / "out");
        std::filesystem::create_directory(folder / "out");
    }
}
