#include "qvx/q3dtk/FloatCodec.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <random>
#include <vector>

using namespace q3dtk;

using Floats = std::vector<float>;
using Bytes = std::vector<std::uint8_t>;

TEST(FloatCodec, packsTuplesIntoWordsAndPointsOf8BitsIntoBytes)
{
    const float nan = std::numeric_limits<float>::quiet_NaN(), infinity = std::numeric_limits<float>::infinity();
    const struct {
        std::size_t dims;
        int bits;
        Floats values;
        Floats bounding; // empty: calculated from the values
        std::vector<std::uint32_t> flags;
        Bytes packed;
        Floats unpacked;
    } cases[] = {
        {3, 8, {0, 0, 0, 1, 2, 4, 0.5f, 1, 2}, {}, {}, {0, 0, 0, 255, 255, 255, 128, 128, 128},
            {0, 0, 0, 1, 2, 4, 128 / 255.f, 256 / 255.f, 512 / 255.f}},
        // The codes 0, 1023, 512, 0, 1023 and 0. The fourth is split between the words 003FF800 and 00FFC000.
        {2, 10, {0, 3, 1, 1, 2, 1}, {}, {}, {0x00, 0xF8, 0x3F, 0x00, 0x00, 0xC0, 0xFF, 0x00},
            {0, 3, 512 * (2 / 1023.f), 1, 2, 1}},
        // The flags select only the first and the last value. An axis without extent is restored exactly.
        {2, 8, {1, 7, 9, 9, 3, 7}, {}, {4, 3, 6}, {0, 255, 0, 0}, {1, 7, 3, 7}},
        // Values outside the box and NaN must not change their neighbours. The box may be reversed.
        {1, 8, {-5, 5, nan, 0.5f, infinity}, {0, 1}, {}, {128, 0, 255, 0, 0, 0, 0, 255}, {0, 1, 0, 128 / 255.f, 1}},
        {1, 8, {-1, 1, 5, -5}, {1, -1}, {}, {255, 0, 0, 255}, {-1, 1, 1, -1}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE("values " + testing::PrintToString(c.values));
        Floats bounding = c.bounding;
        bounding.resize(2 * c.dims);
        Bytes packed(packed_size(c.values.size() / c.dims, c.dims, c.bits));
        packed.resize(compress_float_array(c.values, c.dims, c.bits, bounding, packed, {c.flags, 4}));
        EXPECT_EQ(packed, c.packed);

        Floats unpacked(c.unpacked.size());
        EXPECT_TRUE(decompress_float_array(packed, c.dims, c.bits, bounding, unpacked));
        for (std::size_t i = 0; i < unpacked.size(); ++i)
            EXPECT_FLOAT_EQ(unpacked[i], c.unpacked[i]) << "value " << i;
        packed.pop_back();
        EXPECT_FALSE(decompress_float_array(packed, c.dims, c.bits, bounding, unpacked));
    }
    float bounding[2] = {0, 1}, value[1] = {1};
    std::uint8_t packed[8] = {};
    for (const int bits : {-1, 0, 32}) {
        EXPECT_EQ(compress_float_array(value, 1, bits, bounding, packed), 0u);
        EXPECT_FALSE(decompress_float_array(packed, 1, bits, bounding, value));
    }
}

TEST(FloatCodec, errorsAreAtMostHalfAStep)
{
    std::mt19937 random(1);
    for (int bits = 1; bits <= 31; ++bits) {
        std::uniform_real_distribution<float> corner(-1000, 1000);
        const float from = corner(random), to = corner(random);
        std::uniform_real_distribution<float> inside(std::min(from, to), std::max(from, to));
        Floats values(300), unpacked(300), bounding(6);
        for (float& v : values)
            v = inside(random);
        Bytes packed(packed_size(100, 3, bits));
        ASSERT_EQ(compress_float_array(values, 3, bits, bounding, packed), packed.size());
        ASSERT_TRUE(decompress_float_array(packed, 3, bits, bounding, unpacked));
        for (std::size_t i = 0; i < values.size(); ++i) {
            const double step = (double(bounding[3 + i % 3]) - bounding[i % 3]) / ((1u << bits) - 1);
            ASSERT_NEAR(unpacked[i], values[i], step / 2 + 4e-4) << bits;
        }
    }
}

TEST(FloatCodec, normalsAreStoredAsTwoAngles)
{
    const float pi = std::numbers::pi_v<float>, s = std::sqrt(0.5f);
    const Floats normals = {0, 1, 0, 1, 0, 0, 0, -1.0000001f, 0, 1e-6f, 1, -1e-6f, 9, 9, 9, 0, s, -s};
    const Floats angles = {0, 0, 0, pi / 2, 0, pi, 0, 0, 0, 0, -pi / 2, pi / 4};
    const Floats back = {0, 1, 0, 1, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 0, s, -s};
    const std::vector<std::uint32_t> flags = {1, 1, 1, 1, 2, 1};

    Floats array = normals; // converted in place
    normals_cartesian_to_polar({flags, 1}, 6, array.data(), array.data());
    for (std::size_t i = 0; i < angles.size(); ++i)
        EXPECT_FLOAT_EQ(array[i], angles[i]) << i;
    normals_polar_to_cartesian({flags, 1}, 6, array.data(), array.data());
    for (std::size_t i = 0; i < back.size(); ++i)
        EXPECT_NEAR(array[i], back[i], 1e-6) << i;
}

TEST(FloatCodec, indicesSnapToVeryCloseIntegers)
{
    Floats values = {2.999996f, 3.00002f, -0.000004f, -2, 1e30f};
    snap_to_integers(values);
    EXPECT_EQ(values, (Floats{3, 3.00002f, 0, -2, 1e30f}));
}
