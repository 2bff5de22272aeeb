#include "publish/options/MRUList.h"
#include "PublishFixture.h"
#include "publish/base/RegistryPaths.h"

class RecentFiles : public PublishFixture {
protected:
    ZqString file(const std::string& name) const
    {
        writeFile(folder / name, "");
        return path(name);
    }

    static ZqArray<ZqString> all(const CZqMRUStringList& list)
    {
        ZqArray<ZqString> items;
        for (int i = 0; i < list.GetMRUCount(); ++i)
            items.push_back(list.GetAt(i));
        return items;
    }
};

TEST_F(RecentFiles, areSavedWithTheLatestFirst)
{
    const ZqString a = file("a"), b = file("b"), c = file("c"), d = file("d"), e = file("e");
    CZqMRUList list(u"Recent", 4);
    EXPECT_TRUE(list.Release(true)); // nothing to save before Init()
    ASSERT_TRUE(list.Init());
    EXPECT_EQ(list.GetCurrent(), u"");
    for (const ZqString& path : {d, c, b, a})
        EXPECT_TRUE(list.AddItem(path));
    EXPECT_FALSE(list.AddItem(c)); // already in the list, but now the latest
    EXPECT_EQ(all(list), (ZqArray<ZqString>{c, a, b, d}));
    EXPECT_TRUE(list.AddItem(e));
    EXPECT_EQ(all(list), (ZqArray<ZqString>{e, c, a, b}));
    EXPECT_TRUE(list.SetCurrent(1));
    EXPECT_FALSE(list.SetCurrent(4));
    EXPECT_EQ(list.GetCurrent(), c);
    EXPECT_TRUE(list.Release(true));
    EXPECT_EQ(list.GetMRUCount(), 0);

    std::filesystem::remove(folder / "c");
    CZqMRUList next(u"Recent", 4);
    ASSERT_TRUE(next.Init());
    EXPECT_EQ(all(next), (ZqArray<ZqString>{e, a, b}));
    EXPECT_EQ(next.GetCurrent(), e);
    next.Release(true);
    const ZqString key = GetZqPublishRegPath() + u"\\Recent";
    EXPECT_EQ(zqRegValues(ZqCurrentUser, key), (ZqArray<ZqString>{u"MRU", u"File0", u"File1", u"File2"}));

    WriteDlgRegKey(key, u"MRU", 0xFFFFFFFF); // a damaged count of files
    ASSERT_TRUE(next.Init());
    EXPECT_EQ(next.GetMRUCount(), 3);
}
