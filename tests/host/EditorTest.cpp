#include "HostFixture.h"
#include "PdfPage.h"
#include "host/runtime/FileLock.h"

#include <csignal>
#include <functional>
#include <sys/syscall.h>
#include <unistd.h>
#include <utility>

namespace {

std::function<void()> beforeLock; // called once

}

// The host calls this function instead of the one of the system.
extern "C" int flock(int file, int operation) noexcept
{
    if (beforeLock) std::exchange(beforeLock, {})();
    return int(syscall(SYS_flock, file, operation));
}

class Editor : public HostFixture {
protected:
    Editor() { documents.appContextOpenDocument(u""); }

    ZqApDocManager& documents = *zqDocManagerPtr();
};

TEST_F(Editor, keywordsCanBeAbbreviated)
{
    const struct {
        ZqText typed, keywords, answer;
    } cases[] = {
        {u"q", u"Qvx qvxX", u"Qvx"},
        {u"QVX", u"Qvx qvxX", u"Qvx"},
        {u"x", u"Qvx qvxX", u"qvxX"},
        {u"qvxx", u"Qvx qvxX", u"qvxX"},
        {u"p", u"Preview PAgesetup", u"Preview"},
        {u"pa", u"Preview PAgesetup", u"PAgesetup"},
        {u"pages", u"Preview PAgesetup", u"PAgesetup"},
        {u" n\t", u"Yes No", u"No"},
        {u"", u"Yes No", u""},
    };
    for (const auto& [typed, keywords, expected] : cases) {
        answer({typed});
        zqedInitGet(keywords);
        ZqString answer;
        EXPECT_EQ(zqedGetKword(u"?", answer), expected.empty() ? zqNone : zqNormal);
        EXPECT_EQ(answer, expected);
    }
    ZqString answer;
    EXPECT_EQ(zqedGetKword(u"?", answer), zqCancel);
    EXPECT_TRUE(host::commands().failed);
    this->answer({u"nothing known", u"QSAVE"});
    zqedInitGet(u"Qvx qvxX");
    // A script does not ask again, because its next line may be a command.
    EXPECT_EQ(zqedGetKword(u"?", answer), zqCancel);
}

TEST_F(Editor, questionMarkShowsHelp)
{
    static int pressed;
    pressed = 0;
    const auto filter = [](const ZqWinMsg& message) { return int(message == zqHelpKey && ++pressed); };
    zqedRegisterFilterWinMsg(filter);
    answer({u"?", u"house.dsd", u"?", u"town.dsd"});
    ZqString answer;
    EXPECT_EQ(zqedGetString(true, u"List: ", answer), zqNormal);
    EXPECT_EQ(answer, u"house.dsd");
    zqedRemoveFilterWinMsg(filter);
    EXPECT_EQ(zqedGetString(true, u"List: ", answer), zqNormal);
    EXPECT_EQ(answer, u"town.dsd");
    EXPECT_NE(printed.find("Any text"), printed.npos); // no module has help on this question
    EXPECT_EQ(pressed, 1);

    const auto page = [](const ZqWinMsg&) { return zqedHelp(u"lists"), 1; };
    zqedRegisterFilterWinMsg(page);
    printed.clear();
    this->answer({u"?", u"town.dsd"});
    zqedGetString(true, u"List: ", answer);
    zqedRemoveFilterWinMsg(page);
    EXPECT_NE(printed.find("Any text"), printed.npos); // the host has no help page "lists"
}

TEST_F(Editor, passwordsAreNotShown)
{
    answer({u"secret"});
    ZqString password;
    EXPECT_EQ(zqedGetPassword(u"Password: ", password), zqNormal);
    EXPECT_EQ(password, u"secret");
    EXPECT_EQ(printed, "Password: \n");
}

TEST_F(Editor, controlCharactersAreNotPrinted)
{
    zqutPrintf(u"a\x1B[2J\x9B\tb\n");
    EXPECT_EQ(printed, "a\uFFFD[2J\uFFFD\tb\n");
}

TEST_F(Editor, variablesKeepTheirTypeAndScope)
{
    const auto get = [](ZqText name) {
        ZqValue value;
        return zqedGetVar(name, value) == zqNormal ? value : ZqValue(-1.0);
    };
    EXPECT_EQ(zqedSetVar(u"savetime", 0), zqNormal); // the int is converted to the variable's 16 bits
    EXPECT_EQ(get(u"SAVETIME"), ZqValue(int16_t(0)));
    EXPECT_EQ(zqedSetVar(u"SAVETIME", 40000), zqError);
    EXPECT_EQ(zqedSetVar(u"SAVETIME", ZqString(u"1")), zqError);
    EXPECT_EQ(zqedSetVar(u"FONTALT", ZqString(u"simplex.ksx")), zqNormal);
    EXPECT_EQ(zqedSetVar(u"TILEMODE", 0), zqError);
    EXPECT_EQ(get(u"NOSUCHTHING"), ZqValue(-1.0));
    EXPECT_EQ(get(u"CPROFILE"), ZqValue(ZqString(u"Standard")));

    EXPECT_EQ(zqedSetVar(u"AUTOMATICPUB", 1), zqNormal);
    EXPECT_EQ(get(u"DBMOD"), ZqValue(int16_t(0)));
    EXPECT_EQ(zqedSetVar(u"ATTMODE", 2), zqNormal);
    EXPECT_EQ(zqedSetVar(u"ATTMODE", 3), zqError);
    EXPECT_EQ(documents.currentDocument()->database()->attmode, 2);
    EXPECT_NE(get(u"DBMOD"), ZqValue(int16_t(0)));
    documents.appContextOpenDocument(u"");
    EXPECT_EQ(get(u"ATTMODE"), ZqValue(int16_t(1)));

    host::end();
    EXPECT_EQ(get(u"AUTOMATICPUB"), ZqValue(int16_t(1)));
    EXPECT_EQ(get(u"SAVETIME"), ZqValue(int16_t(10)));
    EXPECT_EQ(get(u"ATTMODE"), ZqValue(-1.0)); // no drawing is open
}

TEST_F(Editor, drawingsCanBeClosedOnlyInTheApplicationContext)
{
    static int statuses[2];
    const auto close = [] {
        ZqApDocument* const document = zqDocManagerPtr()->currentDocument();
        statuses[0] = zqDocManagerPtr()->appContextCloseDocument(document);
        zqDocManagerPtr()->executeInApplicationContext(
            [](void* data) {
                statuses[1] = zqDocManagerPtr()->appContextCloseDocument(static_cast<ZqApDocument*>(data));
            },
            document);
    };
    zqrxCast<ZqCommandStack>(zqrxSysRegistry()->at(u"BRIX_REGISTERED_COMMANDS"))
        ->addCommand(u"T", u"DROP", u"DROP", 0, close);
    run({u"DROP"});
    EXPECT_EQ(statuses[0], zqNotApplicable);
    EXPECT_EQ(statuses[1], zqOk);
    EXPECT_TRUE(documents.documents.empty());
    EXPECT_EQ(zqdbHostApplicationServices()->workingDatabase(), nullptr);
}

TEST_F(Editor, jobsDoNotChangeTheActiveDocument)
{
    ZqApDocument* const active = documents.activeDocument();
    documents.multiDocumentActivation = true;
    ASSERT_EQ(documents.appContextOpenDocument(u""), zqOk);
    ZqApDocument* const opened = documents.currentDocument();
    EXPECT_NE(opened, active);
    EXPECT_EQ(documents.activeDocument(), active);
    EXPECT_EQ(documents.document(opened->database()), opened);
    {
        const ZqAxDocLock lock(opened), lockOfNothing(nullptr);
        EXPECT_EQ(lockOfNothing.lockStatus, zqNoDocument);
        EXPECT_EQ(documents.appContextCloseDocument(opened), zqNotApplicable); // it is locked
        failAt(1, "lockDocument");
        EXPECT_EQ(ZqAxDocLock(opened).lockStatus, zqFailed);
    }
    EXPECT_EQ(documents.appContextCloseDocument(opened), zqOk);
    EXPECT_EQ(documents.currentDocument(), active);
}

TEST_F(Editor, changesAreSavedOrDiscardedWithAMessage)
{
    ZqDbDatabase* const drawing = zqdbHostApplicationServices()->workingDatabase();
    EXPECT_FALSE(documents.currentDocument()->isNamedDrawing());
    documents.currentDocument()->pushDbmod();
    drawing->dbmod = 1;
    documents.currentDocument()->popDbmod();
    EXPECT_EQ(drawing->dbmod, 0);

    const ZqString plan = path("plan");
    run({u"SETVAR", u"ATTMODE", u"0", u"QSAVE", plan});
    EXPECT_TRUE(documents.currentDocument()->isNamedDrawing());
    EXPECT_EQ(documents.currentDocument()->fileName, plan + u".krt");
    EXPECT_EQ(drawing->dbmod, 0);
    EXPECT_FALSE(host::commands().failed);

    printed.clear();
    drawing->dbmod = 1;
    run({u"CLOSE"});
    EXPECT_EQ(printed,
        "Save the changes of " + (folder / "plan.krt") +
            "? [Yes/No] <Yes>: \nThe changes were not saved: " + (folder / "plan.krt") + "\n");
    EXPECT_TRUE(documents.documents.empty());
    run({u"OPEN", plan + u".krt"});
    EXPECT_EQ(zqdbHostApplicationServices()->workingDatabase()->attmode, 0);

    std::filesystem::create_directory(folder / "folder.krt");
    run({u"SAVEAS", path("folder.krt")});
    EXPECT_TRUE(host::commands().failed);
    EXPECT_EQ(documents.currentDocument()->fileName, plan + u".krt");
    run({u"SAVEAS", path("folder.krt/")});
    EXPECT_EQ(documents.currentDocument()->fileName, path("folder.krt/plan.krt"));
}

// Two users have the same drawing open. A third user changes a drawing that it links to.
TEST_F(Editor, changesOfOtherUsersAreReadAndNeverOverwritten)
{
    const auto write = [this](const std::string& name, const std::string& layout, const std::string& block = "") {
        writeFile(folder / name,
            R"(<drawing version="1">)" + block + R"(<layout name="Model"><line from="0 0" to="1 1"/></layout>
               <layout name=")" +
                layout + R"("/><layout name="Roof"/></drawing>)");
    };
    const std::string site = R"(<block name="Site" path="site.krt"/>)";
    write("site.krt", "Site");
    write("plan.krt", "Old", site);
    run({u"OPEN", path("plan.krt"), u"LAYOUT", u"Roof", u"QSAVE"});
    ZqApDocument& plan = *documents.currentDocument();
    const ZqDbDatabase* const drawing = plan.database();
    const auto layoutOf = [](const ZqDbDatabase& open) {
        return zqdbOpen<ZqDbDictionary>(open.layoutDictionary)->entries.at(1).first;
    };
    const auto linked = [&] {
        return layoutOf(
            *zqdbOpen<ZqDbBlockTableRecord>(zqdbGetHostKrtXrefGraph(plan.database()).at(0))->externalDatabase);
    };

    std::filesystem::create_directory_symlink(folder.path(), folder / "link");
    EXPECT_EQ(documents.document(path("link/plan.krt")), &plan);
    EXPECT_EQ(documents.document(u"Drawing1.krt"), documents.documents.front());

    write("plan.krt", "Newer", site);
    EXPECT_EQ(plan.refresh(), zqOk);
    EXPECT_EQ(plan.database(), drawing);
    EXPECT_EQ(layoutOf(*drawing), u"Newer");
    EXPECT_EQ(
        zqdbHostApplicationServices()->layoutManager()->activeLayoutName(), u"Roof"); // still the user's current layout

    write("plan.krt", "Next", site);
    // The command first reads what the other user has saved.
    run({u"SETVAR", u"ATTMODE", u"2"});
    write("plan.krt", "Newest", site);
    write("site.krt", "Bridge");
    EXPECT_EQ(plan.refresh(), zqOk);
    EXPECT_EQ(layoutOf(*drawing), u"Next"); // unsaved changes win over the newer file
    EXPECT_EQ(linked(), u"Bridge");
    const std::string theirs = readFile(folder / "plan.krt");
    run({u"QSAVE"});
    EXPECT_TRUE(host::commands().failed);
    EXPECT_EQ(readFile(folder / "plan.krt"), theirs);

    run({u"SAVEAS", path("mine")});
    run({u"OPEN", path("plan.krt"), u"SAVEAS", path("mine.krt")});
    EXPECT_TRUE(printed.ends_with("mine.krt is open; close it first\n")) << printed;
    std::filesystem::remove(folder / "plan.krt");
    EXPECT_EQ(documents.currentDocument()->refresh(), zqOk);
    run({u"QSAVE"}); // the other user's file was deleted
    EXPECT_TRUE(std::filesystem::exists(folder / "plan.krt")) << printed;
}

TEST_F(Editor, everyCommandReportsOnceThatADrawingCannotBeRead)
{
    writeFile(folder / "plan.krt", R"(<drawing version="1"/>)");
    run({u"OPEN", path("plan.krt")});
    writeFile(folder / "plan.krt", "broken");
    for (int i = 0; i < 2; ++i) {
        printed.clear();
        run({u"PLOT"});
        EXPECT_EQ(printed, folder / "plan.krt:1: not valid XML: syntax error\n");
        EXPECT_TRUE(host::commands().failed);
    }
}

TEST_F(Editor, openPrefersAFileToANewDrawingOfTheSameName)
{
    const std::filesystem::path before = std::filesystem::current_path();
    current_path(folder.path());
    run({u"OPEN", u"Drawing1.krt"});
    EXPECT_EQ(documents.documents.size(), 1u);
    writeFile(folder / "Drawing1.krt", R"(<drawing version="1"/>)"); // by somebody else
    for (int i = 0; i < 2; ++i) {
        run({u"OPEN", u"Drawing1.krt"});
        EXPECT_EQ(documents.currentDocument()->fileName, path("Drawing1.krt")) << printed;
        EXPECT_EQ(documents.documents.size(), 2u);
    }
    current_path(before);
}

TEST_F(Editor, fileIsOverwrittenOnlyIfItsContentsAreUnchanged)
{
    const std::string plan = folder / "plan.krt";
    run({u"SETVAR", u"ATTMODE", u"0", u"SAVEAS", path("plan.krt")});
    std::filesystem::create_symlink("plan.krt", folder / "link.krt");
    std::string saved;
    for (const ZqText value : {u"1", u"2"}) {
        saved = readFile(plan);
        writeFile(folder / "copy", saved); // like a file that was restored from a backup
        std::filesystem::rename(folder / "copy", plan);
        run({u"SETVAR", u"ATTMODE", value});
        ZqApDocument& open = *documents.currentDocument();
        open.database()->saveAs(path("backup.krt"));                  // only a copy
        open.fileName = open.database()->fileName = path("link.krt"); // another name of the same file
        run({u"QSAVE"});
        EXPECT_NE(readFile(plan), saved) << printed;
        // The first round saves a drawing that was created here, the second one a drawing that was opened.
        run({u"CLOSE", u"OPEN", path("plan.krt")});
    }
    saved = readFile(plan);
    {
        const host::FileLock others(plan);
        run({u"SETVAR", u"ATTMODE", u"0", u"QSAVE"});
        EXPECT_TRUE(printed.ends_with("plan.krt: not saved: another program keeps it locked\n")) << printed;
        host::catchInterrupts();
        std::raise(SIGINT);
        try {
            const host::FileLock lock(plan);
            ADD_FAILURE() << "The file was locked twice";
        } catch (const std::runtime_error& error) {
            EXPECT_STREQ(error.what(), "cancelled while another program had it locked");
        }
        host::forgetInterrupt();
        EXPECT_EQ(readFile(plan), saved);
    }
    std::string theirs = saved;
    theirs.replace(saved.find("ATTMODE"), 7, "attmode");
    const auto time = std::filesystem::last_write_time(plan);
    writeFile(plan, theirs);
    std::filesystem::last_write_time(plan, time);
    run({u"QSAVE"});
    EXPECT_EQ(readFile(plan), theirs); // noticed although the size and the time are the same
    writeFile(plan, saved);
    writeFile(folder / "copy", theirs);
    beforeLock = [&] { std::filesystem::rename(folder / "copy", plan); };
    run({u"QSAVE"});
    EXPECT_EQ(readFile(plan), theirs); // noticed although the file was replaced after QSAVE had opened it
    beforeLock = [] {};
    run({u"SAVEAS", path("backup.krt"), u"Yes"});
    EXPECT_FALSE(beforeLock) << "SAVEAS must lock the file, too";
}

TEST_F(Editor, layoutCommandSelectsLayouts)
{
    const auto selected = [](ZqText name) {
        const ZqDbDatabase* const drawing = zqdbHostApplicationServices()->workingDatabase();
        return zqdbOpen<ZqDbLayout>(zqdbOpen<ZqDbDictionary>(drawing->layoutDictionary)->at(name))->tabSelected;
    };
    const ZqString first = zqdbHostApplicationServices()->layoutManager()->activeLayoutName();
    run({u"LAYOUT", u"Sheet 1;Model"});
    EXPECT_EQ(zqdbHostApplicationServices()->layoutManager()->activeLayoutName(), u"Sheet 1");
    EXPECT_TRUE(selected(u"Model") && selected(u"Sheet 1"));
    run({u"LAYOUT", u"Model"});
    EXPECT_FALSE(selected(u"Sheet 1"));
    run({u"LAYOUT", u"Sheet 1;Attic"});
    EXPECT_EQ(zqdbHostApplicationServices()->layoutManager()->activeLayoutName(), u"Model");
    EXPECT_TRUE(printed.ends_with("No such layout: Attic. There are Model, Sheet 1\n")) << printed;

    writeFile(folder / "plan.krt", R"(<drawing version="1"><layout name="Roof "/><layout name="Attic"/></drawing>)");
    run({u"OPEN", path("plan.krt"), u"LAYOUT", u"Roof ; Attic "});
    EXPECT_EQ(zqdbHostApplicationServices()->layoutManager()->activeLayoutName(), u"Roof ");
    EXPECT_TRUE(selected(u"Attic")) << printed;
}

TEST_F(Editor, plottingDoesNotChangeTheDrawing)
{
    const ZqDbDatabase* const drawing = zqdbHostApplicationServices()->workingDatabase();
    for (const ZqText name : {u"Model", u"Sheet 1"}) {
        const std::string file = folder / "plot.pdf";
        std::filesystem::remove(file);
        run({u"LAYOUT", name, u"PLOT", QVXCore::toUtf16(file)});
        EXPECT_NEAR(pageSizes(file).at(0).first, 210, 0.01) << printed;
        const auto layout = zqdbOpen<ZqDbLayout>(zqdbOpen<ZqDbDictionary>(drawing->layoutDictionary)->at(name));
        EXPECT_EQ(layout->paperWidth, 0);
        EXPECT_EQ(layout->canonicalMediaName, u"");
    }
}

TEST_F(Editor, functionsOfModulesAreFoundByName)
{
    auto& linker = *zqrxCast<ZqRxDynamicLinker>(zqrxSysRegistry()->at(u"DynamicLinker"));
    EXPECT_FALSE(zqrxLoadModule(u"libnosuchmodule.so", true, true));
    EXPECT_TRUE(printed.starts_with("Module not loaded: ")) << printed;
    EXPECT_FALSE(zqrxLoadModule(u"libqvxcore.so", false, true)); // a library, but no module

    ASSERT_TRUE(zqrxLoadModule(u"libzqhosttest.so", true, true)) << printed;
    EXPECT_TRUE(zqrxAppIsLoaded(u"/elsewhere/libzqhosttest.so"));
    const auto function = reinterpret_cast<int (*)()>(linker.symbol(u"TestService", u"functionOfTheTestModule"));
    ASSERT_TRUE(function);
    EXPECT_EQ(function(), 42);
    EXPECT_EQ(linker.symbol(u"TestService", u"noSuchFunction"), nullptr);
    // A registered function takes precedence over one that the library exports.
    zqrxRegisterFunction(u"TestService", u"functionOfTheTestModule", &linker);
    EXPECT_EQ(linker.symbol(u"TestService", u"functionOfTheTestModule"), &linker);
}

TEST_F(Editor, hostEndsSafelyWhenADrawingContainsEntitiesOfAModule)
{
    ASSERT_TRUE(zqrxLoadModule(u"libzqhosttest.so", true, true)) << printed;
    run({u"PLACE"});
    EXPECT_FALSE(documents.currentDocument()->database()->fitsIntoFile());
    host::end();
    EXPECT_TRUE(printed.ends_with("Bye\n")) << printed;
}

TEST_F(Editor, messagesAreLoadedByNumber)
{
    const ZqModule texts = zqLoadResourceLibrary(u"ZqPlotTexts");
    EXPECT_EQ(zqFormat(zqLoadString(texts, 4151), u"7"), u"Drawing7.krt");
    EXPECT_EQ(zqFormat(zqLoadString(texts, 4003), u" <50%s.dsd>"), u"Publish list <50%s.dsd>: ");
    EXPECT_EQ(zqLoadString(texts, 1), u"");
    EXPECT_EQ(zqLoadString(zqGetResourceHandle(), 4151), u"");
    documents.pushModuleResources(texts);
    EXPECT_EQ(zqGetResourceHandle(), texts);
    documents.popResources();
    EXPECT_EQ(zqGetResourceHandle(), zqedGetBrixResourceInstance());
}

TEST_F(Editor, dialogsAreShownByTheModuleThatRegistersThem)
{
    ZqApHostDialog dialog(u"libnosuchmodule.so", u"Options");
    ZqApHostDialogParams params;
    EXPECT_EQ(dialog.showDialog(&params), zqFailed);
    EXPECT_TRUE(host::commands().failed); // stops a script, which would continue without an answer
    zqapRegisterDialog(u"Options", [](ZqApHostDialogParams* params) {
        params->returnCode = 1;
        return zqOk;
    });
    EXPECT_EQ(dialog.showDialog(&params), zqOk);
    EXPECT_EQ(params.returnCode, 1);

    // Loading the test module for its dialog "Own" does not replace a dialog that is already registered.
    zqapRegisterDialog(u"Existing", [](ZqApHostDialogParams*) { return zqNotApplicable; });
    EXPECT_EQ(ZqApHostDialog(u"libzqhosttest.so", u"Own").showDialog(&params), zqOk);
    EXPECT_EQ(ZqApHostDialog(u"libzqhosttest.so", u"Existing").showDialog(&params), zqNotApplicable);

    KqHostTaskDialog task;
    EXPECT_FALSE(task.loadFromFile(u"Export.NoSuchThing"));
    ASSERT_TRUE(task.loadFromFile(u"Export.SelectWindowSuccessful"));
    answer({u"e", u"", u"y", u"n"});
    EXPECT_EQ(task.showDialog(), 1002); // "Export"
    EXPECT_EQ(task.showDialog(), 1001); // "Preview", the default
    EXPECT_EQ(zqMessageBox(u"Replace it?", u"Publish", 0x34), 6);
    EXPECT_EQ(zqMessageBox(u"Replace it?", u"Publish", 0x34), 7);
    // Without an answer, a message box returns "No", and a dialog "Cancel".
    EXPECT_EQ(zqMessageBox(u"Replace it?", u"Publish", 0x34), 7);
    EXPECT_EQ(task.showDialog(), 2);
    EXPECT_EQ(zqMessageBox(u"Done", u"Publish", 0x10), 1); // not a question
}

TEST_F(Editor, entitiesArePickedByTheirHandles)
{
    writeFile(folder / "garden.krt", R"(<drawing version="1"><layout name="Model">
        <circle handle="7" at="0 0" radius="1"/></layout></drawing>)");
    writeFile(folder / "house.krt", R"(<drawing version="1"><block name="Garden" path="garden.krt"/>
        <block name="Wing"><attdef handle="c" tag="NO" at="0 0" height="1">0</attdef>
          <insert handle="b" block="Garden" at="0 0"/></block>
        <layout name="Model"><line handle="7" from="0 0" to="1 0"/><insert handle="a" block="Wing" at="0 0"/></layout>
        <layout name="Sheet"><line handle="8" from="0 0" to="1 0"/></layout></drawing>)");
    documents.appContextOpenDocument(path("house.krt"));
    const struct {
        ZqText typed, picked; // `picked` is null if the answer is rejected
    } cases[] = {
        {u"7  a/b/7 a 7", u"7 A-B-7 A "},
        {u"A/B", u"A-B "},
        {u"", u""},
        {u"8", {}}, // on a sheet
        {u"b", {}}, // in a block
        {u"7/a", {}},
        {u"a/7", {}},
        {u"a/c", {}}, // an attribute definition; only attributes of block references are visible
        {u"x 7", {}},
    };
    for (const auto& [typed, expected] : cases) {
        printed.clear();
        answer({typed});
        ZqArray<ZqPicked> picked;
        const bool isRejected = expected.data() == nullptr;
        EXPECT_EQ(zqedGetNested(u"Entities: ", picked), isRejected ? zqCancel : expected.empty() ? zqNone : zqNormal);
        ZqString description;
        for (const auto& [id, path] : picked) {
            for (const ZqDbObjectId reference : path)
                description += reference.handle() + u'-';
            description += id.handle() + u' ';
        }
        EXPECT_EQ(description, expected);
        EXPECT_EQ(printed.find("No such object") != printed.npos, isRejected) << printed;
        host::terminal().typed.clear();
    }
    ZqArray<ZqPicked> picked;
    answer({u"?"});
    EXPECT_EQ(zqedGetNested(u"Entities: ", picked), zqCancel);
    EXPECT_NE(printed.find("7  Line on 0\nA  BlockReference on 0\nA/B  BlockReference on 0\nA/B/7  "), printed.npos)
        << printed;
}

TEST_F(Editor, filesAreOpenedWithTheDefaultProgram)
{
    const std::string opener = folder / "xdg-open", name = "a model; $(touch odd) '.qvx", search = getenv("PATH");
    writeFile(folder / name, "");
    writeFile(opener,
        "#!/bin/sh\nprintf %s \"$1\" > \"$0.argument\"\nsh -c 'kill -PIPE $$'\necho $? > \"$0.pipe\"\n"
        "exit $(cat \"$0.status\")\n");
    const auto before = std::signal(SIGPIPE, SIG_IGN); // as the host does
    std::filesystem::permissions(opener, std::filesystem::perms::owner_all);
    setenv("PATH", (folder.path().string() + ":" + search).c_str(), 1);
    for (const auto& [exitStatus, result] : {std::pair("0", 33), {"2", 2}, {"3", 31}, {"4", 5}}) {
        writeFile(opener + ".status", exitStatus);
        EXPECT_EQ(zqShellOpen(path(name)), result);
        EXPECT_EQ(readFile(opener + ".argument"), folder / name);
    }
    std::signal(SIGPIPE, before);
    EXPECT_EQ(readFile(opener + ".pipe"), "141\n"); // programs get the default signal handling back
    EXPECT_EQ(zqShellOpen(path("gone.qvx")), 2);
    EXPECT_EQ(zqShellOpen(path("gone/a.qvx")), 3);
    setenv("PATH", folder.path().parent_path().c_str(), 1);
    EXPECT_EQ(zqShellOpen(path(name)), 31);
    setenv("PATH", search.c_str(), 1);
}
