#include "PublishFixture.h"
#include "publish/publish.h"

namespace {

bool isClassRegistered(ZqText name)
{
    return zqrxCast<ZqRxDictionary>(zqrxSysRegistry()->at(u"ClassDictionary"))->at(name);
}

// Some of the base classes that the module registers.
constexpr ZqText classes[] = {u"ZqApPublishDialogParams", u"ZqGiDrawableTraits3dQvx", u"ZqStreamBrix", u"ZqStreamZqGi"};

constexpr ZqText general = u"Software\\zqhost\\Profiles\\Standard\\General";

}

// Loads the module from its library, as the host does for users.
class ModuleFile : public HostFixture {};

TEST_F(ModuleFile, isLoadedAndUnloadedByTheHost)
{
    ASSERT_TRUE(zqrxLoadModule(u"libzqpublish.so", true, true));
    EXPECT_TRUE(zqrxServiceIsRegistered(u"CvanPublish"));
    for (const ZqText name : classes)
        EXPECT_TRUE(isClassRegistered(name)) << QVXCore::toUtf8(name);
    run({u"_QVXFORMAT", u"Qvx"});
    EXPECT_EQ(zqRegRead(ZqCurrentUser, general, u"QvxxFormat"), ZqRegValue(0u));
    host::end();
    for (const ZqText name : classes)
        EXPECT_FALSE(isClassRegistered(name)) << QVXCore::toUtf8(name);
}

class Module : public PublishFixture {};

TEST_F(Module, loadsOnceAndUnregistersEverything)
{
    ZqPublishReactorManager* const manager = ZqPublishGetReactorMgr();
    ZqPublishReactor reactor;
    ZqGlobAddPublishReactor(&reactor);
    const int reactors = manager->PublishReactorCount();
    for (const int message : {1, 3}) {
        EXPECT_EQ(zqrxEntryPoint(message, nullptr), 0);
        ASSERT_EQ(ZqPublishGetReactorMgr(), manager);
        EXPECT_EQ(manager->PublishReactorCount(), reactors);
    }
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(zqrxEntryPoint(2, nullptr), 0);
    EXPECT_FALSE(zqrxServiceIsRegistered(u"CvanPublish"));
    EXPECT_EQ(ZqPublishGetReactorMgr(), nullptr);
    EXPECT_EQ(zqplSetDSDData(nullptr), nullptr);
    ZqGlobRemovePublishReactor(&reactor);
    run({u"QVXFORMAT"});
    EXPECT_TRUE(host::commands().failed);
}

TEST_F(Module, loadsItsCompanionModulesOnDemand)
{
    const ZqText companion = u"libzqhosttest.so";
    zqRegWrite(ZqCurrentUser, u"Software\\zqhost\\ZQPUBLISHDEMANDLOADINGMODULE", u"test", ZqString(companion));
    for (const int isOn : {0, 1}) {
        zqrxEntryPoint(2, nullptr);
        zqedSetVar(u"DEMANDLOAD", isOn);
        zqrxEntryPoint(1, nullptr);
        EXPECT_EQ(zqrxAppIsLoaded(companion), isOn);
    }
}

TEST_F(Module, savesTheDefaultPackageFormat)
{
    const struct {
        std::initializer_list<ZqText> lines;
        uint32_t format;
    } cases[] = {
        {{u"QVXFORMAT"}, 1}, // without an answer, the default is saved
        {{u"QVXFORMAT", u"odd"}, 1},
        {{u"QVXFORMAT", u"q"}, 0},
        {{u"QVXFORMAT"}, 0},
        {{u"QVXFORMAT", u""}, 1}, // Enter always means QVXx
        {{u"QVXFORMAT", u"Qvx"}, 0},
        {{u"QVXFORMAT", u"X"}, 1},
    };
    for (const auto& [lines, format] : cases) {
        run(lines);
        EXPECT_EQ(zqRegRead(ZqCurrentUser, general, u"QvxxFormat"), ZqRegValue(format));
    }
}
