// Tests the options that persist from one export to the next.
#include "export3d/App.h"
#include "publish/PublishFixture.h"
#include "publish/base/RegistryPaths.h"
#include "publish/reactors/ReactorManager.h"
#include "publish/services/Dialogs.h"

class ExportOptions : public PublishFixture {
protected:
    Zq3dQvxConfig& config = CZq3dPublishApp::instance().get3dQvxPublishOptions();
};

TEST_F(ExportOptions, startWithTheValuesOfTheProfile)
{
    EXPECT_TRUE(config.dsdData.options3d.includeMaterials);
    WriteDlgRegKey(Get3dQvxOptionsRegPath(), u"PublishWithMaterials", 0);
    EXPECT_FALSE(CZq3dPublishApp().get3dQvxPublishOptions().dsdData.options3d.includeMaterials);

    EXPECT_EQ(CZq3dPublishApp::GetDefaultQvxFormat(), 0);
    for (const auto& [kept, format] : {std::pair(1, 1), {7, 0}, {0, 0}}) {
        ZqPlSet3DQvxDefault(kept);
        EXPECT_EQ(CZq3dPublishApp::GetDefaultQvxFormat(), format);
    }
}

TEST_F(ExportOptions, changeOnlyWhenTheUserConfirms)
{
    static bool confirms;
    zqapRegisterDialog(publish::modelOptionsDialog, [](ZqApHostDialogParams* params) {
        auto& own = *zqrxCast<ZqApHostDialog3dQvxPublishOptsParams>(params);
        own.options3d->groupByXrefHierarchy = true;
        own.isAllObject = false;
        own.returnCode = confirms;
        return zqOk;
    });
    config.dsdData.destinationName = u"before.qvx";
    publish::selectPicked(config, {{{7}, {{8}}}});
    for (const bool confirmed : {false, true}) {
        confirms = confirmed;
        ZqPl3DQvxOptionsDialog(nullptr);
        EXPECT_EQ(config.allObjects, !confirmed);
        EXPECT_EQ(config.dsdData.options3d.groupByXrefHierarchy, confirmed);
        EXPECT_EQ(config.dsdData.destinationName.empty(), confirmed);
        EXPECT_EQ(config.entityRefs.size(), 1u);
    }
}

TEST_F(ExportOptions, areRestoredAfterPublishJobs)
{
    config.dsdData.destinationName = u"mine.qvx";
    ZqPublishReactorManager& reactors = *ZqPublishGetReactorMgr();
    ZqPlDSDData list;
    list.options3d.includeMaterials = false;
    for (const auto end : {&ZqPublishReactorManager::SendEndNotification,
             &ZqPublishReactorManager::SendOnCancelledOrFailedNotification}) {
        reactors.beginJobInfo.dsdData = &list;
        reactors.SendAboutToBeginPublishingNotification();
        EXPECT_FALSE(config.dsdData.options3d.includeMaterials);
        reactors.SendAboutToBeginPublishingNotification(); // the previous job may have ended without a notification
        (reactors.*end)();
        EXPECT_TRUE(config.dsdData.options3d.includeMaterials);
        EXPECT_EQ(config.dsdData.destinationName, u"mine.qvx");
    }
    reactors.beginJobInfo = {};
}

// A registered handler is asked instead of the dialog.
TEST_F(ExportOptions, canBeAskedForByAnotherModule)
{
    struct Handler : Zq3dQvxOptionsHandler {
        bool confirms = false, all = false;
        bool ask(ZqPlDSDData& list, ZqArray<ZqPicked>& picked, bool& allObjects) override
        {
            EXPECT_TRUE(allObjects);
            list.options3d.includeMaterials = false;
            picked = {{{7}, {}}, {{8}, {{9}}}};
            allObjects = all;
            return confirms;
        }
    } handler;
    ZqRegister3dQvxOptsDlgHdlr(&handler);
    ZqPl3DQvxOptionsDialog(nullptr);
    EXPECT_TRUE(config.allObjects && config.entityRefs.empty() && config.dsdData.options3d.includeMaterials)
        << "Options must not change when the user cancels";
    handler.confirms = true;
    ZqPl3DQvxOptionsDialog(nullptr);
    EXPECT_FALSE(config.allObjects || config.dsdData.options3d.includeMaterials);
    ASSERT_EQ(config.entityRefs.size(), 2u);
    EXPECT_EQ(config.refPaths[size_t(config.entityRefs[1].pathIndex)], (Zq3dQvxConfig::Path{{9}}));
    handler.all = true;
    ZqPl3DQvxOptionsDialog(nullptr);
    EXPECT_TRUE(config.allObjects);
    EXPECT_EQ(config.entityRefs.size(), 2u); // ignored, and removed by the next export
    ZqRegister3dQvxOptsDlgHdlr(nullptr);
}
