#include "publish/commands/Inputs.h"
#include "PublishFixture.h"
#include "host/AtTerminal.h"
#include "publish/job/Collation.h"
#include "publish/list/FolioNames.h"
#include "publish/list/KrtInfo.h"
#include "publish/options/QvxFormat.h"
#include "publish/services/Dialogs.h"
#include "qvxcore/Utf.h"

#include <functional>

class Inputs : public PublishFixture {
protected:
    // What the user answers in the simulated dialogs, and how many dialogs were shown.
    static inline ZqString password;
    static inline bool isPasswordConfirmed;
    static inline int dialogsShown;
    static inline ZqString file; // chosen in each file dialog; empty: the user cancels

    Inputs()
    {
        dialogsShown = 0;
        for (const ZqText dialog : {publish::outputFileDialog, publish::pickListDialog})
            zqapRegisterDialog(dialog, [](ZqApHostDialogParams* params) {
                zqrxCast<ZqApHostDialogNavFileParams>(params)->fileName = file;
                params->returnCode = !file.empty();
                ++dialogsShown;
                return zqOk;
            });
        zqapRegisterDialog(publish::passwordDialog, [](ZqApHostDialogParams* params) {
            zqrxCast<ZqApHostDialogQVXPasswordParams>(params)->qvxPwd = password;
            params->returnCode = 1;
            ++dialogsShown;
            return zqOk;
        });
        zqapRegisterDialog(publish::confirmPasswordDialog, [](ZqApHostDialogParams* params) {
            params->returnCode = isPasswordConfirmed;
            return zqOk;
        });
    }

    // Calls the function from a command. In tests, all commands run as a script.
    void runInScript(const std::function<void()>& function)
    {
        static const std::function<void()>* called;
        called = &function;
        host::commands().addCommand(u"TEST", u"CALL", u"CALL", 0, [] { (*called)(); });
        run({u"CALL"});
    }
};

TEST_F(Inputs, protectedPackagesNeedAPassword)
{
    using enum ZqPlDSDData::SheetType;
    const struct {
        int sheetType;
        bool isProtected;
        ZqText known, typed;
        bool isTypedAgain;
        ZqString used;
        bool succeeds;
        int dialogsShown;
    } cases[] = {
        {oneQvx, true, u"", u"new", true, u"new", true, 1},
        {qvxxFiles, true, u"", u"new", false, u"", false, 1},
        {oneQvxx, true, u"", u"", true, u"", false, 1},
        {qvxFiles, true, u"known", u"new", true, u"known", true, 0},
        {qvxFiles, false, u"", u"new", true, u"", true, 0},
        {devices, true, u"", u"new", true, u"", true, 0},
        {onePdf, true, u"", u"new", true, u"", true, 0},
    };
    for (const auto& expected : cases) {
        ZqPlDSDData list;
        list.sheetType = expected.sheetType;
        list.pwdProtectPublishedQVX = expected.isProtected;
        list.password = expected.known;
        password = expected.typed;
        isPasswordConfirmed = expected.isTypedAgain;
        dialogsShown = 0;
        host::commands().failed = false;
        SCOPED_TRACE(testing::Message() << "sheet type " << expected.sheetType << ", typed password \""
                                        << QVXCore::toUtf8(expected.typed) << '"');
        EXPECT_EQ(publish::promptForPassword(list), expected.succeeds);
        EXPECT_EQ(host::commands().failed, !expected.succeeds);
        EXPECT_EQ(list.password, expected.used);
        EXPECT_EQ(dialogsShown, expected.dialogsShown);
        EXPECT_EQ(printed.find("Anybody can open") != printed.npos, expected.sheetType == onePdf);
    }
    EXPECT_EQ(printed.find("new"), printed.npos) << "The password must not be shown\n" << printed;
    EXPECT_NE(readFile(folder / "home/plot.log").find("none was given"), std::string::npos);
}

TEST_F(Inputs, sheetsThatShareAPageSetupBecomeOneDocument)
{
    using enum ZqPlDSDData::SheetType;
    writeFile(folder / "plan.krt", R"(<drawing version="1">
        <pagesetup name="Paper" config="PostScript.kpc" media="A3"/>
        <pagesetup name="File" config="KRT To PDF.kpc" media="A3"/>
        <pagesetup name="Own" config="Own.kpc" media="A3"/>
    </drawing>)");
    create_directory(folder.path() / "home");
    writeFile(folder / "home/Own.kpc", "base=KRT To PDF.kpc\nlineMerge=yes\n");
    const ZqString plan = path("plan.krt");
    const auto sheet = [](ZqText drawing, ZqText pageSetup, ZqText setupDrawing = {}) {
        ZqPlDSDEntry entry;
        entry.krtName = drawing;
        entry.NPS = pageSetup;
        entry.NPSSourceKRT = setupDrawing;
        entry.setupType = setupDrawing.empty() ? entry.ofDrawing : entry.ofOtherDrawing;
        return entry;
    };
    const ZqPlDSDEntry paper = sheet(plan, u"Paper"), file = sheet(plan, u"File"), plain = sheet(plan, u"");
    const ZqPlDSDEntry own = sheet(plan, u"Own");
    const ZqPlDSDEntry fromPlan = sheet(u"/other.krt", u"paper", plan), other = sheet(u"/other.krt", u"Paper");

    const struct {
        const char* what;
        ZqArray<ZqPlDSDEntry> entries;
        int collate;
        int sheetType;
        bool isHomogeneous;
        int becomes;
        bool hasOtherDevice = false;
    } cases[] = {
        {"the page setup is for a plotter", {paper, paper, fromPlan}, 1, devices, true, devices},
        {"the page setup is for PDF files", {file, file}, 1, devices, true, onePdf},
        {"the job replaces the device of the page setup", {file, file}, 1, devices, true, devices, true},
        {"the page setup has a PDF configuration of the user's own", {own, own}, 1, devices, true, devices},
        {"PUBLISHCOLLATE is off", {file, file}, 0, devices, false, devices},
        {"the list already asks for files", {file, file}, 1, pdfFiles, false, pdfFiles},
        {"there is only one sheet", {file}, 1, devices, false, devices},
        {"the page setups differ", {paper, file}, 1, devices, false, devices},
        {"the page setups have the same name, but belong to different drawings", {paper, other}, 1, devices, false,
            devices},
        {"the sheets have no page setup", {plain, plain}, 1, devices, false, devices},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.what);
        zqedSetVar(u"PUBLISHCOLLATE", expected.collate);
        ZqPlDSDData list;
        list.sheetType = expected.sheetType;
        list.entries = expected.entries;
        publish::applyPublishCollate(list, expected.hasOtherDevice);
        EXPECT_EQ(list.isHomogeneous, expected.isHomogeneous);
        EXPECT_EQ(list.sheetType, expected.becomes);
    }
}

TEST_F(Inputs, determineTheOutputFile)
{
    using enum ZqPlDSDData::SheetType;
    const ZqString old = path("old.pdf"), other = path("other.pdf"), plan = path("plan.pdf");
    const ZqString newPackage = path("new.qvx"), newFile = path("new.pdf");
    for (const char* const name : {"old.pdf", "new-3.pdf"})
        writeFile(folder / name, "");
    const struct {
        const char* what;
        int sheetType;
        bool asksForFile;
        ZqText destination, chosen;
        std::initializer_list<ZqText> answers;
        bool succeeds;
        ZqString becomes;
    } cases[] = {
        {"the user chooses a file in the dialog", onePdf, true, u"", old, {}, true, old},
        {"the user cancels the dialog", onePdf, true, u"", u"", {}, false, plan},
        {"without a name, the file is named after the first drawing", onePdf, false, u"", u"", {}, true, plan},
        {"a wrong extension is replaced", onePdf, false, newPackage, u"", {}, true, newFile},
        {"the user agrees to replace an existing file", onePdf, false, old, u"", {u"Yes"}, true, old},
        {"the user keeps an existing file, and chooses another", onePdf, false, old, other, {u"No"}, true, other},
        {"Enter keeps an existing file, and then the user cancels", onePdf, false, old, u"", {u""}, false, old},
        {"the path of a system device gets no extension", onePdf, false, u"/dev/null", u"", {}, true, u"/dev/null"},
        {"a file for each sheet: the user agrees to replace one", pdfFiles, true, u"", u"", {u"Yes"}, true, plan},
        {"a file for each sheet: the user keeps an existing one", pdfFiles, true, u"", u"", {u"No"}, false, plan},
        {"plots on devices need no file", devices, true, u"", u"", {}, true, u""},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.what);
        ZqPlDSDData list;
        list.sheetType = expected.sheetType;
        list.promptForQvxName = expected.asksForFile;
        list.destinationName = expected.destination;
        list.projectPath = path("");
        list.entries.resize(3);
        for (ZqPlDSDEntry& sheet : list.entries) {
            sheet.orgSheetPath = u"/drawings/plan.krt";
            // The second sheet becomes new-3.pdf, because the third one is called new-2.
            sheet.title = &sheet == &list.entries.back() ? u"new-2" : u"new";
        }
        file = expected.chosen;
        answer(expected.answers);
        EXPECT_EQ(publish::promptForInputs(list), expected.succeeds);
        EXPECT_EQ(list.destinationName, expected.becomes);
        EXPECT_TRUE(host::terminal().typed.empty()) << "The user was not asked whether to replace the file";
    }

    // A script replaces existing files without a question. During a background plot, nothing can be published.
    ZqPlDSDData list;
    list.sheetType = list.onePdf;
    list.promptForQvxName = false;
    list.destinationName = old;
    list.entries.emplace_back();
    bool replaces = false;
    runInScript([&] { replaces = publish::promptForInputs(list); });
    EXPECT_TRUE(replaces);
    background().state = 2;
    EXPECT_FALSE(publish::promptForInputs(list));
}

TEST_F(Inputs, askForThePublishList)
{
    const ZqString plain = path("house.dsd"), upperCase = path("LOUD.DSD");
    const ZqString name = path("house"), missing = path("missing"), plan = path("house.pdf");
    writeFile(folder / "house.dsd", "");
    writeFile(folder / "LOUD.DSD", "");
    const struct {
        std::initializer_list<ZqText> answers;
        ZqString found; // empty: the command fails
        const char* message;
    } cases[] = {
        {{name}, plain, ""},
        {{u""}, plain, ""}, // Enter chooses the previous list
        {{missing, upperCase}, upperCase, "Not found"},
        {{plan}, u"", "Not a publish list"},
        {{u"~"}, u"/picked.dsd", ""},
        {{}, u"", ""},
    };
    file = u"/picked.dsd";
    const AtTerminal person;
    ZqString previousList;
    for (const auto& [answers, found, message] : cases) {
        printed.clear();
        answer(answers);
        ZqString list = previousList;
        EXPECT_EQ(publish::promptForListFile(list) ? list : u"", found) << printed;
        EXPECT_NE(printed.find(message), printed.npos) << printed;
        previousList = plain;
    }

    zqedSetVar(u"FILEDIA", 1);
    ZqString list;
    EXPECT_TRUE(publish::promptForListFile(list));
    EXPECT_EQ(list, file);
    answer({u"~"});
    runInScript([&] { EXPECT_FALSE(publish::promptForListFile(list)); }); // in a script, "~" is just a file name
}

TEST_F(Inputs, buildTheExportListFromTheDrawing)
{
    writeFile(folder / "house.krt", R"(<drawing version="1">
        <layout name="Model" model="yes" media="A4"/>
        <layout name="Ground" tab="1" media="A3" current="yes"/>
        <layout name="Upper" tab="2" media="A3"/>
    </drawing>)");
    run({u"OPEN", path("house.krt")});
    ZqDbDatabase& drawing = *zqdbHostApplicationServices()->workingDatabase();

    // Returns the sheet type of the list, followed by its layouts.
    const auto sheets = [&](ZqPlDSDData::FolioFormat format) {
        ZqPlDSDData list;
        list.promptForQvxName = false;
        EXPECT_TRUE(publish::buildExportList(list, drawing, format, false));
        EXPECT_FALSE(list.promptForQvxName);
        ZqString all = QVXCore::toUtf16(std::to_string(list.sheetType));
        for (const ZqPlDSDEntry& entry : list.entries)
            all += u' ' + entry.layout;
        return all;
    };
    EXPECT_EQ(sheets(ZqPlDSDData::PDF), u"6 Ground");
    zqedSetVar(u"EXPORTPAPERSPACE", 1); // all layouts
    EXPECT_EQ(sheets(ZqPlDSDData::QVXx), u"4 Ground Upper");
    run({u"LAYOUT", u"Model"});
    EXPECT_EQ(sheets(ZqPlDSDData::QVX6), u"1 Model");
}

TEST_F(Inputs, askForTheWindowToExport)
{
    writeFile(folder / "house.krt", R"(<drawing version="1"><layout name="Model" media="A4"/></drawing>)");
    run({u"OPEN", path("house.krt")});
    ZqDbPlotSettings settings(true);
    answer({u"10,20", u"0,5"});
    EXPECT_TRUE(publish::setExportPlotArea(settings, settings.windowArea));
    EXPECT_EQ(settings.plotType, settings.windowArea);
    EXPECT_EQ(settings.window[2], 10);
    EXPECT_FALSE(publish::setExportPlotArea(settings, settings.windowArea))
        << "Without an answer, it must be cancelled";
    EXPECT_TRUE(publish::setExportPlotArea(settings, settings.extentsArea));
    ZqDbPlotSettings sheet(false);
    EXPECT_FALSE(publish::pickExportWindow(sheet));
}

TEST_F(Inputs, nameStandardScales)
{
    EXPECT_EQ(publish::standardScaleName(18), u"1:5000");
    EXPECT_EQ(publish::standardScaleName(19), u"Custom");
    EXPECT_EQ(publish::standardScaleName(20), u"2:1");
}
