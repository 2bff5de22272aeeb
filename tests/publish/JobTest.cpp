#include "JobFixture.h"
#include "WriteLimit.h"
#include "export3d/SeenModel.h"
#include "host/drawing/Contents.h"
#include "host/runtime/Folders.h"
#include "host/runtime/Terminal.h"
#include "publish/base/Scope.h"
#include "publish/commands/Guard.h"
#include "qvx/package/Manifest.h"
#include "qvx/package/SectionKinds.h"
#include "qvx/package/reader/PackageReader.h"

#include <csignal>

namespace {

// A complete archive ends with its end record.
bool isCompleteArchive(std::string_view bytes)
{
    constexpr size_t lastRecord = 22;
    return bytes.size() > lastRecord && bytes.substr(bytes.size() - lastRecord).starts_with("PK\5\6");
}

}

TEST_F(PublishJob, writesTheFilesThatTheListAsksFor)
{
    const struct {
        const char* what;
        std::function<void()> changeList;
        ZqPublishJobResult result;
        const char* results;
    } cases[] = {
        // Each case continues with the list of the previous one.
        {"one file for all sheets", [&] { list.sheetType = list.onePdf; }, zqPublished, "all.pdf: Kitchen Bedroom\n"},
        {"a layout without paper is left out", [&] { addSheet(u"Attic"); }, zqPublishedWithWarnings,
            "all.pdf: Kitchen Bedroom\n"},
        {"a model is left out of a PDF",
            [&] {
                list.entries[2].layout = u"Model";
                list.entries[2].has3dQvxSetup = true;
            },
            zqPublishedWithErrors, "all.pdf: Kitchen Bedroom\n"},
        {"the file gets the extension of its format",
            [&] {
                list.entries.pop_back();
                list.destinationName = path("out/house");
            },
            zqPublished, "house.pdf: Kitchen Bedroom\n"},
        {"a layout cannot use a page setup for model space",
            [&] {
                list.sheetType = list.pdfFiles;
                list.entries[0].setupType = list.entries[0].ofDrawing;
                list.entries[0].NPS = u"Space";
            },
            zqPublishedWithErrors, "Upper.pdf: Bedroom\n"},
        {"a layout can use another page setup for layouts", [&] { list.entries[0].NPS = u"Small"; }, zqPublished,
            "Ground.pdf: Kitchen\nUpper.pdf: Bedroom\n"},
        {"a layout can use a page setup without paper", [&] { list.entries[0].NPS = u"Any"; }, zqPublished,
            "Ground.pdf: Kitchen\nUpper.pdf: Bedroom\n"},
        {"titles that differ only in letter case", [&] { list.entries[1].title = u"GROUND"; }, zqPublished,
            "GROUND-2.pdf: Bedroom\nGround.pdf: Kitchen\n"},
        {"without a title, the file is named after the layout", [&] { list.entries[1].title = u""; }, zqPublished,
            "Ground.pdf: Kitchen\nUpper.pdf: Bedroom\n"},
        {"a title cannot lead to another folder", [&] { list.entries[1].title = u"../up.1"; }, zqPublished,
            "Ground.pdf: Kitchen\n___up_1.pdf: Bedroom\n"},
        {"without the module for plot stamps, sheets have no stamp", [&] { list.plotStampOn = true; },
            zqPublishedWithWarnings, "Ground.pdf: Kitchen\n___up_1.pdf: Bedroom\n"},
        {"a sheet can have a file name of its own",
            [&] {
                list.plotStampOn = false;
                list.entries[0].plotToFileName = path("out/own");
            },
            zqPublished, "___up_1.pdf: Bedroom\nown.pdf: Kitchen\n"},
        {"a dot in a file name does not always start an extension",
            [&] { list.entries[0].plotToFileName = path("out/A-101.1"); }, zqPublished,
            "A-101.1.pdf: Kitchen\n___up_1.pdf: Bedroom\n"},
        {"a wrong extension is replaced", [&] { list.entries[0].plotToFileName = path("out/own.qvx"); }, zqPublished,
            "___up_1.pdf: Bedroom\nown.pdf: Kitchen\n"},
        {"a model gets no PDF file", [&] { list.entries[0].has3dQvxSetup = true; }, zqPublishedWithErrors,
            "___up_1.pdf: Bedroom\n"},
        {"devices that plot to files",
            [&] {
                list.sheetType = list.devices;
                list.entries[0] = list.entries[1];
                list.entries[0].plotToFileName = path("out/own.ps");
            },
            zqPublished, ".._up.1.ps:\nown.ps:\n"},
        {"two sheets with different paths of the same file",
            [&] { list.entries[1].plotToFileName = path("out/../out/own.pdf"); }, zqPublished, "own-2.ps:\nown.ps:\n"},
        {"both sheets in one plot; a device that plots to a file makes no copies",
            [&] {
                list.isHomogeneous = true;
                list.noOfCopies = 2;
                device = zqplPlotConfigManagerPtr()->config(u"Plotter.kpc");
            },
            zqPublished, "own.ps:\n"},
        {"file names that are too long",
            [&] {
                list.sheetType = list.pdfFiles;
                device = nullptr;
                list.entries[0].plotToFileName = list.entries[1].plotToFileName = path("out/" + std::string(300, 'x'));
            },
            zqNothingPublished, ""},
        {"the area of model space that a markup refers to, given by any two corners",
            [&] {
                list.sheetType = list.onePdf;
                list.republish = true;
                list.entries.resize(1);
                list.entries[0].layout = u"Model";
                list.entries[0].hasPlotPort = true;
                list.entries[0].llx = list.entries[0].lly = 20;
                list.entries[0].urx = list.entries[0].ury = -5;
            },
            zqPublished, "house.pdf: Space\n"},
        {"an empty area is ignored", [&] { list.entries[0].urx = 20; }, zqPublished, "house.pdf: Space\n"},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.what);
        expected.changeList();
        EXPECT_EQ(publish(), expected.result) << log();
        EXPECT_EQ(results(), expected.results);
        clearOutput();
    }
    EXPECT_TRUE(host::commands().isResultIncomplete); // some sheets were left out
}

TEST_F(PublishJob, fileNamesDoNotDependOnFailedSheets)
{
    addSheet(u"Model").title = u"Plan-2";
    list.entries[0].title = u"Plan";
    list.entries[1].title = u"PLAN";
    for (const int sheetType : {list.pdfFiles, list.devices}) {
        list.sheetType = sheetType;
        if (sheetType == list.devices) device = zqplPlotConfigManagerPtr()->config(u"KRT To PDF.kpc");
        ASSERT_EQ(publish(), zqPublished) << log();
        const std::string whole = results();
        EXPECT_EQ(whole, "PLAN-3.pdf: Bedroom\nPlan-2.pdf: Space\nPlan.pdf: Kitchen\n");
        for (ZqPlDSDEntry& sheet : list.entries)
            // The first layout does not exist, and the second one has no paper yet.
            for (const ZqText layout : {u"Roof", u"Attic"}) {
                const publish::ValueOverride failing(sheet.layout, ZqString(layout));
                EXPECT_NE(publish(), zqPublished);
                EXPECT_EQ(results(), whole);
            }
        clearOutput();
    }
}

TEST_F(PublishJob, restoresTheHostWhenAnyStepFails)
{
    std::filesystem::copy(folder / "house.krt", folder / "other.krt");
    list.entries[1].krtName = path("other.krt");
    zqrxRegisterFunction(u"CvanPltStamp", u"SetPlotStampDrawingName",
        reinterpret_cast<void*>(+[](const ZqString* drawing) { stampedDrawing = drawing; }));
    ASSERT_EQ(zqDocManagerPtr()->appContextOpenDocument(path("house.krt")), zqOk);
    zqdbHostApplicationServices()->layoutManager()->setCurrentLayout(u"Model");
    const publish::ModuleResources resources; // as during a command

    const struct {
        int sheetType, copies;
        std::vector<const char*> files;
    } cases[] = {
        {list.onePdf, 1, {"out/all.pdf"}},
        {list.pdfFiles, 1, {"out/Ground.pdf", "out/Upper.pdf"}},
        {list.oneQvx, 1, {"out/all.qvx"}},
        {list.qvxxFiles, 1, {"out/Ground.qvxx", "out/Upper.qvxx"}},
        {list.devices, 1, {"out/Ground.ps"}},
        {list.devices, 2, {"spool/house-Ground-1.ps", "spool/house-Ground-2.ps"}},
    };
    for (const auto& [sheetType, copies, files] : cases) {
        list.sheetType = sheetType;
        list.noOfCopies = copies;
        list.isHomogeneous = sheetType == list.devices;
        if (copies > 1) device = zqplPlotConfigManagerPtr()->config(u"Plotter.kpc");
        clearOutput();
        const std::string before = state();
        for (int step = 1;; ++step) {
            // There are old files to replace, except on a device, which adds new files.
            for (const char* name : files)
                copies == 1 ? writeFile(folder / name, "old") : void(std::filesystem::remove(folder / name));
            failAt(step);
            const ZqPublishJobResult result = publish();
            const bool hasFailed = callsThatCanFail() >= step;
            failAt(0);
            while (zqDocManagerPtr()->documents.size() > 1) // if closing was the step that failed
                zqDocManagerPtr()->appContextCloseDocument(zqDocManagerPtr()->documents.back());
            const std::string trace = "type " + std::to_string(sheetType) + ", step " + std::to_string(step);
            EXPECT_EQ(state(), before) << trace;
            int written = 0;
            for (const char* name : files) {
                const std::string bytes = readFile(folder / name);
                const bool isNew = bytes.ends_with("%%EOF\n") || isCompleteArchive(bytes);
                EXPECT_TRUE(isNew || bytes == (copies == 1 ? "old" : ""))
                    << trace << ": " << name << " must be complete or as before";
                written += isNew;
            }
            // A file with only some of the sheets gets a name of its own, so that the old file stays.
            std::set<std::filesystem::path> parts;
            for (const auto& file : std::filesystem::directory_iterator(folder / "out"))
                if (std::ranges::none_of(files, [&](const char* name) { return file.path() == folder / name; }))
                    parts.insert(file.path());
            for (const auto& part : parts)
                written += std::filesystem::remove(part);
            EXPECT_EQ(result == zqNothingPublished, written == 0) << trace;
            EXPECT_TRUE(result != zqPublished || written == int(files.size())) << trace;
            EXPECT_EQ(result != zqPublished, ZqPlGetHostAppServices()->plotLogger()->errorsLogged()) << trace;
            if (hasFailed) continue;
            EXPECT_EQ(result, zqPublished);
            break;
        }
    }
}

TEST_F(PublishJob, notifiesReactorsOfEachStep)
{
    const struct {
        std::function<void()> changeList;
        const char* events;
    } cases[] = {
        // Each case continues with the list of the previous one.
        {[&] { list.sheetType = list.onePdf; }, "begin sheet sheet aggregation move ending end"},
        {[&] { list.includeSheetInfo = true; }, "begin sheet sheet bookmarks aggregation move ending end"},
        {[&] { list.destinationName = path("none/all.pdf"); },
            "begin sheet sheet bookmarks aggregation move ending failed"},
        {[&] { list.sheetType = list.pdfFiles; }, "begin sheet sheet end ending"},
        {[&] { list.password = u"secret"; }, "begin sheet sheet aggregation move move end ending"},
        {[&] { list.sheetType = list.devices; }, "begin ending"},
        {[&] { list.sheetType = list.qvxxFiles; }, "begin sheet sheet aggregation move move end ending"},
        {[&] { list.sheetType = list.onePdf, list.entries[1].layout = u"Roof"; }, "begin failed ending"},
        {[&] { list.sheetType = 99; }, ""}, // there is no such type
    };
    for (const auto& expected : cases) {
        Listener listener;
        expected.changeList();
        publish();
        EXPECT_EQ(listener.events, expected.events) << log();
    }
}

TEST_F(PublishJob, usesTheFormatThatAReactorSets)
{
    struct Policy : ZqPublishReactor {
        int format;
        explicit Policy(int format) : format(format) { ZqGlobAddPublishReactor(this); }
        ~Policy() override { ZqGlobRemovePublishReactor(this); }
        void OnAboutToBeginPublishing(ZqPublishBeginJobInfo& info) override { info.dsdData->sheetType = format; }
    };
    const struct {
        int before, after;
        const char* results;
    } cases[] = {
        {list.pdfFiles, list.qvxxFiles, "Ground.qvxx:\nUpper.qvxx:\n"},
        {list.qvxFiles, list.onePdf, "house.pdf: Kitchen Bedroom\n"},
        {list.devices, list.pdfFiles, "Ground.pdf: Kitchen\nUpper.pdf: Bedroom\n"},
        {list.onePdf, list.devices, "Ground.ps:\nUpper.ps:\n"},
    };
    for (const auto& [formatBefore, formatAfter, expected] : cases) {
        clearOutput();
        list.sheetType = formatBefore;
        list.destinationName.clear();
        const Policy policy(formatAfter);
        EXPECT_EQ(publish(), zqPublished) << log();
        EXPECT_EQ(results(), expected);
    }
}

// Packages can contain sheets and models in any order. For a model, the path and the text of each shape are compared,
// too.
TEST_F(PublishJob, packagesCanContainSheetsAndModels)
{
    using namespace QVXToolkit;
    const auto contentsOf = [&](const std::string& name) {
        const std::string file = folder / ("out/" + name);
        const ZqString password = list.password;
        QVXPackageReader reader(QVXCore::QVXFile(file.c_str()), password.c_str());
        std::string contents;
        for (size_t i = 0; i < reader.getManifest()->sections().size(); ++i) {
            const QVXSection& section = *reader.getManifest()->sections()[i];
            const bool isModel = section.type() == QVXOrbisSection::sectionType;
            contents += " " + QVXCore::toUtf8(section.title().view());
            for (const auto& shape :
                isModel ? SeenModel(file, password.c_str(), i).shapes : decltype(SeenModel::shapes)())
                contents += ":" + shape.path + "=" + QVXCore::toUtf8(shape.text);
        }
        return contents;
    };
    writeFile(folder / "garden.krt", R"(<drawing version="1"><layer name="Green"/><layout name="Model">
        <view height="77" twist="90"/><text handle="a" layer="Green" at="0 0" height="5">Tree</text></layout>
        <layout name="Bed" tab="1"/></drawing>)");
    list.entries = {list.entries[0], list.entries[0], list.entries[0], list.entries[1]};
    for (const int i : {1, 2}) {
        list.entries[size_t(i)].has3dQvxSetup = true;
        list.entries[size_t(i)].layout = u"Model"; // the garden's model space has no paper
    }
    list.entries[1].title = u"House", list.entries[2].title = u"Garden";
    list.entries[2].krtName = list.entries[2].orgSheetPath = path("garden.krt");
    const std::string house = " House:0 (1)/Text [1]=Space", garden = " Garden:Green (1)/Text [A]=Tree";

    const std::string before = state();
    for (const ZqText password : {u"", u"secret"})
        for (const int type : {list.oneQvx, list.oneQvxx, list.qvxFiles, list.qvxxFiles}) {
            list.sheetType = type;
            list.password = password;
            const std::string extension = type == list.oneQvx || type == list.qvxFiles ? ".qvx" : ".qvxx";
            list.destinationName = path("out/all" + extension);
            EXPECT_EQ(publish(), zqPublished) << log();
            EXPECT_EQ(state(), before);
            if (type == list.oneQvx || type == list.oneQvxx) {
                EXPECT_EQ(contentsOf("all" + extension), " Ground" + house + garden + " Upper");
                std::swap(list.entries[0], list.entries[1]); // a model can come first
                EXPECT_EQ(publish(), zqPublished) << log();
                EXPECT_EQ(contentsOf("all" + extension), house + " Ground" + garden + " Upper");
                std::swap(list.entries[0], list.entries[1]);
            } else {
                EXPECT_EQ(contentsOf("House" + extension) + contentsOf("Garden" + extension), house + garden);
                const bool hasPage =
                    readFile(folder / ("out/House" + extension)).find("FixedPage") != std::string::npos;
                EXPECT_EQ(hasPage, type == list.qvxxFiles); // a page for viewers without 3D
                EXPECT_EQ(contentsOf("Ground" + extension) + contentsOf("Upper" + extension), " Ground Upper");
            }
        }

    list.entries[1].plotToFileName = path("out/own.qvxx");
    list.entries[2].layout = u"Bed"; // the model still uses the view of model space
    EXPECT_EQ(publish(), zqPublished) << log();
    EXPECT_EQ(contentsOf("own.qvxx"), house);
    const ZqGsView view = SeenModel(folder / "out/Garden.qvxx", u"secret").view;
    EXPECT_EQ(view.fieldHeight, 77);
    EXPECT_NEAR(view.up.x, 1, 1e-6);
}

TEST_F(PublishJob, publishesTheRestWhenPartOfAModelFails)
{
    struct Bad : ZqDbEntity {
        bool worldDraw(ZqGiWorldDraw*) const override { throw 7; }
    };
    list.entries[1].has3dQvxSetup = true;
    list.entries[1].layout = u"Model";
    Listener listener;
    const struct {
        int sheetType;
        std::function<void()> change;
        ZqPublishJobResult result;
        const char *results, *reason;
    } cases[] = {
        {list.pdfFiles, [&] {}, zqPublishedWithErrors, "Ground.pdf: Kitchen\n", "Error 4219: "},
        {list.qvxFiles,
            [&] {
                std::string house = readFile(folder / "house.krt");
                house.insert(house.find("<text"), "<insert block=\"Row\" at=\"0 0\"/>");
                house.insert(house.find("<layout"),
                    "<block name=\"Gone\" path=\"gone.krt\"/><block name=\"Row\">"
                    "<insert block=\"Gone\" at=\"0 0\"/></block>");
                writeFile(folder / "house.krt", house);
            },
            zqPublishedWithWarnings, "Ground.qvx:\nUpper.qvx:\n", "/gone.krt"},
        {list.qvxFiles,
            [&] {
                ASSERT_EQ(zqDocManagerPtr()->appContextOpenDocument(path("house.krt")), zqOk);
                ZqDbDatabase& house = *zqdbHostApplicationServices()->workingDatabase();
                const ZqDbObjectId bad = house.contents().add(std::make_unique<Bad>());
                zqdbOpen<ZqDbBlockTableRecord>(house.modelSpace)->entities.push_back(bad);
            },
            zqPublishedWithWarnings, "Ground.qvx:\nUpper.qvx:\n", "Warning 6136: "},
        {list.qvxFiles,
            [&] {
                dialog.cancelsSheet = [&, isClicked = false]() mutable {
                    return listener.events == "begin sheet sheet" && !std::exchange(isClicked, true);
                };
                listener.events.clear();
                list.entries.push_back(list.entries[1]);
                list.entries.back().title = u"Next"; // this sheet is not cancelled
            },
            zqPublishedWithErrorsAndWarnings, "Ground.qvx:\nNext.qvx:\n", "Error 6137: "},
    };
    for (const auto& [sheetType, change, result, files, reason] : cases) {
        list.sheetType = sheetType;
        change();
        EXPECT_EQ(publish(), result) << log();
        EXPECT_EQ(results(), files);
        EXPECT_NE(log().find(reason), std::string::npos) << log();
        clearOutput();
    }
}

TEST_F(PublishJob, plotsEntitiesThatCannotBeSaved)
{
    struct Mark : ZqDbEntity {
        bool worldDraw(ZqGiWorldDraw* draw) const override
        {
            return draw->geometry().textStyled({50, 80, 0}, {0, 0, 1}, {1, 0, 0}, u"Mark", {u"DejaVu Sans", 5});
        }
    };
    for (const bool isNew : {false, true}) {
        ASSERT_EQ(zqDocManagerPtr()->appContextOpenDocument(isNew ? u"" : path("house.krt")), zqOk);
        ZqDbDatabase& drawing = *zqdbHostApplicationServices()->workingDatabase();
        ZqDbObjectId mark;
        const auto named = zqdbOpen<ZqDbDictionary>(drawing.namedObjectsDictionary, zqForWrite);
        ASSERT_EQ(named->add(u"Mark", std::make_unique<Mark>(), mark), zqOk);
        const ZqDbObjectId sheet = zqdbOpen<ZqDbLayout>(drawing.currentLayout)->blockTableRecordId;
        zqdbOpen<ZqDbBlockTableRecord>(sheet, zqForWrite)->entities.push_back(mark);
        drawing.dbmod = 1;
        printed.clear();
        run({u"EXPORTPDF", path("out/all.pdf")});
        EXPECT_EQ(results(), isNew ? "all.pdf: Mark\n" : "all.pdf: Mark Kitchen\n") << printed;
        EXPECT_EQ(printed.find("no file"), printed.npos) << "Publishing from memory needs no warning\n" << printed;
    }
}

TEST_F(PublishJob, deliversSheetsPlottedBeforeCancelling)
{
    addSheet(u"Model");
    list.sheetType = list.onePdf;
    const struct {
        int sheet;
        bool wholeJob;
        ZqPublishJobResult result;
        const char* results;
    } cases[] = {
        {1, false, zqPublishedWithErrors, "all-2.pdf: Bedroom Space\nall.pdf: Kitchen\n"},
        {2, false, zqPublishedWithErrors, "all-2.pdf: Kitchen Space\nall.pdf: Kitchen\n"},
        {3, false, zqPublishedWithErrors, "all-2.pdf: Kitchen Bedroom\nall.pdf: Kitchen\n"},
        {2, true, zqPublishedWithErrors, "all-2.pdf: Kitchen\nall.pdf: Kitchen\n"},
        {1, true, zqNothingPublished, "all.pdf: Kitchen\n"},
    };
    // An earlier job has written all.pdf. A file with only some of the sheets must not replace it.
    ZqPlDSDData whole = list;
    whole.entries.resize(1);
    for (const auto& expected : cases) {
        std::filesystem::remove(folder / "out/all-2.pdf");
        std::swap(list, whole);
        ASSERT_EQ(publish(), zqPublished);
        std::swap(list, whole);
        int sheet = 0;
        bool isClicked = false;
        Listener listener;
        listener.onEvent = [&] { isClicked = listener.events.ends_with("sheet") && ++sheet == expected.sheet; };
        (expected.wholeJob ? dialog.cancelsPlot : dialog.cancelsSheet) = [&] {
            return std::exchange(isClicked, false);
        };
        EXPECT_EQ(publish(), expected.result) << log();
        EXPECT_EQ(results(), expected.results);
        dialog = {};
    }
}

// Ctrl-C stays pending until the command ends, but packages are still written with the sheets that were complete.
TEST_F(PublishJob, writesPackagesOfSheetsPlottedBeforeCtrlC)
{
    dialog.cancelsPlot = host::interrupted;
    host::catchInterrupts();
    for (const auto sheetType : {list.oneQvx, list.qvxxFiles}) {
        list.sheetType = sheetType;
        Listener listener;
        listener.onEvent = [&] {
            if (listener.events.ends_with("sheet sheet")) std::raise(SIGINT);
        };
        EXPECT_EQ(publish(), zqPublishedWithErrors) << log();
        EXPECT_TRUE(host::interrupted());
        host::forgetInterrupt();
    }
    EXPECT_EQ(results(), "Ground.qvxx:\nall.qvx:\n");
}

TEST_F(PublishJob, sendsNothingToTheDeviceWhenCancelled)
{
    addSheet(u"Model");
    list.entries[1].orgSheetPath = u"/second.krt";
    list.sheetType = list.devices;
    device = zqplPlotConfigManagerPtr()->config(u"Plotter.kpc");
    dialog.cancelsPlot = [] { // during the second sheet
        ZqString drawing;
        return ZqPlGetCurrentPublishedSheetPath(drawing) && drawing == u"/second.krt";
    };
    for (const bool isCollated : {false, true}) {
        list.isHomogeneous = isCollated;
        list.noOfCopies = isCollated ? 1 : 5;
        std::filesystem::remove(folder / "home/plot.log");
        EXPECT_EQ(publish(), zqNothingPublished);
        EXPECT_TRUE(std::filesystem::is_empty(folder / "spool"));
        const std::string message = std::to_string(zqMsg::cancelled) + ": ";
        const size_t cancelled = log().find(message);
        EXPECT_NE(cancelled, std::string::npos) << log();
        EXPECT_EQ(cancelled, log().rfind(message)) << "It must be logged only once\n" << log();
    }

    dialog.cancelsPlot = [] { return false; };
    failAt(2, "beginPage");
    EXPECT_EQ(publish(), zqPublishedWithErrors);
    EXPECT_TRUE(std::filesystem::exists(folder / "spool/house-Ground-1.ps"));
    EXPECT_NE(log().find("sheets were published: 1 of 3, in Plotter"), std::string::npos) << log();
}

TEST_F(PublishJob, usesTheDeviceThatComesWithTheList)
{
    std::filesystem::create_directories(folder / "job/hall");
    writeFile(folder / "job/Plotter.kpc", "base=PostScript.kpc\nfolder=" + (folder / "job/hall") + "\n");
    list.sheetType = list.devices;
    list.noOfCopies = 2;
    list.tempQVXKPCPath = path("job/Plotter.kpc"); // not the user's device of the same name
    EXPECT_EQ(publish(), zqPublished) << log();
    for (const char* const plot : {"Ground-1", "Ground-2", "Upper-1", "Upper-2"})
        EXPECT_TRUE(std::filesystem::exists(folder / ("job/hall/house-" + std::string(plot) + ".ps")));
    EXPECT_NE(printed.find("Sent to Plotter\n"), printed.npos) << printed;
    EXPECT_TRUE(std::filesystem::is_empty(folder / "spool"));

    const struct {
        int sheetType;
        const char* device;
        ZqPublishJobResult result;
        const char* results;
    } cases[] = {
        {list.devices, "job/gone.kpc", zqNothingPublished, ""},
        {list.devices, "job/OneOffPlotCfg.KPC", zqPublishedWithWarnings,
            "Ground.ps:\nUpper.ps:\n"}, // a temporary file of an earlier session
        {list.onePdf, "job/gone.kpc", zqPublishedWithWarnings, "Ground.ps:\nUpper.ps:\nall.pdf: Kitchen Bedroom\n"},
    };
    for (const auto& expected : cases) {
        list.sheetType = expected.sheetType;
        list.tempQVXKPCPath = path(expected.device);
        EXPECT_EQ(publish(), expected.result);
        EXPECT_EQ(results(), expected.results);
        EXPECT_NE(log().find("4100: The plot configuration is missing or has an error: " + folder / expected.device),
            std::string::npos);
    }
}

TEST_F(PublishJob, toleratesChangesByReactors)
{
    writeFile(folder / "garden.krt", R"(<drawing version="1"><layout name="Model"/></drawing>)");
    list.sheetType = list.qvxFiles;
    list.entries[0].layout = u"Model";
    list.entries[0].has3dQvxSetup = true;
    Listener listener;
    listener.onEvent = [&] {
        if (!listener.events.ends_with("sheet")) return;
        zqDocManagerPtr()->appContextOpenDocument(path("garden.krt"));
        ZqPublishGetReactorMgr()->sheetInfo.dsdEntry->finalFilePath = path("out/own.qvx");
    };
    EXPECT_EQ(publish(), zqPublished) << log();
    EXPECT_EQ(results(), "own-2.qvx:\nown.qvx:\n");
    const SeenModel model(folder / "out/own.qvx");
    ASSERT_EQ(model.shapes.size(), 1u);
    EXPECT_EQ(model.shapes[0].text, u"Space");

    list.sheetType = list.onePdf;
    listener.events.clear();
    std::string files;
    listener.onEvent = [&] {
        if (listener.events == "begin") list.destinationName = path("out/other");
        const ZqPublishReactorInfo& info = ZqPublishGetReactorMgr()->reactorInfo;
        files += zqNativePath(info.destinationName).filename().string() + (info.temporaryFileName.empty() ? " " : "* ");
    };
    EXPECT_EQ(publish(), zqPublishedWithErrors) << log(); // the model is left out
    EXPECT_EQ(listener.events, "begin sheet aggregation move ending end");
    EXPECT_EQ(files, "all.pdf other.pdf other.pdf other.pdf* other.pdf* other.pdf* ");

    list.sheetType = list.qvxFiles;
    listener.onEvent = [&] { list.sheetType = list.pdfFiles; }; // PDF files cannot contain models
    EXPECT_EQ(publish(), zqPublishedWithErrors) << log();
    EXPECT_FALSE(std::filesystem::exists(folder / "out/Ground.pdf"));
}

TEST_F(PublishJob, plotsAllSheetsFromTheSameStateOfADrawing)
{
    const std::string house = readFile(folder / "house.krt");
    std::string later = house;
    later.replace(later.find("Bedroom"), 7, "Library");
    list.sheetType = list.onePdf;
    for (const bool isOpen : {false, true}) {
        writeFile(folder / "house.krt", house);
        if (isOpen) zqDocManagerPtr()->appContextOpenDocument(path("house.krt"));
        Listener colleague;
        colleague.onEvent = [&] {
            if (colleague.events.ends_with("sheet")) writeFile(folder / "house.krt", later);
        };
        EXPECT_EQ(publish(), zqPublished) << log();
        EXPECT_EQ(results(), "all.pdf: Kitchen Bedroom\n") << (isOpen ? "open drawing" : "drawing that is not open");
    }
}

TEST_F(PublishJob, warnsWhenADrawingChangesBetweenItsSheets)
{
    const std::string house = readFile(folder / "house.krt");
    writeFile(folder / "other.krt", R"(<drawing version="1"><block name="House" path="house.krt"/>
        <layout name="Upper" tab="1" media="A4" plot="layout"><insert block="House" at="0 0"/></layout></drawing>)");
    list.sheetType = list.onePdf;
    addSheet(u"Upper");
    const struct {
        const char *second, *third;
        bool isSaved;
        ZqPublishJobResult result;
    } cases[] = {
        {"other.krt", "house.krt", false, zqPublished},
        {"other.krt", "house.krt", true, zqPublishedWithWarnings},
        {"other.krt", "other.krt", true, zqPublishedWithWarnings}, // other.krt contains a link to house.krt
        {"house.krt", "house.krt", true, zqPublished},
    };
    for (const auto& [second, third, isSaved, result] : cases) {
        list.entries[1].krtName = path(second);
        list.entries[2].krtName = path(third);
        Listener colleague;
        colleague.onEvent = [&, isSaved = isSaved] {
            if (isSaved && colleague.events == "begin sheet") writeFile(folder / "house.krt", house + " ");
        };
        std::filesystem::remove(folder / "home/plot.log");
        writeFile(folder / "house.krt", house);
        EXPECT_EQ(publish(), result) << log();
        const std::string message = std::to_string(zqMsg::drawingWasSaved) + ": ";
        const size_t warning = log().find(message);
        EXPECT_EQ(warning == std::string::npos, result == zqPublished) << log();
        EXPECT_EQ(warning, log().rfind(message)) << "It must be logged only once\n" << log();
    }
}

TEST_F(PublishJob, survivesReactorsThatThrow)
{
    const std::string before = state();
    for (const int type : {list.onePdf, list.pdfFiles, list.qvxFiles, list.devices}) {
        list.sheetType = type;
        bool hasThrown = true;
        for (int call = 1; hasThrown; ++call) {
            std::filesystem::remove(folder / "home/plot.log");
            clearOutput();
            Listener listener, other;
            int calls = 0;
            listener.onEvent = [&] {
                if (++calls == call) throw std::runtime_error("reactor failed");
            };
            const ZqPublishJobResult result = publish();
            hasThrown = calls >= call;
            const std::string trace = "type " + std::to_string(type) + ", call " + std::to_string(call) + "\n" + log();
            EXPECT_EQ(state(), before) << trace;
            EXPECT_EQ(result != zqPublished, hasThrown) << trace;
            EXPECT_EQ(log().find(": reactor failed\n") != std::string::npos, hasThrown) << trace;
            EXPECT_EQ(result == zqNothingPublished, results().empty()) << trace;
            EXPECT_EQ(other.events.find("failed") != std::string::npos, results().empty()) << trace;
        }
    }
}

TEST_F(PublishJob, reportsPlotsThatWereDeliveredBeforeAnError)
{
    struct : ZqApSmartPlotReactor {
        int plots = 0;

        void plotBegins(ZqPlPlotObject&) override
        {
            if (++plots == 2) throw std::runtime_error("reactor failed");
        }
    } listener;
    list.sheetType = list.devices;
    EXPECT_EQ(publish(), zqPublishedWithErrors);
    EXPECT_EQ(results(), "Ground.ps:\n");
}

TEST_F(PublishJob, keepsTheOldFileWhenTheDiskIsFull)
{
    list.logFilePath = ZqPlGetHostAppServices()->generateLogFileName();
    for (const int type : {list.onePdf, list.oneQvx}) {
        list.sheetType = type;
        const std::string file = folder / (type == list.onePdf ? "out/all.pdf" : "out/all.qvx");
        list.destinationName = QVXCore::toUtf16(file);
        writeFile(file, "old");
        printed.clear();
        {
            const WriteLimit limit(500);
            EXPECT_EQ(publish(), zqNothingPublished);
        }
        EXPECT_NE(
            printed.find(type == list.onePdf ? "File too large" : "written to the temporary folder"), printed.npos)
            << printed;
        EXPECT_EQ(readFile(file), "old");
        EXPECT_EQ(publish(), zqPublished);
        std::filesystem::remove(file);
        std::filesystem::create_symlink("/dev/full", file); // only the destination is full
        EXPECT_EQ(publish(), zqNothingPublished);
    }

    std::filesystem::remove(folder / "home/plot.log");
    list.sheetType = list.pdfFiles;
    const WriteLimit limit(4000);
    EXPECT_EQ(publish(), zqNothingPublished);
    EXPECT_NE(log().find("Sheet failed"), std::string::npos);
    EXPECT_EQ(log().find("Sheet done"), std::string::npos) << log();
}

TEST_F(PublishJob, setsDeviceOptionsOnlyWhilePlotting)
{
    device = zqplPlotConfigManagerPtr()->config(u"KRT To PDF.kpc");
    device->options.emplace(u"Password", ZqString());
    const auto before = device->options;

    struct SheetListener : ZqQXRReactor {
        ZqPlPlotConfig* device;
        ZqString optionValues;

        void OnSheetMetadata(ZqQXRSheetInfo&) override
        {
            for (const ZqText option : {u"Sheet Name", u"CurrentKrt", u"Password"})
                optionValues += std::get<ZqString>(*device->option(option)) + u' ';
        }
    } listener;
    listener.device = device.get();
    // Another module, which was there before the job, can still change the options that the job has set.
    struct : ZqApSmartPlotReactor {
        struct : ZqApPlotLayoutReactor {
            void plotterReady(ZqPlPlotConfig& plotter) override
            {
                std::get<ZqString>(*plotter.option(u"Sheet Name")) += u" floor";
            }
        } pages;

        void plotBegins(ZqPlPlotObject& plot) override { plot.addReactor(&pages); }
        void plotEnded(ZqPlPlotObject& plot) override { plot.removeReactor(&pages); }
    } others;
    ZqGlobAddQXRReactor(&listener);
    list.sheetType = list.onePdf;
    list.entries[1].title.clear(); // replaced by the name of the layout
    list.password = u"secret";
    list.pwdProtectPublishedQVX = true;
    EXPECT_EQ(publish(), zqPublished);
    ZqGlobRemoveQXRReactor(&listener);
    const ZqString house = path("house.krt");
    EXPECT_EQ(listener.optionValues, u"Ground floor " + house + u" secret Upper floor " + house + u" secret ");
    EXPECT_EQ(device->options, before);

    // If the device lacks an option that the list needs, the job fails.
    device->options.erase(u"Raster_Limit");
    list.currentPrecision = u"For Architecture";
    EXPECT_EQ(publish(), zqNothingPublished);
}

TEST_F(PublishJob, replacesOnlyPlotFiles)
{
    list.entries.resize(1);
    for (const std::string name : {"house.krt", "home/settings.conf", ".profile"}) {
        if (name != "house.krt") writeFile(folder / name, "mine");
        const std::string before = readFile(folder / name);
        std::filesystem::create_symlink("../" + name, folder / "out/all.pdf");
        for (const int sheetType : {list.devices, list.pdfFiles, list.onePdf}) {
            list.sheetType = sheetType;
            list.entries[0].plotToFileName = path(sheetType == list.devices ? name : "out/all.pdf");
            publish();
            EXPECT_EQ(readFile(folder / name), before) << name << " was replaced by sheet type " << sheetType;
        }
        EXPECT_NE(log().find(std::to_string(zqMsg::notAPlotFile) + ": "), std::string::npos) << log();
        std::filesystem::remove(folder / "home/plot.log");
        std::filesystem::remove(folder / "out/all.pdf");
    }
}

TEST_F(PublishJob, deliversNothingWhenASignalEndsTheHost)
{
    list.sheetType = list.onePdf;
    writeFile(folder / "out/all.pdf", "old");
    dialog.cancelsPlot = host::interrupted;
    Listener listener;
    listener.onEvent = [&] {
        if (listener.events.ends_with("sheet sheet")) std::raise(SIGTERM);
    };
    const auto endInAJob = [this] {
        host::catchInterrupts();
        const ZqPublishJobResult result = publish();
        const std::filesystem::directory_iterator files(folder / "out");
        const bool isOldOnly = std::distance(files, {}) == 1 && readFile(folder / "out/all.pdf") == "old";
        std::filesystem::remove_all(host::tempFolder());
        _exit(result == zqNothingPublished && isOldOnly && log().ends_with("Job 1 cancelled\n") ? 0 : 1);
    };
    EXPECT_EXIT(endInAJob(), testing::ExitedWithCode(0), "") << results() << log();
}

TEST_F(PublishJob, reportsPlotsThatWereSentBeforeASignalEndsTheHost)
{
    list.sheetType = list.devices;
    device = zqplPlotConfigManagerPtr()->config(u"Plotter.kpc");
    list.entries[1].orgSheetPath = u"/second.krt";
    dialog.cancelsPlot = [] { // during the second sheet
        ZqString drawing;
        if (ZqPlGetCurrentPublishedSheetPath(drawing) && drawing == u"/second.krt") std::raise(SIGTERM);
        return host::interrupted();
    };
    const auto endInAJob = [this] {
        host::catchInterrupts();
        const ZqPublishJobResult result = publish();
        std::filesystem::remove_all(host::tempFolder());
        const std::string message = std::to_string(zqMsg::cancelled) + ": ", text = log();
        const bool isLoggedOnce = text.find(message) != text.npos && text.find(message) == text.rfind(message);
        _exit(result == zqPublishedWithErrors && isLoggedOnce && text.ends_with("Job 1 cancelled\n") ? 0 : 1);
    };
    EXPECT_EXIT(endInAJob(), testing::ExitedWithCode(0), "") << log();
    EXPECT_TRUE(std::filesystem::exists(folder / "spool/house-Ground-1.ps"));
    EXPECT_FALSE(std::filesystem::exists(folder / "spool/house-Upper-1.ps"));
}

TEST_F(PublishJob, doesNotSetThePaperOfAnOpenLayout)
{
    ASSERT_EQ(zqDocManagerPtr()->appContextOpenDocument(path("house.krt")), zqOk);
    list.sheetType = list.onePdf;
    list.acceptUninitialized = true;
    addSheet(u"Attic");
    std::filesystem::copy(folder / "house.krt", folder / "other.krt");
    ASSERT_EQ(zqDocManagerPtr()->appContextOpenDocument(path("other.krt")), zqOk);
    EXPECT_EQ(publish(), zqPublished) << log();
    EXPECT_EQ(zqDocManagerPtr()->currentDocument()->fileName, path("other.krt")); // still the user's current drawing
    zqDocManagerPtr()->setCurrentDocument(zqDocManagerPtr()->documents.front());
    const auto attic = zqdbOpen<ZqDbLayout>(zqdbHostApplicationServices()->layoutManager()->findLayoutNamed(u"Attic"));
    EXPECT_EQ(attic->paperWidth, 0);
    EXPECT_EQ(attic->canonicalMediaName, u"");
}

TEST_F(PublishJob, failsForAnUnknownPrecision)
{
    list.sheetType = list.onePdf;
    list.currentPrecision = u"Survay";
    EXPECT_EQ(publish(), zqNothingPublished);
    EXPECT_NE(log().find("Survay"), std::string::npos) << log();
}
