#include "Examples.h"
#include "TestToolkit.h"

#include <gtest/gtest.h>

#include <cmath>

#include "qvx/q3dtk/PolylineSet.h"

using namespace q3dtk;

namespace {

TEST(Polylines, arePredictedFromTheirLastTwoPoints)
{
    // Four points along x, at a distance of 1. The last two are exactly where the points before them predict.
    TestToolkit tk;
    const Reading reading = read(tk, stream_bytes("10 05 14 i4 06 0.0 255.0 i8 i8 EF 9F BF 7F 00 00 00 F0"), 3);
    ASSERT_EQ(reading.opcodes, 1) << tk.message;
    const auto& set = static_cast<TK_PolyPolypoint&>(*reading.last);
    for (std::size_t i = 0; i < 4; ++i)
        EXPECT_EQ(set.points[3 * i], float(i));
    EXPECT_EQ(set.points[1], 0);
    EXPECT_EQ(reading.last->Execute(tk), TK_Ok);
    EXPECT_EQ(tk.last_keys.back(), -1);
}

TEST(Polylines, areQuantisedWithinTheWorldBounds)
{
    for (const bool flat : {false, true}) {
        TK_PolyPolypoint set(0x10);
        set.suboptions = set.quantized | set.global_quantization;
        const std::int32_t lengths[] = {30, 20};
        ASSERT_TRUE(set.lengths.assign({lengths, 2}) && set.set_points(50));
        for (std::size_t i = 0; i < 50; ++i) {
            set.points[3 * i] = float(i);
            set.points[3 * i + 1] = float(std::sin(double(i)));
            set.points[3 * i + 2] = flat ? 5 : float(i * i);
        }
        TestToolkit writer, reader;
        writer.world_bounding = reader.world_bounding = {0, -1, 0, 50, 1, 2500};
        const std::string stream = write(writer, set);
        const Reading reading = read(reader, stream);
        ASSERT_EQ(reading.opcodes, 1) << reader.message;
        const auto& back = static_cast<TK_PolyPolypoint&>(*reading.last);
        const float steps[] = {50 / 255.f, 2 / 255.f, flat ? 0 : 2500 / 255.f};
        for (std::size_t i = 0; i < 150; ++i)
            ASSERT_NEAR(back.points[i], set.points[i], steps[i % 3] * 0.501f) << i;

        TestToolkit lost;
        const Reading without_box = read(lost, stream);
        EXPECT_EQ(without_box.opcodes, flat) << "only flat polylines contain their own box";
        if (!flat) {
            EXPECT_EQ(lost.message,
                "error in TK_PolyPolypoint::read_compressed_points: global quantization requested without bounding");
        }
    }
}

TEST(Polylines, writeChangesMadeAfterReading)
{
    TK_PolyPolypoint set(0x10);
    set.suboptions = set.quantized;
    const std::int32_t length = 2;
    ASSERT_TRUE(set.lengths.assign({&length, 1}) && set.set_points(2));
    std::fill_n(&set.points[3], 3, 1.0f);
    TestToolkit first, second;
    ASSERT_EQ(read(first, write(set, {})).opcodes, 1) << first.message;
    auto& moved = static_cast<TK_PolyPolypoint&>(first.handler(0x10));
    for (float& coordinate : moved.points)
        coordinate += 100;
    ASSERT_EQ(read(second, write(moved, {})).opcodes, 1) << second.message;
    EXPECT_TRUE(std::ranges::equal(static_cast<TK_PolyPolypoint&>(second.handler(0x10)).points, moved.points));
}

TEST(Polylines, mayRepeatTheSamePoint)
{
    for (const std::size_t lines : {1, 20000}) {
        TK_PolyPolypoint set(0x10);
        ASSERT_TRUE(set.set_points(20000) && set.lengths.resize(lines));
        for (std::size_t i = 0; i < lines; ++i) {
            set.lengths[i] = std::int32_t(20000 / lines);
            set.points[3 * i] = float(i);
        }
        TestToolkit tk;
        const Reading reading = read(tk, write(set, {}));
        ASSERT_EQ(reading.opcodes, 1) << tk.message;
        const auto& back = static_cast<TK_PolyPolypoint&>(*reading.last);
        EXPECT_TRUE(std::ranges::equal(back.points, set.points));
        EXPECT_EQ(back.lengths.size(), lines);
    }
}

TEST(Polylines, canBeTaggedOneByOne)
{
    TestToolkit tk;
    std::string stream = stream_bytes("10 02 15 i0 i3 i0 i0 i0"); // three polylines without points
    ASSERT_EQ(read(tk, stream + "qqqqq").opcodes, 6) << tk.message; // two tags too many must not fail
    EXPECT_EQ(tk.next_tag_index, 5);
}

TEST(Polylines, rejectInvalidCounts)
{
    for (const char* stream : {
             "10 00 00 i5 i2 i4",                          // one point too many
             "10 02 00 i5 i2 i6 i-1",                      // a negative length
             "10 02 00 i5 i0",                             // no polyline
             "10 04 15 i1000000",                          // a million points without data
             "10 05 14 i4 06 0.0 255.0 i8 i4 EF 9F BF 7F", // fewer bits than points
             "10 05 14 i4 02 0.0 255.0 i8 i0",             // an unknown scheme
         }) {
        TestToolkit tk;
        EXPECT_EQ(read(tk, stream_bytes(stream)).status, TK_Fail) << stream;
    }
    TK_PolyPolypoint set(0x10);
    EXPECT_TRUE(write(set, {}).starts_with("failed: internal error: m_primitive count"));
    EXPECT_EQ(write(set, {701}), "");
    const std::int32_t negative = -1;
    ASSERT_TRUE(set.lengths.assign({&negative, 1}));
    EXPECT_EQ(write(set, {}), "failed: the lengths of the polylines do not fit their points");
}

}
