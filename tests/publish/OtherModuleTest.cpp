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
        "job begins, with tag reviewed=yes\n"
        "sheet begins: Ground of house.krt\n"
        "sheet begins: Upper of house.krt\n"
        "bookmarks are collected\n"
        "aggregation begins: house.pdf\n"
        "file will be moved: house.pdf\n"
        "job is about to end: house.pdf Follower Contents\n"
        "job ended\n"
        "result: published\n")
        << printed;
    EXPECT_EQ(messagesOfJob("sheetType=5"),
        "job begins, with tag reviewed=yes\n"
        "sheet begins: Ground of house.krt\n"
        "sheet begins: Upper of house.krt\n"
        "job ended\n"
        "job is about to end: \n"
        "result: published\n")
        << printed;
    EXPECT_EQ(messagesOfJob("sheetType=2"),
        "job begins, with tag reviewed=yes\n"
        "job is about to end: \n"
        "result: published\n")
        << printed;
    std::filesystem::remove(folder / "house.krt");
    EXPECT_EQ(messagesOfJob("sheetType=5"),
        "job begins, with tag reviewed=yes\n"
        "job failed or was cancelled\n"
        "job is about to end: \n"
        "result: nothing published\n")
        << printed;
}

TEST_F(OtherModule, canPublishAndShowDialogs)
{
    const ZqText options = u"Software\\zqhost\\Profiles\\Standard\\Dialogs\\ZqPublishDlg";
    zqRegWrite(ZqCurrentUser, options, u"Location", path(""));
    zqDocManagerPtr()->appContextOpenDocument(path("house.krt"));
    const std::string sheet = "layout is up to date: Ground, page setup Sheet: The sheet is ready to be published\n"
                              "KRT To PDF.kpc writes Ground.pdf\n";
    const std::string job = "job begins, with tag reviewed=yes\n"
                            "sheet begins: Ground of house.krt\n"
                            "job ended\n"
                            "job is about to end: house.pdf\n";
    const std::string ownNotifications = "background job begins\n"
                                         "job begins, with tag reviewed=yes\n"
                                         "sheet begins: Ground\n"
                                         "aggregation begins: \n"
                                         "file will be moved: \n"
                                         "job is about to end: \n"
                                         "job ended\n"
                                         "job failed or was cancelled\n"
                                         "bookmarks are collected\n";
    EXPECT_EQ(messagesOf({u"PUBLISHSHEET"}), sheet + ownNotifications + job + "result: published\n" + job + job)
        << printed;
    EXPECT_TRUE(std::filesystem::exists(folder / "Ground.pdf"));

    const std::string dialogs = "settings are loaded: ZqPublishDlg\n"
                                "publish options are shown\n"
                                "settings are loaded: ZqAutoPublishOpts\n"
                                "auto-publish options are shown\n"
                                "settings are loaded: ZqQuickPublishOpts\n"
                                "export options are shown\n";
    EXPECT_EQ(messagesOf({u"SHOWDIALOGS"}), sheet + dialogs) << printed;
}

TEST_F(OtherModule, canExportSelectedEntitiesAsAModel)
{
    writeFile(folder / "post.krt", R"(<drawing version="1"><layout name="Model">
        <circle handle="1" at="0 0" radius="1"/><line from="0 0" to="1 0"/></layout></drawing>)");
    zqDocManagerPtr()->appContextOpenDocument(path("post.krt"));
    EXPECT_EQ(messagesOf({u"EXPORTMODEL", u"No"}), "sheet begins: post.krt\njob ended\nmodel exported: post.krt\n")
        << printed;
    EXPECT_EQ(SeenModel(folder / "post.krt.qvx").shapes.back().path, "0 (1)/Circle [1]"); // without the line
}
