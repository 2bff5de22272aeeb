#include "PlotFixture.h"
#include "PrintString.h"
#include "WriteLimit.h"
#include "host/api/FolioPackages.h"
#include "host/plot/ErrorHandler.h"
#include "host/plot/PlotLog.h"
#include "host/plot/TextLine.h"
#include "host/runtime/Folders.h"
#include "qvx/package/Manifest.h"
#include "qvx/package/reader/PackageReader.h"

#include <chrono>
#include <csignal>
#include <fontconfig/fontconfig.h>
#include <pango/pangocairo.h>
#include <sys/inotify.h>
#include <thread>
#include <unistd.h>

#define POINTERHOLDER_TRANSITION 4
#include <qpdf/QPDF.hh>

namespace {

constexpr const char* twoSheets = R"(
    <layout name="Ground" config="KRT To PDF.kpc" media="A4" plot="layout" scale="1:1">
      <text at="10 10" height="5">Ground</text>
    </layout>
    <layout name="First" config="PostScript.kpc" media="A3" plot="layout" scale="1:1">
      <text at="10 10" height="5">First</text>
    </layout>)";

// Records the notifications of a plot, and changes the options of its plotter.
struct Listener : ZqApSmartPlotReactor, ZqApPlotLayoutReactor {
    std::string& events;

    explicit Listener(std::string& events) : events(events) {}

    void plotBegins(ZqPlPlotObject& plot) override
    {
        events += "begins ";
        plot.addReactor(this);
    }
    void plotEnded(ZqPlPlotObject& plot) override
    {
        events += "ended ";
        plot.removeReactor(this);
    }
    void plotterReady(ZqPlPlotConfig& config) override
    {
        events += "ready ";
        *config.option(u"Sheet Name") = u"Renamed";
        *config.option(u"Include_Layer") = true;
    }
    ZqRxClass* isA() const override { return ZqApSmartPlotReactor::isA(); }
};

}

class PlotEngine : public PlotFixture {
protected:
    PlotEngine() { open(twoSheets); }

    struct User : ZqPlPlotProgress {
        bool isPlotCancelled() override { return plotCancelled; }
        bool isSheetCancelled() override { return sheetCancelled; }
        void setRange(int, int) override {}
        void getRange(int&, int&) const override {}
        void setPosition(int position) override { at = position; }
        int position() const override { return at; }
        int at = 0;
        bool plotCancelled = false, sheetCancelled = false;
    } user;
};

TEST_F(PlotEngine, plotsSheetsOfSeveralDrawingsToOneDocument)
{
    std::string events;
    const std::string file = folder / "both.pdf";
    {
        const Listener listener(events);
        ASSERT_EQ(engine->beginPlot(nullptr), zqOk);
        {
            ZqPlPlotInfo info = validInfo(u"Ground");
            ASSERT_EQ(engine->beginDocument(info, u"plan.krt", 1, true, QVXCore::toUtf16(file)), zqOk);
            EXPECT_EQ(addPage(info), zqOk);
        }
        EXPECT_EQ(zqplPlotConfigManagerPtr()->currentConfig()->name, u"KRT To PDF.kpc");
        drawing.reset();
        open(twoSheets);
        ZqPlPlotInfo info = validInfo(u"First");
        EXPECT_EQ(addPage(info), zqOk);
        EXPECT_FALSE(std::filesystem::exists(file));
        EXPECT_EQ(engine->endDocument(), zqOk);
        EXPECT_EQ(engine->endPlot(), zqOk);
    }
    EXPECT_EQ(events, "begins ready ready ended ");
    EXPECT_EQ(pdfText(file), "Ground\n\fFirst\n\f");
    // A bookmark and layers, as the listener requested.
    QPDF pdf;
    pdf.processFile(file.c_str());
    EXPECT_EQ(pdf.getRoot().getKey("/Outlines").getKey("/First").getKey("/Title").getUTF8Value(), "Renamed");
    EXPECT_TRUE(pdf.getRoot().hasKey("/OCProperties"));
    EXPECT_NEAR(pageSizes(file).at(1).first, 420, 0.01);
    EXPECT_EQ(zqplPlotConfigManagerPtr()->currentConfig(), nullptr);
}

TEST_F(PlotEngine, finishesPlotsWhenReactorsThrow)
{
    struct Bad : ZqApSmartPlotReactor {
        void plotEnded(ZqPlPlotObject&) override { throw std::runtime_error("something odd"); }
    } bad;
    std::string events;
    const Listener listener(events);
    EXPECT_EQ(pdfText(plot(u"Ground")), "Ground\n\f");
    ASSERT_EQ(engine->beginPlot(nullptr), zqOk);
    engine.reset();
    EXPECT_EQ(events, "begins ready ended begins ended ");
    EXPECT_NE(printed.find("something odd"), printed.npos) << printed;
}

TEST_F(PlotEngine, usesThePaperOfEachLayout)
{
    ZqPlPlotInfo info = validInfo(u"Ground");
    ASSERT_EQ(engine->beginPlot(nullptr), zqOk);
    ASSERT_EQ(engine->beginDocument(info, u"plan.krt", 1, true, path("plan.pdf")), zqOk);
    EXPECT_EQ(addPage(info), zqOk);
    info.layout = layout(u"First");
    EXPECT_EQ(addPage(info), zqOk);
    EXPECT_EQ(engine->endDocument(), zqOk);
    const auto sizes = pageSizes(folder / "plan.pdf");
    ASSERT_EQ(sizes.size(), 2u);
    EXPECT_NEAR(sizes[0].first, 210, 0.01);
    EXPECT_NEAR(sizes[1].first, 420, 0.01);
}

TEST_F(PlotEngine, endCallsWithoutBeginHaveNoEffect)
{
    int status = 9;
    EXPECT_EQ(engine->endGenerateGraphics(), zqOk);
    EXPECT_EQ(engine->endPage(&status), zqOk);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(engine->endDocument(), zqOk);
    EXPECT_EQ(engine->endPlot(), zqOk);
    EXPECT_EQ(engine->beginGenerateGraphics(), zqFailed);
}

TEST_F(PlotEngine, keepsTheOldFileWhenAnyStepFails)
{
    const std::string file = folder / "plan.pdf";
    const auto plotTo = [&] {
        ZqPlPlotInfo info;
        info.layout = layout(u"Ground");
        ZqStatus status = engine->beginPlot(nullptr);
        if (status == zqOk) status = engine->beginDocument(info, u"plan.krt", 1, true, QVXCore::toUtf16(file));
        if (status == zqOk) status = addPage(info);
        if (status == zqOk) status = engine->endDocument();
        engine->destroy();
        return status;
    };
    writeFile(file, "old");
    failAt(0);
    ASSERT_EQ(plotTo(), zqOk);
    const int calls = callsThatCanFail();
    EXPECT_GT(calls, 6);
    const auto filesBefore = folder.files();
    for (int i = 1; i <= calls; ++i) {
        writeFile(file, "old");
        failAt(i);
        const ZqStatus status = plotTo();
        EXPECT_EQ(readFile(file) == "old", status != zqOk) << "when call " << i << " fails";
    }
    failAt(0);
    {
        writeFile(file, "old");
        const WriteLimit limit(1000);
        EXPECT_EQ(plotTo(), zqPlotFileError);
    }
    EXPECT_EQ(readFile(file), "old");
    EXPECT_EQ(folder.files(), filesBefore);
}

// cairo first collects the pages in a temporary file.
TEST_F(PlotEngine, failsIfATemporaryFileForPostScriptCannotBeCompleted)
{
    std::string lines;
    for (int i = 0; i < 150; ++i)
        lines += R"(<line from="0 0" to="9 )" + std::to_string(i) + R"("/>)";
    open(R"(<layout name="Lines" config="PostScript.kpc" media="A4">)" + lines + "</layout>");
    ZqPlPlotInfo info = validInfo(u"Lines");
    ASSERT_EQ(engine->beginPlot(nullptr), zqOk);
    ASSERT_EQ(engine->beginDocument(info, u"plan.krt", 1, true, path("plan.ps")), zqOk);
    EXPECT_EQ(addPage(info), zqOk);
    const WriteLimit limit(4500); // enough for the plot without its page
    EXPECT_EQ(engine->endDocument(), zqPlotFileError);
    EXPECT_NE(printed.find("A temporary file cannot be written to /tmp"), printed.npos) << printed;
}

TEST_F(PlotEngine, leavesOutCancelledSheets)
{
    std::string lines;
    for (int i = 0; i < 3000; ++i)
        lines += R"(<line from="0 0" to="9 9"/>)";
    open(twoSheets + (R"(<layout name="Long" config="KRT To PDF.kpc" media="A4">)" + lines + "</layout>"));

    const std::string file = folder / "plan.pdf";
    ASSERT_EQ(engine->beginPlot(&user), zqOk);
    ZqPlPlotInfo info = validInfo(u"Ground");
    ASSERT_EQ(engine->beginDocument(info, u"plan.krt", 1, true, QVXCore::toUtf16(file)), zqOk);
    EXPECT_EQ(addPage(info), zqOk);
    info.layout = layout(u"Long");
    user.sheetCancelled = true;
    EXPECT_EQ(addPage(info), zqFailed);
    EXPECT_EQ(engine->endDocument(), zqOk);
    EXPECT_EQ(pageSizes(file).size(), 1u);
}

TEST_F(PlotEngine, keepsCompletePagesWhenCancelled)
{
    const std::string file = folder / "plan";
    for (const ZqText layout : {u"Ground", u"First"}) // a PDF and PostScript
        for (const int completePages : {0, 1}) {
            SCOPED_TRACE(QVXCore::toUtf8(layout) + ", complete pages: " + std::to_string(completePages));
            ZqPlPlotInfo info = validInfo(layout);
            writeFile(file, "old");
            user.plotCancelled = false;
            ASSERT_EQ(engine->beginPlot(&user), zqOk);
            ASSERT_EQ(engine->beginDocument(info, u"plan.krt", 1, true, QVXCore::toUtf16(file)), zqOk);
            for (int i = 0; i < completePages; ++i)
                EXPECT_EQ(addPage(info), zqOk);
            user.plotCancelled = true;
            // Once a page is complete, the file is finished even if the user cancels.
            EXPECT_EQ(addPage(info), completePages > 0 ? zqOk : zqPlotFileError);
            engine->endDocument();
            engine->endPlot();
            EXPECT_EQ(readFile(file) == "old", completePages == 0);
        }
}

TEST_F(PlotEngine, updatesTheProgressDialogOfTheCaller)
{
    PlotProgressHelper(nullptr, false, 5, &user, true, true).SetProgressInfo(u"plan.krt", u"Ground", 3, 5, 2);
    EXPECT_EQ(user.at, 3);
}

TEST_F(PlotEngine, keepsTheOldPackageWhenWritingIsCancelled)
{
    const std::string file = folder / "plan.qvx";
    writeFile(file, "old");
    ZqPlPlotInfo info;
    info.layout = layout(u"Ground");
    info.deviceOverride = zqplPlotConfigManagerPtr()->config(u"QVX6 Folio.kpc");
    ASSERT_EQ(engine->beginPlot(&user), zqOk);
    ASSERT_EQ(engine->beginDocument(info, u"plan.krt", 1, true, QVXCore::toUtf16(file)), zqOk);
    EXPECT_EQ(addPage(info), zqOk);
    host::catchInterrupts();
    std::raise(SIGINT);
    EXPECT_EQ(engine->endDocument(), zqPlotFileError);
    host::forgetInterrupt();
    EXPECT_EQ(printed, ""); // the user pressed Ctrl-C and needs no message
    EXPECT_EQ(readFile(file), "old");
}

TEST_F(PlotEngine, sendsCompleteCopiesToDevices)
{
    std::filesystem::create_directory(folder / "spool");
    writeFile(host::folder() / "Plotter.kpc",
        "; in the hall\r\nbase=PostScript.kpc\r\nfolder=" + (folder / "spool") + "\r\n");
    ZqPlPlotInfo info;
    info.layout = layout(u"First");
    info.deviceOverride = zqplPlotConfigManagerPtr()->config(u"Plotter.kpc");
    ASSERT_TRUE(info.deviceOverride) << printed;
    EXPECT_FALSE(info.deviceOverride->plotsToFile);

    for (int time = 0; time < 2; ++time) {
        ASSERT_EQ(engine->beginPlot(nullptr), zqOk);
        ASSERT_EQ(engine->beginDocument(info, u"/plans/../plan.krt", 2, false, u""), zqOk);
        EXPECT_EQ(addPage(info), zqOk);
        EXPECT_TRUE(std::filesystem::is_empty(folder / "spool") || time > 0);
        EXPECT_EQ(engine->endDocument(), zqOk);
        EXPECT_EQ(engine->endPlot(), zqOk);
    }
    for (const char* name : {"plan-First-1.ps", "plan-First-2.ps", "plan-First-3.ps", "plan-First-4.ps"}) {
        const std::string job = readFile(folder / "spool/" + name);
        EXPECT_TRUE(job.starts_with("%!PS-Adobe-3.0\n")) << name;
        EXPECT_NE(job.find("\n%%PageBoundingBox: "), job.npos);
    }

    const int watch = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
    inotify_add_watch(watch, (folder / "spool").c_str(), IN_CLOSE_WRITE | IN_MOVED_TO);

    // Two jobs can have the same name at the same time.
    const std::unique_ptr<SV_Plotter_IO> channels[] = {zqplNewPlotterChannel(), zqplNewPlotterChannel()};
    for (const auto& channel : channels) {
        channel->attach(*info.deviceOverride);
        channel->beginJob(u"plan.krt", u"Section 1:50", 0);
        channel->write("job", 3);
    }
    for (const auto& channel : channels)
        channel->endJob();
    EXPECT_TRUE(channels[0]->ready() && channels[1]->ready());
    EXPECT_EQ(readFile(folder / "spool/plan-Section 1_50-1.ps") + readFile(folder / "spool/plan-Section 1_50-2.ps"),
        "jobjob");
    std::string events(4096, '\0');
    EXPECT_GT(read(watch, events.data(), events.size()), 0);
    close(watch);
    EXPECT_NE(events.find("plan-Section 1_50-1.ps"), events.npos);

    printed.clear();
    {
        const WriteLimit fullDisk(0);
        channels[0]->beginJob(u"plan.krt", u"Section 1:50", 0);
        channels[0]->write("job", 3);
        channels[0]->endJob();
    }
    EXPECT_FALSE(channels[0]->ready());
    EXPECT_EQ(printed, folder / "spool" + ": File too large\n");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder / "spool"), {}), 6);

    std::filesystem::remove_all(folder / "spool");
    ASSERT_EQ(engine->beginPlot(nullptr), zqOk);
    EXPECT_EQ(engine->beginDocument(info, u"plan.krt", 1, false, u""), zqDeviceNotReady);
}

TEST_F(PlotEngine, previewShowsThePageAndAsksWhatToDoNext)
{
    struct Case {
        int flags;
        ZqText answer;
        ZqPlPageStatus status;
    };
    constexpr int both = zqPreviewHasNext | zqPreviewHasPrevious;
    for (const Case& expected : {Case{both, u"N", zqPageNext}, {both, u"prev", zqPagePrevious},
             {0, u"Export", zqPageExport}, {0, u"Close", zqPageDone}, {zqPreviewHasNext, u"", zqPageDone}}) {
        ASSERT_EQ(ZqPlPlotFactory::createPreviewEngine(engine, expected.flags), zqOk);
        EXPECT_TRUE(engine->isPreview());
        ZqPlPlotInfo info = validInfo(u"Ground");
        ZqPlPlotPageInfo page;
        printed.clear();
        answer({expected.answer});
        int status = -1;
        ASSERT_EQ(engine->beginPlot(nullptr), zqOk);
        EXPECT_EQ(engine->beginDocument(info, u"plan.krt", 1, false, u""), zqOk);
        EXPECT_EQ(engine->beginPage(page, info, true), zqOk);
        EXPECT_EQ(engine->beginGenerateGraphics(), zqOk);
        EXPECT_EQ(engine->endGenerateGraphics(), zqOk);
        EXPECT_EQ(engine->endPage(&status), zqOk);
        EXPECT_EQ(status, expected.status) << printed;
        EXPECT_EQ(printed.find("Next") != printed.npos, (expected.flags & zqPreviewHasNext) != 0) << printed;
        EXPECT_EQ(printed.find("Previous") != printed.npos, (expected.flags & zqPreviewHasPrevious) != 0) << printed;

        const size_t start = printed.find('/');
        const std::string file = printed.substr(start, printed.find('\n') - start);
        EXPECT_EQ(pdfText(file), "Ground\n\f");
        EXPECT_EQ(engine->endPlot(), zqOk);
        EXPECT_FALSE(std::filesystem::exists(file));
    }

    ASSERT_EQ(ZqPlPlotFactory::createPreviewEngine(engine, 0), zqOk);
    ZqPlPlotInfo info = validInfo(u"Ground");
    ASSERT_EQ(engine->beginPlot(&user), zqOk);
    ASSERT_EQ(engine->beginDocument(info, u"plan.krt", 1, false, u""), zqOk);
    printed.clear();
    user.plotCancelled = true;
    EXPECT_EQ(addPage(info), zqPlotFileError);
    EXPECT_EQ(printed, "");
}

TEST_F(PlotEngine, doesNotAddPlotsToThePackageOfARunningJob)
{
    ZqPlPlotInfo info = validInfo(u"Ground");
    info.deviceOverride = zqplPlotConfigManagerPtr()->config(u"QVX6 Folio.kpc");
    ASSERT_EQ(ZqPlPlotInfoValidator().validate(info), zqOk);
    const auto shared =
        std::get<std::shared_ptr<ZqPlSharedObject>>(*info.deviceOverride->option(ZqFolioPackages::option));
    auto& job = dynamic_cast<ZqFolioPackages&>(*shared);
    job.isMultiSheet = true;
    info.publishing = true;
    EXPECT_FALSE(std::filesystem::exists(plot(info)));
    info.publishing = false;
    QVXToolkit::QVXPackageReader package(QVXCore::QVXFile(plot(info).c_str()), u"");
    EXPECT_EQ(job.packages.size(), 1u);
    job.clear();
    job.isMultiSheet = false;

    const auto& sheets = package.getManifest()->sections();
    ASSERT_EQ(sheets.size(), 1u);
    EXPECT_EQ(sheets.front()->title(), u"Ground");
    EXPECT_EQ(sheets.front()->source().href, QVXCore::QVXString(path("plan.krt")));
}

TEST_F(PlotEngine, updatesFieldsBeforePlotting)
{
    open(R"(<layout name="Roof" config="KRT To PDF.kpc" media="A4" scale="1:1">
              <text at="10 10" height="5" field="layout">as saved</text>
            </layout>)");
    EXPECT_EQ(pdfText(plot(u"Roof")), "Roof\n\f");
}

TEST_F(PlotEngine, reportsMissingFontsImagesAndLinks)
{
    open(R"(<textstyle name="Odd" font="No Such Font"/><file name="Logo" kind="image" source="logo.png"/>
            <block name="Next" path="next.krt"/>
            <layout name="Model" config="KRT To PDF.kpc" media="A4">
              <text at="0 0" height="5" style="Odd">A</text><text at="0 10" height="5">&#x10FFFD;</text>
              <text at="0 15" height="5">another &#x10FFFD;</text>
              <image file="Logo" at="0 20" u="9 0" v="0 9"/><insert block="Next" at="0 0"/>
            </layout>)");
    host::PlotLog log;
    ZqPlPlotLoggingErrorHandler handler(&log);
    {
        const ZqPlPlotErrorHandlerLock lock(&handler);
        for (int i = 0; i < 2; ++i) {
            printed.clear();
            log.forgetProblems();
            plot(u"Model");
            EXPECT_EQ(printed, "");
            const std::string problems = QVXCore::toUtf8(log.problems());
            EXPECT_EQ(std::ranges::count(problems, '\n'), 4) << problems;
            for (const std::string& name :
                {std::string("No Such Font"), std::string("\U0010FFFD"), folder / "logo.png", folder / "next.krt"})
                EXPECT_NE(problems.find(": " + name + '\n'), std::string::npos) << problems;
        }
    }
    plot(u"Model");
    EXPECT_EQ(std::ranges::count(printed, '\n'), 4) << printed; // without an error handler, problems are printed
}

TEST_F(PlotEngine, warnsOnceForEachScriptAndSymbolWithoutAFont)
{
    const std::pair<char32_t, ZqText> texts[] = {
        {U'평', u"평면도"}, {U'단', u"단면도"}, {U'⌀', u"⌀ 5"}, {U'⌀', u"⌀ 6"}, {U'⏥', u"⏥ 0.1"}};
    for (const auto& [character, text] : texts)
        host::warnMissingCharacter(character, text);
    EXPECT_EQ(std::ranges::count(printed, '\n'), 3) << printed;
    for (const char* text : {": 평면도\n", ": ⌀ 5\n", ": ⏥ 0.1\n"})
        EXPECT_NE(printed.find(text), printed.npos) << printed;
}

TEST_F(PlotEngine, findsFontsByAnyOfTheirNames)
{
    const std::filesystem::path font = outputOf("fc-match -f '%{file}' 'DejaVu Sans'");
    std::filesystem::create_directory(folder / "fonts");
    writeFile(folder / "fonts.conf",
        "<fontconfig><dir>" + (folder / "fonts") + "</dir><cachedir>" + (folder / "cache") + R"(</cachedir>
            <match target="scan"><test name="family"><string>DejaVu Sans</string></test>
              <edit name="family" mode="append"><string>Village Roman</string><string>村庄</string>
                <string>Old Town Roman Caps</string></edit></match>
            <match target="scan"><test name="family"><string>DejaVu Sans Mono</string></test>
              <edit name="family" mode="append"><string>Market Condensed</string></edit></match>
            <match target="scan"><test name="fullname"><string>DejaVu Sans</string></test>
              <edit name="family" mode="append"><string>DejaVu Sans Expanded</string></edit></match>
            <alias><family>Old Town Roman</family><prefer><family>DejaVu Sans Mono</family></prefer></alias>
            <alias><family>Harbour</family><prefer><family>DejaVu Sans Mono</family></prefer></alias>
            </fontconfig>)");
    const auto useFonts = [] {
        FcInitReinitialize();
        pango_cairo_font_map_set_default(nullptr);
    };
    setenv("FONTCONFIG_FILE", (folder / "fonts.conf").c_str(), 1);
    useFonts();
    host::measureText(u"A", u"Village Roman");            // this font is installed later
    std::this_thread::sleep_for(std::chrono::seconds(1)); // fontconfig compares times in seconds
    std::filesystem::create_directory_symlink(font.parent_path(), folder / "fonts/new");
    std::this_thread::sleep_for(std::chrono::milliseconds(20)); // the clock that fontconfig reads may be a bit behind
    run({u"SETVAR", u"ATTMODE", u"1"});
    printed.clear();
    open(R"(<textstyle name="A" font="Village Roman"/><textstyle name="B" font="村庄"/>
            <textstyle name="C" font="DejaVu Sans Bold"/><textstyle name="D" font="Village Roman Bold"/>
            <layout name="Model" config="KRT To PDF.kpc" media="A4">
              <text at="0 0" height="5" style="A">A</text><text at="0 10" height="5" style="B">B</text>
              <text at="0 20" height="5" style="C">C</text><text at="0 30" height="5" style="D">D</text>
            </layout>)");
    plot(u"Model");
    for (const ZqText name : {u"Old Town Roman", u"Harbour Roman", u"Market Condensed Bold"})
        EXPECT_EQ(host::measureText(u"i", name).right, host::measureText(u"i", u"DejaVu Sans Mono").right);
    EXPECT_EQ(host::measureText(u"i", u"Old Town Roman Caps").right, host::measureText(u"i", u"DejaVu Sans").right);
    EXPECT_EQ(host::measureText(u"i", u"DejaVu Sans Expanded Bold").right,
        host::measureText(u"i", u"DejaVu Sans Bold").right);
    unsetenv("FONTCONFIG_FILE");
    useFonts();
    EXPECT_EQ(printed, "");
}

TEST_F(PlotEngine, reportsMissingImagesForEachSheetOfAJob)
{
    writeFile(folder / "damaged.png", "no image");
    open(R"(<file name="Gone" kind="image" source="gone.png"/><file name="Damaged" kind="image" source="damaged.png"/>
            <layout name="Model" config="KRT To PDF.kpc" media="A4">
              <image file="Gone" at="0 20" u="9 0" v="0 9"/><image file="Damaged" at="0 0" u="9 0" v="0 9"/>
            </layout>)");
    host::PlotLog log;
    ZqPlPlotLoggingErrorHandler handler(&log);
    const auto plotTwice = [&] {
        ZqPlPlotInfo info = validInfo(u"Model");
        EXPECT_EQ(engine->beginPlot(nullptr), zqOk);
        EXPECT_EQ(engine->beginDocument(info, u"plan.krt", 1, true, path("plot.pdf")), zqOk);
        EXPECT_EQ(addPage(info), zqOk);
        EXPECT_EQ(addPage(info), zqOk);
        EXPECT_EQ(engine->endDocument(), zqOk);
        EXPECT_EQ(engine->endPlot(), zqOk);
    };
    {
        const ZqPlPlotErrorHandlerLock lock(&handler);
        plotTwice();
    }
    const std::string problems = QVXCore::toUtf8(log.problems());
    for (const char* name : {"gone.png", "damaged.png"})
        EXPECT_NE(problems.find(std::string(name) + " (2 times in all)\n"), std::string::npos) << problems;
    printed.clear();
    plotTwice();
    EXPECT_EQ(std::ranges::count(printed, '\n'), 2) << printed; // one message for each file, although two pages lack it
}
