#include "HostFixture.h"

class Metadata : public HostFixture {};

TEST_F(Metadata, reactorsDescribeSheetsAndEntities)
{
    struct Reactor : ZqQXRReactor {
        void OnSheetMetadata(ZqQXRSheetInfo& sheet) override
        {
            sheet.pageProperties.push_back({u"_Sheet ID", sheet.sheetIdentifier});
        }
        void OnEntityMetadata(ZqQXREntityInfo& info) override
        {
            int node = info.nextNodeId();
            info.findNode({7}, {}, node);
            info.addToNode({7}, info.path, node);
            info.attach({u"BRIX-" + info.uniqueId}, node);
        }
    } reactor;

    ASSERT_TRUE(zqrxLoadModule(u"ZqFolioExt", true, false));
    auto& linker = *zqrxCast<ZqRxDynamicLinker>(zqrxSysRegistry()->at(u"DynamicLinker"));
    const auto find = [&](ZqText name) { return linker.symbol(u"ZqFolioExtService", name); };
    auto& manager = *reinterpret_cast<ZqQXRReactorMgr* (*)()>(find(u"GetQXRReactorMgr"))();
    reinterpret_cast<void (*)(ZqQXRReactor*)>(find(u"ZqGlobAddQXRReactor"))(&reactor);

    manager.sheetIdentifier = u"one";
    manager.notifyBeginSheet();
    ASSERT_EQ(manager.currentSheetInfo().pageProperties.size(), 1u);
    EXPECT_EQ(manager.currentSheetInfo().pageProperties[0].value, u"one");
    int node = 0;
    for (const auto& path : {ZqQXREntityInfo::Path{}, {{3}}, {{3}, {4}}}) {
        manager.currentEntityInfo().path = path;
        manager.notifyBeginEntity();
        EXPECT_TRUE(manager.currentEntityInfo().findNode({7}, path, node));
        EXPECT_EQ(node, 1); // nested entities belong to the node of the outermost one
        manager.notifyEndEntity();
    }
    EXPECT_EQ(manager.currentEntityInfo().nextNodeId(), 2);
    manager.notifyEndSheet();

    reinterpret_cast<void (*)(ZqQXRReactor*)>(find(u"ZqGlobRemoveQXRReactor"))(&reactor);
    manager.notifyBeginSheet();
    EXPECT_TRUE(manager.currentSheetInfo().pageProperties.empty());
    EXPECT_FALSE(manager.currentEntityInfo().findNode({7}, {}, node));
}
