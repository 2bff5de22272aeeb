#include "PublishFixture.h"
#include "publish/reactors/ReactorManager.h"

class Reactors : public PublishFixture {};

TEST_F(Reactors, areNotifiedOfAJobAndCanAddMetadata)
{
    struct Listener : ZqPublishReactor {
        ZqString received;
        void OnAboutToBeginPublishing(ZqPublishBeginJobInfo& info) override
        {
            received += info.dsdData->destinationName;
        }
        void OnBeginAggregation(ZqPublishAggregationInfo& info) override
        {
            info.AddGlobalProperties({{u"author", u"me"}});
            info.AddGlobalResources({{u"role", u"text/plain", u"/a.txt"}});
            received += info.GetPassword();
        }
        void OnEndPublishing(ZqPublishReactorInfo& info) override { received += info.destinationName; }
    } listener;
    struct Bookmarks : ZqBookmarkReactor {
        const ZqQXRBookmark tree{u"all", u"", {}};
        void OnCollectBookmarks(ZqBookmarkReactorInfo& info) override { info.SetBookmarks(&tree); }
    } bookmarks;
    ZqGlobAddPublishReactor(&listener);
    ZqGlobAddBookmarkReactor(&bookmarks);

    ZqPublishReactorManager& manager = *ZqPublishGetReactorMgr();
    ZqPlDSDData list;
    list.destinationName = u"list ";
    EXPECT_EQ(zqplSetDSDData(&list), nullptr);
    manager.reactorInfo.destinationName = u"result";
    ZqPublishReactorManagerWrapper::SendAboutToBeginPublishingNotification();
    manager.SendBeginAggregation(); // without a job, there is no metadata to add to

    ZqPublishGlobalMetadata metadata;
    metadata.password = u"secret ";
    manager.aggregationInfo.globalMetadata = &metadata;
    ZqBookmarkGetReactorMgr()->bookmarkReactorInfo.globalMetadata = &metadata;
    manager.SendBeginAggregation();
    ZqBookmarkGetReactorMgr()->SendBookmarkNotification();
    manager.SendEndNotification();
    EXPECT_EQ(listener.received, u"list secret result");
    ASSERT_EQ(metadata.properties.size(), 1u);
    EXPECT_EQ(metadata.properties[0].value, u"me");
    EXPECT_EQ(metadata.resources.size(), 1u);
    EXPECT_EQ(metadata.GetBookmarks(), &bookmarks.tree);
}

TEST_F(Reactors, publishOptionsNotifyOnlyNewerReactors)
{
    struct Older : ZqPublishUIReactor {
        ZqString received;
        void PersistenceRegistryForExportOptionsDialog(ZqText key, bool) override { received += key; }
    } older;
    struct Newer : ZqPublishUIReactor2 {
        ZqString received;
        void PersistenceRegistryForPublishOptionsDialog(ZqText key, bool) override { received += key; }
    } newer;
    ZqGlobAddPublishUIReactor(nullptr);
    ZqGlobAddPublishUIReactor(&older);
    ZqGlobAddPublishUIReactor(&newer);
    GetPublishUIReactorMgr()->PersistenceRegistryForPublishOptionsDialog(u"publish", true);
    GetPublishUIReactorMgr()->PersistenceRegistryForExportOptionsDialog(u"export", true);
    EXPECT_EQ(older.received, u"export");
    EXPECT_EQ(newer.received, u"publish");
}

TEST(PrivateData, isStoredBySection)
{
    ZqPlDSDData list;
    list.unrecognizedSections = {u"tags", u"Other", u"TAGS", u"Tags", u"tags"};
    list.unrecognizedLines = {u"a=1", u"x=y", u"b", u"c=x=y", u"=v"};
    ZqPublishListInfo info;
    EXPECT_TRUE(info.GetPrivateData(u"Tags").empty());
    EXPECT_FALSE(info.WritePrivateSection(u"Tags", {{u"a", u"1"}}));

    info.dsdData = &list;
    ZqString found;
    for (const auto& [name, value] : info.GetPrivateData(u"Tags"))
        found += name + u':' + value + u' ';
    EXPECT_EQ(found, u"a:1 c:x=y :v ");

    for (const ZqText reserved : {u"qvx6sheet12", u"QVX6Sheets", u"TARGET", u"QVX6Version", u"sheetset properties"})
        EXPECT_FALSE(info.WritePrivateSection(reserved, {{u"a", u"1"}}));
    EXPECT_FALSE(info.WritePrivateSection(u"Tags", {}));
    EXPECT_EQ(list.unrecognizedLines.size(), 5u);

    EXPECT_TRUE(info.WritePrivateSection(u"Tags", {{u"n", u"1"}, {u"m", u"2"}}));
    EXPECT_EQ(list.unrecognizedSections, (ZqArray<ZqString>{u"Other", u"Tags", u"Tags"}));
    EXPECT_EQ(list.unrecognizedLines, (ZqArray<ZqString>{u"x=y", u"n=1", u"m=2"}));
    EXPECT_TRUE(info.WritePrivateSection(u"QVX6Shee", {{u"n", u"1"}}));
}
