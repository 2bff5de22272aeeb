#include "publish/commands/Execute.h"
#include "HouseFixture.h"
#include "Shell.h"
#include "publish/base/RegistryPaths.h"
#include "publish/job/JobData.h"
#include "publish/reactors/ReactorManager.h"

class Execute : public HouseFixture {
protected:
    // Writes a publish list with both sheets, and returns its path.
    ZqString writeList(const std::string& target) const
    {
        writeFile(folder / "list.dsd",
            "[Target]\n" + target +
                "\n[QVX6Sheet1]\nkrtName=house.krt\nlayout=Ground\ntitle=Ground\n"
                "[QVX6Sheet2]\nkrtName=house.krt\nlayout=Upper\ntitle=Upper\nNPS=Sheet\n");
        return path("list.dsd");
    }
};

TEST_F(Execute, determinesTheSourceOfPlotSettings)
{
    const ZqString copy = zqdbHostApplicationServices()->tempFolder() + u"ZqPublish_1/0/a.krt";
    writeFile(folder / "House.krt", ""); // another drawing
    const ZqString other = path("House.krt");
    using Entry = ZqPlDSDEntry;
    const struct {
        const char* what;
        ZqString drawing;
        ZqText original;
        int type;
        ZqText pageSetup, setupDrawing;
        int becomes;
        ZqString originalBecomes;
    } cases[] = {
        {"the sheet has no page setup", u"/a.krt", u"", Entry::ofLayout, u"", u"", Entry::ofLayout, u"/a.krt"},
        {"the previous values are out of date", u"/a.krt", u"/old.krt", Entry::ofOtherDrawing, u"", u"",
            Entry::ofLayout, u"/a.krt"},
        {"the page setup names no drawing", u"/a.krt", u"", Entry::ofLayout, u"A", u"", Entry::ofDrawing, u"/a.krt"},
        {"a missing drawing is written in another letter case", u"/a.krt", u"", Entry::ofLayout, u"A", u"/A.KRT",
            Entry::ofDrawing, u"/a.krt"},
        {"the page setup is in another drawing", u"/a.krt", u"", Entry::ofLayout, u"A", u"/b.krt",
            Entry::ofOtherDrawing, u"/a.krt"},
        {"another drawing is given, but no page setup", u"/a.krt", u"", Entry::ofLayout, u"", u"/b.krt",
            Entry::ofDrawing, u"/a.krt"},
        {"sheets with settings for exports are not changed", u"/a.krt", u"", Entry::forExport, u"A", u"",
            Entry::forExport, u""},
        {"the page setup is in the original of a temporary copy", copy, u"/a.krt", Entry::ofLayout, u"A", u"/a.krt",
            Entry::ofDrawing, u"/a.krt"},
        {"the original of a temporary copy is unknown", copy, u"", Entry::ofLayout, u"", u"", Entry::ofLayout, copy},
        {"the names of two drawings differ only in letter case", path("house.krt"), u"", Entry::ofLayout, u"A", other,
            Entry::ofOtherDrawing, path("house.krt")},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.what);
        ZqPlDSDData list;
        ZqPlDSDEntry& entry = list.entries.emplace_back();
        entry.krtName = expected.drawing;
        entry.orgSheetPath = expected.original;
        entry.setupType = expected.type;
        entry.NPS = expected.pageSetup;
        entry.NPSSourceKRT = expected.setupDrawing;
        setSetupTypeAndPath(list);
        EXPECT_EQ(entry.setupType, expected.becomes);
        EXPECT_EQ(entry.orgSheetPath, expected.originalBecomes);
    }
}

TEST_F(Execute, publishesListsOnTheCommandLine)
{
    const struct {
        const char* target;
        std::string message;
        const char* file;
        const char* words;
    } cases[] = {
        {"sheetType=6\ndestinationName=out/all.pdf", "Published: " + folder / "out/all.pdf\n", "out/all.pdf",
            "Kitchen Bedroom"},
        {"sheetType=5\nprojectPath=out", "Published: " + folder / "out\n", "out/Upper.pdf", "Bedroom"},
        {"sheetType=6\ndestinationName=all.pdf", "The publish list has no output folder", "all.pdf", ""},
        {"sheetType=6\ndestinationName=none/all.pdf", "No such folder: " + folder / "none/\n", "none/all.pdf", ""},
        {"sheetType=5\nprojectPath=none", "No such folder: " + folder / "none\n", "none/Upper.pdf", ""},
        {"sheetType=4\ndestinationName=out/a.qvxx\npwdProtectPublishedQVX=yes", "none was given", "out/a.qvxx", ""},
        {"sheetTipe=6", "sheetTipe", "out/none.pdf", ""},
    };
    for (const auto& expected : cases) {
        printed.clear();
        host::commands().failed = false;
        run({u"-PUBLISH", writeList(expected.target)});
        EXPECT_NE(printed.find(expected.message), printed.npos) << printed;
        EXPECT_EQ(words(expected.file), expected.words);
        EXPECT_EQ(host::commands().failed, !*expected.words) << printed;
    }
}

TEST_F(Execute, publishesManyModels)
{
    std::string list = "[Target]\nsheetType=1\ndestinationName=./all.qvx\n";
    for (int i = 0; i < 80; ++i)
        list += "[QVX6Sheet]\nkrtName=house.krt\nlayout=Model\nhas3dQvxSetup=yes\n";
    writeFile(folder / "models.dsd", list);
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "zqhost";
    const std::string output = shell("cd " + folder.path().native() + " && ulimit -S -n 64 && ZQHOST_HOME=settings \"" +
        program.native() + "\" -c -PUBLISH -c models.dsd"); // with a limit of 64 open files, which zqhost can raise
    EXPECT_TRUE(output.ends_with("Published: ./all.qvx\n")) << output;
}

TEST_F(Execute, doesNotUseCommandsOfAScriptAsAnswers)
{
    const ZqString gone = path("gone/house"), goneFile = path("gone/house.pdf");
    const ZqString withNull = path("house.krt") + u'\0' + u".pdf"; // the system would read this name as house.krt
    const ZqString list = writeList("sheetType=6"), link = path("link.dsd");
    std::filesystem::create_symlink("house.krt", folder / "link.dsd");
    const std::string before = readFile(house);
    // In each of these scripts, a command gets a wrong answer, or asks more questions than the script answers.
    const std::initializer_list<ZqText> scripts[] = {{u"-PUBLISH", gone, u"QSAVE"}, {u"-PUBLISH", u"", u"QSAVE"},
        {u"EXPORTPDF", goneFile, u"QSAVE"}, {u"EXPORTPDF", withNull, u"QSAVE"}, {u"PUBLISH", u"Remove", u"9", u"QSAVE"},
        {u"PUBLISH", u"Remove", u"1, 2", u"Publish", u"QSAVE"}, {u"AUTOPUBLISH", u"Location", gone, u"QSAVE"},
        {u"PUBLISH", u"Type", u"Qvx", u"Yes", u"Options", u"Yes", u"", u"No", u"", u"", u"", u"", u"Type", u"secret",
            u"secert", u"QSAVE"},
        {u"PUBLISH", u"Save", list, u"No", u"QSAVE"}, {u"PUBLISH", u"Save", link, u"QSAVE"}};
    for (const auto& lines : scripts) {
        run(lines);
        const std::string end = "The script ends at this line: " + QVXCore::toUtf8(*lines.begin()) + '\n';
        EXPECT_TRUE(printed.ends_with(end)) << "QSAVE must neither run nor be an answer\n" << printed;
    }
    EXPECT_EQ(readFile(house), before);
}

TEST_F(Execute, changesOnlyTheOptionsThatWereAnswered)
{
    writeFile(folder / "odd.dsd",
        "[Target]\nsheetType=6\ndestinationName=out/\nprojectPath=home\npromptForPassword=yes\nincludeBlockInfo=yes\n"
        "precision1=0.5 mm 300 300 1200 "
        "Survey\ncurrentPrecision=survey\n[QVX6Sheet1]\nkrtName=house.krt\nlayout=Upper\n");
    create_directory(folder.path() / "home/Support");
    writeFile(folder / "home/Support/precision.dsd", "precision1=1 mm 300 300 1200 Mine\n");
    // A relative path, like those in the list.
    const ZqString odd = QVXCore::toUtf16(std::filesystem::relative(folder / "odd.dsd").native());
    const ZqString plain = path("plain.dsd"), confirmed = path("confirmed.dsd"), out = path("out");
    run({u"+PUBLISH", odd, u"Save", plain, u"Close"});
    run({u"+PUBLISH", odd, u"Options", u"", u"", u"", u"", u"", u"", u"Save", confirmed, u"Close"});
    EXPECT_NE(readFile(folder / "plain.dsd"), "");
    EXPECT_EQ(readFile(folder / "confirmed.dsd"), readFile(folder / "plain.dsd"))
        << "Pressing Enter at each question must change nothing\n"
        << printed;
    EXPECT_EQ(printed.find("one file: /"), printed.npos) << printed;
    run({u"+PUBLISH", odd, u"Options", u"", out, u"", u"4", u"", u"", u"Save", confirmed, u"Yes", u"Close"});
    EXPECT_NE(readFile(folder / "confirmed.dsd").find("Mine"), std::string::npos) << printed;

    // PUBLISH, which starts without a list file, saves the answers as defaults for the next time.
    const auto location = [] { return zqRegRead(ZqCurrentUser, GetZqPublishRegPath(), u"Location"); };
    const auto savedOptions = [] { return zqRegValues(ZqCurrentUser, GetZqPublishRegPath()); };
    run({u"PUBLISH", u"Options", u"", u"", u"", u"", u"", u"", u"Close"});
    EXPECT_EQ(savedOptions(), ZqArray<ZqString>());
    run({u"PUBLISH", u"Options", u"", out, u"", u"", u"", u"", u"Close"});
    EXPECT_EQ(savedOptions(), ZqArray<ZqString>{u"Location"});
    EXPECT_EQ(location(), ZqRegValue(out));
    run({u"PUBLISH", u"Options", u"", u"-", u"", u"", u"", u"", u"Save", plain, u"Yes", u"Close"});
    EXPECT_EQ(location(), ZqRegValue(ZqString())) << printed;
    EXPECT_EQ(readFile(folder / "plain.dsd").find("projectPath"), std::string::npos); // the list has no folder either

    run({u"PUBLISH", u"Options", u"", u"", u"No", u"set", u"", u"", u"", u"Close"});
    printed.clear();
    run({u"PUBLISH", u"Close"});
    EXPECT_NE(printed.find("set.pdf"), printed.npos) << printed;
}

TEST_F(Execute, addsSettingsOfOtherModulesToTheList)
{
    struct Other : ZqPublishUIReactor2 {
        void PersistenceRegistryForPublishOptionsDialog(ZqText key, bool saves) override
        {
            if (saves) WriteZqPublishDlgRegKey(ZqCurrentUser, ZqString(key) + u"\\Ink", u"Colour", u"blue");
        }
    } other;
    ZqGlobAddPublishUIReactor(&other);
    run({u"PUBLISH", u"Options", u"", u"", u"", u"", u"", u"", u"Save", path("own.dsd"), u"Close"});
    ZqGlobRemovePublishUIReactor(&other);
    EXPECT_NE(readFile(folder / "own.dsd").find("[Ink]\nColour=blue\n"), std::string::npos) << printed;
}

TEST_F(Execute, asksBeforeReplacingAListThatHasChanged)
{
    // Somebody else saves the list while the dialog is open.
    struct Colleague : ZqPublishUIReactor2 {
        std::string list, savedText;
        void OnInitPublishOptionsDialog(IUnknown**, ZqPublishUIReactorInfo&) override
        {
            const auto time = std::filesystem::last_write_time(list);
            writeFile(list, savedText);
            std::filesystem::last_write_time(list, time);
        }
    } colleague;
    const ZqString list = writeList("sheetType=6\ndestinationName=out/all.pdf");
    colleague.list = folder / "list.dsd";
    const std::string before = readFile(colleague.list);
    ZqGlobAddPublishUIReactor(&colleague);
    std::string changed = before;
    changed.replace(changed.find("all"), 3, "new"); // the size and the time stay the same
    for (const std::string& savedText : {changed, before}) {
        writeFile(colleague.list, before);
        colleague.savedText = savedText;
        run({u"+PUBLISH", list, u"Remove", u"1", u"Options", u"", u"", u"", u"", u"", u"", u"Save", u"", u"Close"});
        EXPECT_EQ(readFile(colleague.list) == savedText, savedText != before)
            << "The list must only be replaced if the colleague has not changed it\n"
            << printed;
    }
    ZqGlobRemovePublishUIReactor(&colleague);
}

TEST_F(Execute, reportsTheDeviceThatReceivedTheSheets)
{
    create_directory(folder.path() / "spool");
    writeFile(folder / "home/Hall.kpc", "base=PostScript.kpc\nfolder=" + (folder / "spool") + "\n");
    writeFile(folder / "hall.krt", R"(<drawing version="1"><layout name="Model"/>
        <layout name="Hall" tab="1" media="A4" plot="layout" config="Hall.kpc"/></drawing>)");
    writeFile(folder / "hall.dsd", "[Target]\nsheetType=2\n[QVX6Sheet1]\nkrtName=hall.krt\nlayout=Hall\n");
    run({u"-PUBLISH", path("hall.dsd")});
    EXPECT_NE(printed.find("Published: Hall\n"), printed.npos) << printed;
    EXPECT_FALSE(std::filesystem::is_empty(folder / "spool"));

    // If the list names no folder, files of devices go to the same default folder as other files.
    writeFile(folder / "upper.dsd", "[Target]\nsheetType=2\n[QVX6Sheet1]\nkrtName=house.krt\nlayout=Upper\ntitle=Up\n");
    WriteZqPublishDlgRegKey(ZqCurrentUser, GetZqPublishRegPath(), u"Location", path("home"));
    run({u"-PUBLISH", path("upper.dsd")});
    EXPECT_EQ(words("home/Up.pdf"), "Bedroom") << printed;
}

TEST_F(Execute, publishesUnsavedChanges)
{
    run({u"-PUBLISH", writeList("sheetType=6\ndestinationName=out/all.pdf")});
    changeKitchenToWorkshop();
    std::filesystem::create_directory_symlink(folder.path(), folder / "link");
    run({u"-PUBLISH", path("link/list.dsd")}); // the same list through a symbolic link
    EXPECT_EQ(words("out/all.pdf"), "Workshop Bedroom");
    EXPECT_NE(drawing().dbmod, 0);
    EXPECT_EQ(zqDocManagerPtr()->documents.size(), 1);
}

TEST_F(Execute, updatesFieldsOfChangedDrawingsForEachSheet)
{
    writeFile(folder / "plan.krt", R"(<drawing version="1"><pagesetup name="A4" config="KRT To PDF.kpc" media="A4"/>
        <block name="Title">
          <text at="50 50" height="5" field="layout">old</text><text at="50 40" height="5" field="file">old</text></block>
        <layout name="One" tab="1" pagesetup="A4"><insert block="Title" at="0 0"/></layout>
        <layout name="Two" tab="2" pagesetup="A4"><insert block="Title" at="0 0"/></layout></drawing>)");
    writeFile(folder / "plan.dsd",
        "[Target]\nsheetType=6\ndestinationName=out/plan.pdf\n[QVX6Sheet1]\nkrtName=plan.krt\nlayout=One\n"
        "[QVX6Sheet2]\nkrtName=plan.krt\nlayout=Two\n");
    ASSERT_EQ(zqDocManagerPtr()->appContextOpenDocument(path("plan.krt")), zqOk) << printed;
    // ATTMODE is saved in the drawing, so the drawing now has unsaved changes.
    run({u"SETVAR", u"ATTMODE", u"2", u"-PUBLISH", path("plan.dsd")});
    EXPECT_EQ(words("out/plan.pdf"), "One plan.krt Two plan.krt") << printed;
}

TEST_F(Execute, canBeCalledByOtherModules)
{
    const ZqString list = writeList("sheetType=6\ndestinationName=out/all.pdf");
    EXPECT_EQ(publishDSD(list, nullptr), zqPublished);
    EXPECT_EQ(words("out/all.pdf"), "Kitchen Bedroom");
    EXPECT_EQ(publishDSD(u"/missing.dsd", nullptr), zqNothingPublished);
    zqedSetVar(u"SDI", 1); // the host can only have one drawing open
    EXPECT_EQ(publishDSD(list, nullptr), zqNothingPublished);
}

TEST_F(Execute, asksBeforeACombinedFileReplacesAnother)
{
    ZqPlDSDData list;
    ASSERT_EQ(list.readDSD(writeList("sheetType=2\nprojectPath=out")), zqOk);
    list.entries[0].NPS = u"Sheet";
    writeFile(folder / "out/house.pdf", "old");
    answer({u"No"});
    zqplPublishExecute(list, nullptr, false);
    EXPECT_EQ(readFile(folder / "out/house.pdf"), "old");
    answer({u"Yes"});
    zqplPublishExecute(list, nullptr, false);
    EXPECT_EQ(words("out/house.pdf"), "Kitchen Bedroom");
}

TEST_F(Execute, refusesToPublishDuringABackgroundPlot)
{
    ZqPlDSDData list;
    ASSERT_EQ(list.readDSD(writeList("sheetType=6\ndestinationName=out/all.pdf\npromptForQvxName=no")), zqOk);
    background().state = 2;
    zqplPublishExecute(list, nullptr, false);
    EXPECT_EQ(words("out/all.pdf"), "");
    background().state = 0;
    zqplPublishExecute(list, nullptr, false);
    EXPECT_EQ(words("out/all.pdf"), "Kitchen Bedroom");
}
