#include "publish/commands/Guard.h"
#include "PublishFixture.h"

using publish::PublishGuard;

class Guard : public PublishFixture {
protected:
    static constexpr ZqText names[] = {
        u"XLOADCTL", u"LAYOUTREGENCTL", u"NOMUT", u"PLQUIET", u"SAVETIME", u"PROXYNOTICE"};

    static ZqString font()
    {
        ZqValue value;
        zqedGetVar(u"FONTALT", value);
        return std::get<ZqString>(value);
    }
    static constexpr int publishing = 2; // a value of client()
    static int client() { return ZqPlGetHostAppServices()->internalServices()->currentClient; }
    static ZqArray<int> values()
    {
        ZqArray<int> all;
        for (const ZqText name : names)
            all.push_back(*publish::intVariable(name));
        return all;
    }
};

TEST_F(Guard, changesHostVariablesAndRestoresThem)
{
    const struct {
        const char* what;
        ZqArray<int> before, during, after; // in the order of `names`
        ZqString font;
    } cases[] = {
        {"all variables must be switched, and restored afterwards", {2, 1, 0, 0, 10, 1}, {0, 0, 1, 1, 0, 0},
            {2, 1, 0, 0, 10, 1}, u""},
        {"variables that are already on or off must keep their exact value", {0, 0, 3, 2, 0, 0}, {0, 0, 3, 2, 0, 0},
            {0, 0, 3, 2, 0, 0}, u"mine.ksx"},
        {"PROXYNOTICE must always be restored to 1", {0, 0, 1, 1, 0, 2}, {0, 0, 1, 1, 0, 0}, {0, 0, 1, 1, 0, 1}, u""},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.what);
        for (size_t i = 0; i < std::size(names); ++i)
            zqedSetVar(names[i], expected.before[i]);
        zqedSetVar(u"FONTALT", ZqString(expected.font));
        {
            const PublishGuard command;
            {
                const PublishGuard job; // started from the command's dialog
                EXPECT_EQ(client(), publishing);
            }
            EXPECT_TRUE(command.tookEffect);
            EXPECT_EQ(values(), expected.during);
            EXPECT_EQ(font(), expected.font.empty() ? u"simplex.ksx" : expected.font);
            EXPECT_EQ(client(), publishing);
        }
        EXPECT_EQ(values(), expected.after);
        EXPECT_EQ(font(), expected.font);
        EXPECT_EQ(client(), 0);
    }
}

TEST_F(Guard, restoresTheResourcesOfTheHost)
{
    const ZqModule before = zqGetResourceHandle();
    {
        const publish::ModuleResources resources;
        EXPECT_NE(zqGetResourceHandle(), before);
    }
    EXPECT_EQ(zqGetResourceHandle(), before);
}

TEST_F(Guard, refusesToWorkInSingleDrawingMode)
{
    zqedSetVar(u"SDI", 1);
    const ZqArray<int> before = values();
    EXPECT_FALSE(PublishGuard().tookEffect);
    EXPECT_EQ(values(), before);
    EXPECT_NE(printed.find("SDI"), printed.npos);
    EXPECT_TRUE(PublishGuard(true).tookEffect);

    for (const ZqText command : {u"PUBLISH", u"+PUBLISH"}) {
        host::commands().failed = false;
        run({command});
        EXPECT_TRUE(host::commands().failed);
    }
}
