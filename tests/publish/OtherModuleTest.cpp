#include "host/testing/HostFixture.h"
#include "qvxcore/Utf.h"

#include <sstream>

// Two modules as users have them: the publishing one, and one of somebody else that builds on it.
class OtherModule : public HostFixture {
protected:
    OtherModule()
    {
        EXPECT_TRUE(zqrxLoadModule(u"libzqpublish.so", true, true)) << printed;
        EXPECT_TRUE(zqrxLoadModule(u"libzqpublishtest.so", true, true)) << printed;
        writeFile(folder / "house.krt", R"(<drawing version="1">
            <layout name="Ground" tab="1" config="PostScript.kpc" media="A4"/>
            <layout name="Upper" tab="2" config="PostScript.kpc" media="A4"/>
        </drawing>)");
    }

    // What the other module tells of a job over both sheets.
    std::string follow(const std::string& target)
    {
        std::string list = "[Target]\nprojectPath=.\npromptForQvxName=no\n" + target + "\n[Tags]\nreviewed=yes\n";
        for (const std::string layout : {"Ground", "Upper"})
            list += "[QVX6Sheet" + layout + "]\nkrtName=house.krt\nlayout=" + layout + "\ntitle=" + layout + '\n';
        writeFile(folder / "house.dsd", list);
        printed.clear();
        const ZqString path = QVXCore::toUtf16(folder / "house.dsd");
        run({u"PUBLISHLIST", path});

        std::istringstream all(printed);
        std::string told;
        for (std::string line; std::getline(all, line);)
            if (line.starts_with("> ")) told += line.substr(2) + '\n';
        return told;
    }
};

TEST_F(OtherModule, followsJobsAndAddsToThem)
{
    EXPECT_EQ(follow("sheetType=6\ndestinationName=./house.pdf\nincludeSheetInfo=yes"),
        "begins, reviewed yes\n"
        "sheet Ground\n"
        "sheet Upper\n"
        "wants contents\n"
        "gathers house.pdf\n"
        "moves house.pdf\n"
        "is about to end: house.pdf Follower Contents\n"
        "ends\n"
        "result: published\n")
        << printed;
    EXPECT_EQ(follow("sheetType=5"),
        "begins, reviewed yes\n"
        "sheet Ground\n"
        "sheet Upper\n"
        "ends\n"
        "is about to end: \n"
        "result: published\n")
        << printed;
    EXPECT_EQ(follow("sheetType=2"),
        "begins, reviewed yes\n"
        "is about to end: \n"
        "result: published\n")
        << printed;
    std::filesystem::remove(folder / "house.krt");
    EXPECT_EQ(follow("sheetType=5"),
        "begins, reviewed yes\n"
        "fails\n"
        "is about to end: \n"
        "result: nothing\n")
        << printed;
}
