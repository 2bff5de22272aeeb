#include "publish/services/PlotStamp.h"
#include "PublishFixture.h"

class PlotStamp : public PublishFixture {
protected:
    // The state of a module for plot stamps.
    static inline bool areStampsOn;
    static inline ZqString settings;
    static inline int dialogsShown;

    static bool getOn() { return areStampsOn; }
    static void setOn(bool on) { areStampsOn = on; }
    static void getSettings(ZqString& path) { path = settings; }
    static void runDialog() { ++dialogsShown; }

    void registerStampModule()
    {
        zqrxRegisterService(u"CvanPltStamp");
        const auto add = [](ZqText name, auto* function) {
            zqrxRegisterFunction(u"CvanPltStamp", name, reinterpret_cast<void*>(function));
        };
        add(u"GetPlotStampOn", getOn);
        add(u"SetPlotStampOn", setOn);
        add(u"GetPlotStampSettingsPath", getSettings);
        add(u"runPltStampDialogCommand", runDialog);
    }
};

TEST_F(PlotStamp, isSwitchedForTheListAndRestored)
{
    registerStampModule();
    const struct {
        const char* what;
        bool before, inList;
        ZqText settings;
        bool during;
        int dialogsShown;
    } cases[] = {
        {"the list switches stamps on", false, true, u"", true, 0},
        {"the list switches stamps off", true, false, u"", false, 0},
        {"without settings, stamps stay off", false, true, u"/missing", false, 1},
        {"without settings, stamps stay on", true, true, u"/missing", true, 1},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.what);
        areStampsOn = expected.before;
        settings = expected.settings;
        dialogsShown = 0;
        {
            ZqPlDSDData list;
            list.plotStampOn = expected.inList;
            const PlotStampOverride stamp(list);
            EXPECT_EQ(areStampsOn, expected.during);
        }
        EXPECT_EQ(areStampsOn, expected.before);
        EXPECT_EQ(dialogsShown, expected.dialogsShown);
    }
}

TEST_F(PlotStamp, errorsOfItsModuleAreReported)
{
    registerStampModule();
    void (*const failToSwitchOff)(bool) = [](bool on) {
        if (!on) throw std::runtime_error("something odd");
    };
    zqrxRegisterFunction(u"CvanPltStamp", u"SetPlotStampOn", reinterpret_cast<void*>(failToSwitchOff));
    areStampsOn = false;
    settings.clear();
    {
        ZqPlDSDData list;
        list.plotStampOn = true;
        const PlotStampOverride stamp(list);
    }
    EXPECT_EQ(printed, "A module failed: something odd\n");
}

TEST_F(PlotStamp, isIgnoredWithoutItsModule)
{
    {
        const PlotStampOverride stamp{ZqPlDSDData()};
    }
    EXPECT_FALSE(PlotStampHelper::getGetPlotStampOnFuncPtr());
}
