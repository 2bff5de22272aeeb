#include "../Examples.h"

#include <gtest/gtest.h>

#include "qvx/q3dtk/PolylineSet.h"

static void fill(TK_PolyPolypoint& h, std::vector<std::int32_t> lengths, std::vector<float> points)
{
    ASSERT_TRUE(h.lengths.assign({lengths.data(), lengths.size()}));
    ASSERT_TRUE(h.points.assign({points.data(), points.size()}));
}

static const Examples polylines({
    // Every y is 5 and every z is 0.
    {"flat polylines", "10 00 18 i5 i2 i3 1.0 2.0 3.0 4.0 6.0 5.0",
        filled<TK_PolyPolypoint>(
            [](auto& h) {
                fill(h, {2, 3}, {1, 5, 0, 2, 5, 0, 3, 5, 0, 4, 5, 0, 6, 5, 0});
            },
            0x10),
        "<TKE_PolyPolyline>\n<Suboptions> \"6144\" </Suboptions>\n<Point_Count> \"5\" </Point_Count>\n"
        "<Length> \"2 3\" </Length>\n<Points> \"1 2 3 4 6 5\" </Points>\n</TKE_PolyPolyline>\n"},
    // Each polyline has its own z.
    {"polylines on levels", "10 02 38 i4 i2 i2 i2 1.0 2.0 3.0 4.0 5.0 7.0 8.0",
        filled<TK_PolyPolypoint>(
            [](auto& h) {
                fill(h, {2, 2}, {1, 5, 7, 2, 5, 7, 3, 5, 8, 4, 5, 8});
                h.suboptions = h.has_primitive_count;
            },
            0x10)},
    {"polylines with an empty end", "10 02 14 i2 i2 i2 i0 1.0 2.0",
        filled<TK_PolyPolypoint>(
            [](auto& h) {
                fill(h, {2, 0}, {1, 0, 0, 2, 0, 0});
            },
            0x10)},
    {"quantised polyline", "10 05 00 i2 01 0.0 0.0 0.0 1.0 2.0 4.0 i8 i6 00 00 00 FF FF FF",
        filled<TK_PolyPolypoint>(
            [](auto& h) {
                fill(h, {2}, {0, 0, 0, 1, 2, 4});
                h.suboptions = h.quantized | h.is_single;
            },
            0x10),
        "<TKE_PolyPolyline>\n<Suboptions> \"5\" </Suboptions>\n<Point_Count> \"2\" </Point_Count>\n"
        "<Compression_Scheme> \"4\" </Compression_Scheme>\n<Points> \"0 0 0 1 2 4\" </Points>\n</TKE_PolyPolyline>\n"},
    {"quantised polylines on levels",
        "10 01 30 i4 i2 i2 01 0.0 0.0 1.0 1.0 i8 i8 FF FF 00 00 FF FF 00 00 01 1.0 2.0 i4 00 00 FF 00",
        filled<TK_PolyPolypoint>(
            [](auto& h) {
                fill(h, {2, 2}, {0, 0, 1, 1, 1, 1, 0, 0, 2, 1, 1, 2});
                h.suboptions = h.quantized;
            },
            0x10)},
});
