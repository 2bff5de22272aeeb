#include "publish/commands/AutoPublish.h"
#include "HouseFixture.h"
#include "host/AtTerminal.h"
#include "publish/base/RegistryPaths.h"
#include "publish/job/JobPlotter.h"
#include "publish/options/Options.h"

#include <optional>

class AutoPublish : public HouseFixture {
protected:
    AutoPublish()
    {
        set(u"FolioFormat", ZqPublishOptionsBase::toPDF);
        set(u"IncludeOption", 1); // paper layouts
        zqedSetVar(u"AUTOMATICPUB", 1);
    }

    static void set(ZqText name, uint32_t value) { WriteDlgRegKey(GetZqAutoPublishRegPath(), name, value); }
    static void setLocation(ZqText location)
    {
        WriteZqPublishDlgRegKey(ZqCurrentUser, GetZqAutoPublishRegPath(), u"Location", location);
    }

    // Runs the commands, then returns the words of the published file and deletes it.
    std::string published(std::initializer_list<ZqText> lines, const std::string& file = "house.pdf")
    {
        if (zqDocManagerPtr()->documents.empty()) zqDocManagerPtr()->appContextOpenDocument(path("house.krt"));
        run(lines);
        const std::string found = words(file);
        std::filesystem::remove(folder / file);
        return found;
    }
};

TEST_F(AutoPublish, runsAfterSavingOrClosing)
{
    std::optional<AtTerminal> person(std::in_place);
    const std::string sheets = "Kitchen Bedroom";
    const struct {
        uint32_t publishOn;
        std::string afterSave, atClose;
    } cases[] = {{0, sheets, ""}, {1, "", sheets}, {2, sheets, ""}, {3, "", sheets}}; // 2 and 3 ask first
    for (const auto& [publishOn, afterSave, atClose] : cases) {
        set(u"PublishOn", publishOn);
        const bool asks = publishOn >= 2;
        const ZqText yes = asks ? u"Yes" : u"";
        EXPECT_EQ(published({u"QSAVE", afterSave.empty() ? u"" : yes}), afterSave) << "PublishOn " << publishOn;
        EXPECT_EQ(published({u"CLOSE", atClose.empty() ? u"" : yes}), atClose) << "PublishOn " << publishOn;
        EXPECT_EQ(asks ? published({publishOn == 2 ? u"QSAVE" : u"CLOSE", u"No"}) : "", "")
            << "The user did not want to publish";
    }
    EXPECT_NE(printed.find("as PDF now?"), printed.npos);

    // A script gets no question, so its next line is not taken for the answer.
    person.reset();
    EXPECT_EQ(published({u"QSAVE", u"LAYOUT", u"Upper"}), "");
    EXPECT_FALSE(host::commands().failed) << printed;
    set(u"PublishOn", 0);
    set(u"FolioFormat", ZqPublishOptionsBase::toQVX6);
    set(u"QvxPwdProtected", 1);
    set(u"PromptForPwd", 1);
    printed.clear();
    run({u"QSAVE", u"LAYOUT", u"Upper"});
    EXPECT_NE(printed.find("no terminal is attached"), printed.npos) << printed;
    EXPECT_FALSE(host::commands().failed) << printed;

    set(u"FolioFormat", ZqPublishOptionsBase::toPDF);
    zqedSetVar(u"AUTOMATICPUB", 0);
    EXPECT_EQ(published({u"QSAVE"}), "");
}

TEST_F(AutoPublish, savingSucceedsWhenSheetsHaveNoPaper)
{
    writeFile(folder / "draft.krt",
        R"(<drawing version="1"><layout name="A" tab="1"><text at="9 9">Draft</text></layout></drawing>)");
    zqDocManagerPtr()->appContextOpenDocument(path("draft.krt"));
    run({u"QSAVE"});
    EXPECT_TRUE(printed.ends_with("Left out, because no paper is set: A\n")) << printed;
    EXPECT_FALSE(host::commands().isResultIncomplete);
}

TEST_F(AutoPublish, stopsAScriptWhenItFails)
{
    create_directory(folder.path() / "house.pdf"); // a folder already has the name of the PDF
    run({u"SETVAR", u"ATTMODE", u"1", u"QSAVE", u"LAYOUT", u"Upper"});
    EXPECT_TRUE(printed.ends_with("The script ends at this line: QSAVE\n")) << printed;
}

TEST_F(AutoPublish, publishesTheSavedStateWhenClosing)
{
    const struct {
        uint32_t publishOn;
        ZqText saves; // the answer to the question whether to save the changes
        std::string expected;
    } cases[] = {{1, u"No", "Kitchen Bedroom"}, {0, u"No", ""}, {0, u"Yes", "Workshop Bedroom"},
        {1, u"Yes", "Workshop Bedroom"}};
    for (const auto& [publishOn, saves, expected] : cases) {
        set(u"PublishOn", publishOn);
        if (zqDocManagerPtr()->documents.empty()) zqDocManagerPtr()->appContextOpenDocument(path("house.krt"));
        changeKitchenToWorkshop();
        EXPECT_EQ(published({u"CLOSE", saves}), expected) << "PublishOn " << publishOn << '\n' << printed;
        EXPECT_TRUE(zqDocManagerPtr()->documents.empty());
    }
}

TEST_F(AutoPublish, includesTheLayoutsThatTheOptionsSelect)
{
    set(u"IncludeOption", 0);
    EXPECT_EQ(published({u"QSAVE"}), "Left Right");
    set(u"IncludeOption", 2);
    EXPECT_EQ(published({u"QSAVE"}), "Left Right Kitchen Bedroom");

    writeFile(folder / "plain.krt", R"(<drawing version="1"><layout name="Model">
        <text at="0 0" height="5">Never set up</text></layout></drawing>)");
    EXPECT_EQ(published({u"OPEN", path("plain.krt"), u"QSAVE"}, "plain.pdf"), "Never set up") << printed;
}

TEST_F(AutoPublish, writesToTheFolderInTheOptions)
{
    const ZqString home = path("home");
    const std::string deep = std::string(200, 'a') + '/' + std::string(200, 'b'), inDeep = deep + "/house.pdf";
    create_directories(folder.path() / deep);
    const struct {
        uint32_t publishTo;
        ZqString location;
        std::initializer_list<ZqText> lines;
        const char* file;
    } cases[] = {
        // The folder of the drawing, a folder inside it, and the one in "Location".
        {1, path("out"), {u"QSAVE"}, "house.pdf"},
        {2, path("out"), {u"QSAVE"}, "QVX and PDF/house.pdf"},
        {0, path("out"), {u"QSAVE"}, "out/house.pdf"},
        {0, path(deep), {u"QSAVE"}, inDeep.c_str()},
        {0, u"", {u"QSAVE"}, "house.pdf"}, // without a location, the folder of the drawing
        {0, path("out"), {u"AUTOPUBLISH", u""}, "out/house.pdf"},
        {0, path("out"), {u"AUTOPUBLISH", u"Location", u"/missing", home}, "home/house.pdf"},
    };
    const AtTerminal person;
    for (const auto& expected : cases) {
        set(u"PublishTo", expected.publishTo);
        setLocation(expected.location);
        EXPECT_EQ(published(expected.lines, expected.file), "Kitchen Bedroom") << printed;
    }
}

TEST_F(AutoPublish, alwaysRunsAsACommand)
{
    set(u"PublishOn", 1);
    EXPECT_EQ(published({u"QSAVE"}), "");
    EXPECT_EQ(published({u"AUTOPUBLISH", u""}), "Kitchen Bedroom");
    EXPECT_FALSE(publishOnSave());
    EXPECT_EQ(published({u"AUTOPUBLISH", u"AP"}), "Kitchen Bedroom");
}

TEST_F(AutoPublish, writesAnErrorLogToTheCloudFolder)
{
    writeFile(house, "damaged");
    const ZqString out = path("out");
    run({u"AUTOPUBLISH", u"Cloud", out});
    const size_t error = printed.find("not valid XML");
    EXPECT_NE(error, printed.npos) << printed;
    EXPECT_EQ(error, printed.rfind("not valid XML")) << "Reported twice:\n" << printed;
    EXPECT_NE(readFile(folder / "out/publishLog" + std::to_string(getpid()) + ".xml").find("<LogMessage>"),
        std::string::npos);
    EXPECT_EQ(ZqPublishJobPlotter::msRequiredCloudLogFileName, u"");
}
