#include "publish/services/PlotStamp.h"
#include "PublishFixture.h"

class PlotStamp : public PublishFixture {
protected:
    static inline bool on;
    static inline ZqString settings;
    static inline int dialogs;

    static bool isOn() { return on; }
    static void set(bool now) { on = now; }
    static void getSettings(ZqString& path) { path = settings; }
    static void runDialog() { ++dialogs; }

    void offerStamps()
    {
        zqrxRegisterService(u"CvanPltStamp");
        const auto offer = [](ZqText name, auto* function) {
            zqrxRegisterFunction(u"CvanPltStamp", name, reinterpret_cast<void*>(function));
        };
        offer(u"GetPlotStampOn", isOn);
        offer(u"SetPlotStampOn", set);
        offer(u"GetPlotStampSettingsPath", getSettings);
        offer(u"runPltStampDialogCommand", runDialog);
    }
};

TEST_F(PlotStamp, isSwitchedForTheListAndRestored)
{
    offerStamps();
    const struct {
        bool before, wish;
        ZqText settings;
        bool during;
        int dialogs;
    } cases[] = {
        {false, true, u"", true, 0},
        {true, false, u"", false, 0},
        {false, true, u"/missing", false, 1}, // without settings, there is nothing to stamp
        {true, true, u"/missing", true, 1},
    };
    for (const auto& expected : cases) {
        on = expected.before;
        settings = expected.settings;
        dialogs = 0;
        {
            ZqPlDSDData list;
            list.plotStampOn = expected.wish;
            const PlotStampOverride stamp(list);
            EXPECT_EQ(on, expected.during);
        }
        EXPECT_EQ(on, expected.before);
        EXPECT_EQ(dialogs, expected.dialogs);
    }
}

TEST_F(PlotStamp, errorsOfItsModuleAreReported)
{
    offerStamps();
    void (*const bad)(bool) = [](bool now) {
        if (!now) throw std::runtime_error("something odd");
    };
    zqrxRegisterFunction(u"CvanPltStamp", u"SetPlotStampOn", reinterpret_cast<void*>(bad));
    on = false;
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
