#include "publish/options/Precisions.h"
#include "PublishFixture.h"

using Precisions = PublishFixture;

TEST_F(Precisions, userPrecisionsComeFirst)
{
    zqRegWrite(ZqCurrentUser, u"Software\\zqhost", u"RoamableRootFolder", path("home"));
    ZqPlDSDData list;
    for (const ZqText title : {u"survey", u"Coarse"})
        list.precisionEntries.emplace_back().title = title;
    EXPECT_FALSE(publish::appendPrecisionFromProfile(list, true));
    EXPECT_EQ(list.precisionEntries.size(), 2u);

    std::filesystem::create_directories(folder / "home/Support");
    writeFile(folder / "home/Support/precision.dsd", "[Target]\nprecision1=0.5 mm 300 300 1200 Survey\n");
    const auto titles = [](const ZqPlDSDData& list) {
        ZqString all;
        for (const ZqPlPrecisionEntry& entry : list.precisionEntries)
            all += entry.profilePrecision ? publish::starPrecisionTitle(entry.title) : entry.title + u' ';
        return all;
    };
    ZqPlDSDData whole = list;
    EXPECT_FALSE(publish::appendPrecisionFromProfile(whole, false));
    EXPECT_EQ(titles(whole), u"*Survey*survey Coarse ");
    EXPECT_TRUE(publish::appendPrecisionFromProfile(list, true));
    EXPECT_EQ(titles(list), u"*Survey*Coarse ");
}
