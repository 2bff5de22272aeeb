#include "host/api/host.h"

#include <gtest/gtest.h>

TEST(Types, letterCaseIsIgnored)
{
    EXPECT_EQ(zqLower(u"GRUNDRISS Ä ÿŸ ŁŽ ЖЁ 1×2"), u"grundriss ä ÿÿ łž жё 1×2");
    EXPECT_EQ(zqStricmp(u"Straße", u"STRAßE"), 0);
    EXPECT_LT(zqStricmp(u"a", u"B"), 0);
    EXPECT_GT(zqStricmp(u"ab", u"A"), 0);
}
