#include "../Examples.h"

#include <gtest/gtest.h>

#include "qvx/q3dtk/Payloads.h"

static const std::string long_url(300, 'u');
static const std::string long_url_bytes = "15 FE s300 '" + long_url + "'";

static const Examples payloads({
    {"clip rectangle", "'o' 81 0.0 0.5 1.0 2.0", filled<TK_Clip_Rectangle>([](auto& h) {
         h.options = 0x81;
         h.rectangle[1] = 0.5f;
         h.rectangle[2] = 1;
         h.rectangle[3] = 2;
     }),
        "<TKE_Clip_Rectangle>\n<Options> \"0xFFFFFF81\" </Options>\n<Rect> \"0 0.5 1 2\" </Rect>\n"
        "</TKE_Clip_Rectangle>\n"},
    {"clip region", "'O' 01 i2 1.0 2.0 3.0 4.0 5.0 6.0", filled<TK_Clip_Region>([](auto& h) {
         h.options = 1;
         ASSERT_TRUE(h.set_points(2));
         for (int i = 0; i < 6; ++i)
             h.points[std::size_t(i)] = float(i + 1);
     })},
    {"user data", "'[' i5 'a' 00 'b]c' ']'", filled<TK_User_Data>([](auto& h) {
         ASSERT_TRUE(h.data.assign({"a\0b]c", 5}));
     })},
    {"user data as text", "'[' i2 'ab' ']'", filled<TK_User_Data>([](auto& h) { ASSERT_TRUE(h.data.assign("ab")); }),
        "<TKE_Start_User_Data>\n<Size> \"2\" </Size>\n<Data> \"ab\" </Data>\n"
        "<Stop_User_Data> \"93\" </Stop_User_Data>\n</TKE_Start_User_Data>\n"},
    {"XML", "18 i4 '<a/>'", filled<TK_XML>([](auto& h) { ASSERT_TRUE(h.data.assign("<a/>")); }),
        "<TKE_XML>\n<Size> \"4\" </Size>\n<Data> \"<a/>\" </Data>\n</TKE_XML>\n"},
    {"URL", "15 09 'http://a/'", filled<TK_URL>([](auto& h) { ASSERT_TRUE(h.string.assign("http://a/")); }),
        "<TKE_URL>\n<Length> \"9\" </Length>\n<String> \"http://a/\" </String>\n</TKE_URL>\n"},
    {"long URL", long_url_bytes.c_str(), filled<TK_URL>([](auto& h) { ASSERT_TRUE(h.string.assign(long_url)); })},
    {"external reference", "12 05 'x.bsf'",
        filled<TK_External_Reference>([](auto& h) { ASSERT_TRUE(h.string.assign("x.bsf")); })},
});
