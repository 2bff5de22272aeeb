#include "../Examples.h"

#include <gtest/gtest.h>

#include "qvx/q3dtk/Segments.h"

static const Examples segments({
    {"open segment", "'(' 05 'walls'", filled<TK_Open_Segment>([](auto& h) { ASSERT_TRUE(h.set_segment("walls")); }),
        "<TKE_Open_Segment>\n<Length> \"5\" </Length>\n<String> \"walls\" </String>\n</TKE_Open_Segment>\n"},
    {"open segment without a name", "'(' 00", filled<TK_Open_Segment>([](auto&) {}),
        "<TKE_Open_Segment>\n<Length> \"0\" </Length>\n</TKE_Open_Segment>\n"},
    {"close segment", "')'", filled<TK_Close_Segment>([](auto&) {}), "<TKE_Close_Segment/>\n"},
    {"reopen segment", "'s' i70000", filled<TK_Reopen_Segment>([](auto& h) { h.index = 70000; }),
        "<TKE_Reopen_Segment>\n<Index> \"70000\" </Index>\n</TKE_Reopen_Segment>\n"},
    {"tag", "'q'", filled<TK_Tag>([](auto&) {})},
    {"priority", "'0' i-1", filled<TK_Renumber>([](auto& h) { h.key = -1; }, '0')},
    {"global key", "'K' 05 00 00 00", filled<TK_Renumber>([](auto& h) { h.key = (1LL << 32) + 5; }, 'K')},
    {"local key", "'k' i7", filled<TK_Renumber>([](auto& h) { h.key = 7; }, 'k'),
        "<TKE_Renumber_Key_Local>\n<Value> \"7\" </Value>\n</TKE_Renumber_Key_Local>\n"},
    {"geometry attributes", "':'", filled<TK_Geometry_Attributes>([](auto&) {}), "<TKE_Geometry_Attibutes/>\n"},
    {"end of geometry attributes", "'9'", filled<TK_Close_Geometry_Attributes>([](auto&) {})},
});
