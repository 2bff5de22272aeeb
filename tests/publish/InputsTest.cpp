#include "publish/Inputs.h"
#include "PublishFixture.h"
#include "publish/Dialogs.h"

class Inputs : public PublishFixture {
protected:
    // What the user does with the dialogs that ask for a password.
    static inline ZqString password;
    static inline bool confirms;
    static inline int asked;

    Inputs()
    {
        asked = 0;
        zqapOfferDialog(publish::passwordDialog, [](ZqApHostDialogParams* params) {
            zqrxCast<ZqApHostDialogQVXPasswordParams>(params)->qvxPwd = password;
            params->returnCode = 1;
            ++asked;
            return zqOk;
        });
        zqapOfferDialog(publish::confirmPasswordDialog, [](ZqApHostDialogParams* params) {
            params->returnCode = confirms;
            return zqOk;
        });
    }
};

TEST_F(Inputs, noProtectedPackageGoesWithoutAPassword)
{
    const struct {
        int sheetType;
        bool isProtected;
        ZqText known, typed;
        bool confirmed;
        ZqText used;
        bool goesOn;
        int asked;
    } cases[] = {
        {1, true, u"", u"new", true, u"new", true, 1},
        {3, true, u"", u"new", false, u"", false, 1},
        {4, true, u"", u"", true, u"", false, 1},
        {0, true, u"known", u"new", true, u"known", true, 0},
        {0, false, u"", u"new", true, u"", true, 0},
        {2, true, u"", u"new", true, u"", true, 0},
        {6, true, u"", u"new", true, u"", true, 0},
    };
    for (const auto& expected : cases) {
        ZqPlDSDData list;
        list.sheetType = expected.sheetType;
        list.pwdProtectPublishedQVX = expected.isProtected;
        list.password = expected.known;
        password = expected.typed;
        confirms = expected.confirmed;
        asked = 0;
        host::commands().failed = false;
        EXPECT_EQ(publish::promptForPassword(list), expected.goesOn) << expected.sheetType;
        EXPECT_EQ(host::commands().failed, !expected.goesOn);
        EXPECT_EQ(list.password, expected.used);
        EXPECT_EQ(asked, expected.asked);
    }
    EXPECT_EQ(printed.find("new"), printed.npos);
}

TEST_F(Inputs, sheetsThatShareAPageSetupBecomeOneDocument)
{
    writeFile(folder / "plan.krt", R"(<drawing version="1">
        <pagesetup name="Paper" config="PostScript.kpc" media="A3"/>
        <pagesetup name="File" config="KRT To PDF.kpc" media="A3"/>
    </drawing>)");
    const ZqString plan = folder.path().u16string() + u"/plan.krt";
    const auto sheet = [](ZqText drawing, ZqText pageSetup, ZqText from = {}) {
        ZqPlDSDEntry entry;
        entry.krtName = drawing;
        entry.NPS = pageSetup;
        entry.NPSSourceKRT = from;
        entry.setupType = from.empty() ? 1 : 2;
        return entry;
    };
    const ZqPlDSDEntry paper = sheet(plan, u"Paper"), file = sheet(plan, u"File"), plain = sheet(plan, u"");
    const ZqPlDSDEntry fromPlan = sheet(u"/other.krt", u"paper", plan), other = sheet(u"/other.krt", u"Paper");

    const struct {
        ZqArray<ZqPlDSDEntry> entries;
        int collate;
        int sheetType;
        bool isHomogeneous;
        int becomes;
    } cases[] = {
        {{paper, paper, fromPlan}, 1, 2, true, 2},
        {{file, file}, 1, 2, true, 6},
        {{file, file}, 0, 2, false, 2},
        {{file, file}, 1, 5, false, 5},
        {{file}, 1, 2, false, 2},
        {{paper, file}, 1, 2, false, 2},
        {{paper, other}, 1, 2, false, 2},
        {{plain, plain}, 1, 2, false, 2},
    };
    for (const auto& expected : cases) {
        zqedSetVar(u"PUBLISHCOLLATE", expected.collate);
        ZqPlDSDData list;
        list.sheetType = expected.sheetType;
        list.entries = expected.entries;
        publish::applyPublishCollate(list);
        EXPECT_EQ(list.isHomogeneous, expected.isHomogeneous) << &expected - cases;
        EXPECT_EQ(list.sheetType, expected.becomes) << &expected - cases;
    }
}
