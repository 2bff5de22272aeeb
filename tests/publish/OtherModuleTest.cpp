#include "HostFixture.h"
#include "export3d/SeenModel.h"

#include <sstream>

// Loads two libraries as the host does for users: the publishing module, and a module of another developer that uses
// it.
class OtherModule : public HostFixture {
protected:
    OtherModule()
    {
        EXPECT_TRUE(zqrxLoadModule(u"libzqpublish.so", true, true)) << printed;
        EXPECT_TRUE(zqrxLoadModule(u"libzqpublishtest.so", true, true)) << printed;
        writeFile(folder / "house.krt", R"(<drawing version="1">
            <pagesetup name="Sheet" config="PostScript.kpc" media="A5"/>
            <layout name="Ground" tab="1" config="PostScript.kpc" media="A4"/>
            <layout name="Upper" tab="2" config="PostScript.kpc" media="A4"/>
        </drawing>)");
    }

    // Publishes both sheets, and returns what the other module prints about the job.
    std::string messagesOfJob(const std::string& target)
    {
        std::string list = "[Target]\nprojectPath=.\npromptForQvxName=no\n" + target + "\n[Tags]\nreviewed=yes\n";
        for (const std::string layout : {"Ground", "Upper"})
            list += "[QVX6Sheet" + layout + "]\nkrtName=house.krt\nlayout=" + layout + "\ntitle=" + layout + '\n';
        writeFile(folder / "house.dsd", list);
        return messagesOf({u"PUBLISHLIST", path("house.dsd")});
    }

    std::string messagesOf(std::initializer_list<ZqText> command)
    {
        printed.clear();
        run(command);
        std::istringstream all(printed);
        std::string messages;
        for (std::string line; std::getline(all, line);)
            if (line.starts_with("> ")) messages += line.substr(2) + '\n';
        return messages;
    }
};

TEST_F(OtherModule, isNotifiedOfJobsAndCanAddMetadata)
{
    EXPECT_EQ(messagesOfJob("sheetType=6\ndestinationName=./house.pdf\nincludeSheetInfo=yes"),
        "begins, reviewed yes\n"
        "sheet Ground of house.krt\n"
        "sheet Upper of house.krt\n"
        "wants contents\n"
        "gathers house.pdf\n"
        "moves house.pdf\n"
        "is about to end: house.pdf Follower Contents\n"
        "ends\n"
        "result: published\n")
        << printed;
    EXPECT_EQ(messagesOfJob("sheetType=5"),
        "begins, reviewed yes\n"
        "sheet Ground of house.krt\n"
        "sheet Upper of house.krt\n"
        "ends\n"
        "is about to end: \n"
        "result: published\n")
        << printed;
    EXPECT_EQ(messagesOfJob("sheetType=2"),
        "begins, reviewed yes\n"
        "is about to end: \n"
        "result: published\n")
        << printed;
    std::filesystem::remove(folder / "house.krt");
    EXPECT_EQ(messagesOfJob("sheetType=5"),
        "begins, reviewed yes\n"
        "fails\n"
        "is about to end: \n"
        "result: nothing\n")
        << printed;
}

TEST_F(OtherModule, canPublishAndShowDialogs)
{
    const ZqText options = u"Software\\zqhost\\Profiles\\Standard\\Dialogs\\ZqPublishDlg";
    zqRegWrite(ZqCurrentUser, options, u"Location", path(""));
    zqDocManagerPtr()->appContextOpenDocument(path("house.krt"));
    const std::string found = "finds Ground, Sheet: The sheet is ready to be published\n"
                              "KRT To PDF.kpc makes Ground.pdf\n";
    const std::string job = "begins, reviewed yes\n"
                            "sheet Ground of house.krt\n"
                            "ends\n"
                            "is about to end: house.pdf\n";
    const std::string jobOfOthers = "goes to the background\n"
                                    "begins, reviewed yes\n"
                                    "sheet Ground\n"
                                    "gathers \n"
                                    "moves \n"
                                    "is about to end: \n"
                                    "ends\n"
                                    "fails\n"
                                    "wants contents\n";
    EXPECT_EQ(messagesOf({u"PUBLISHSHEET"}), found + jobOfOthers + job + "result: published\n" + job + job) << printed;
    EXPECT_TRUE(std::filesystem::exists(folder / "Ground.pdf"));

    const std::string dialogs = "loads ZqPublishDlg\n"
                                "shows publishing\n"
                                "loads ZqAutoPublishOpts\n"
                                "shows auto-publish\n"
                                "loads ZqQuickPublishOpts\n"
                                "shows exports\n";
    EXPECT_EQ(messagesOf({u"SHOWDIALOGS"}), found + dialogs) << printed;
}

TEST_F(OtherModule, canExportSelectedEntitiesAsAModel)
{
    writeFile(folder / "post.krt", R"(<drawing version="1"><layout name="Model">
        <circle handle="1" at="0 0" radius="1"/><line from="0 0" to="1 0"/></layout></drawing>)");
    zqDocManagerPtr()->appContextOpenDocument(path("post.krt"));
    EXPECT_EQ(messagesOf({u"EXPORTMODEL", u"No"}), "sheet post.krt\nends\n") << printed;
    EXPECT_EQ(SeenModel(folder / "post.krt.qvx").shapes.back().path, "0 (1)/Circle [1]"); // without the line
}
