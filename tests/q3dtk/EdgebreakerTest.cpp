#include "qvx/q3dtk/edgebreaker/Edgebreaker.h"

#include <gtest/gtest.h>

#include <bit>
#include <cstring>
#include <string>
#include <string_view>

namespace {

using Ints = std::vector<int32_t>;
using Floats = std::vector<float>;
using Words = std::vector<uint32_t>;

// A block written by hand. The triangles' operations are the letters C, L, E, R, S, M and N for the second kind of M.
struct Block {
    uint8_t scheme, points_scheme, normals_scheme;
    int32_t vertex_count;
    std::string_view ops;
    Words side_table, points = {}, normals = {};

    std::vector<uint8_t> bytes() const
    {
        const auto size = [](const Words& words) { return static_cast<uint32_t>(4 * words.size()); };
        Words words = {scheme + 0x10000u * points_scheme + 0x1000000u * normals_scheme,
            static_cast<uint32_t>(ops.size()), size(side_table), size(points), static_cast<uint32_t>(vertex_count)};
        if (scheme > 0) words.push_back(scheme == 2 && normals_scheme > 0 ? size(points) : size(normals));
        std::string letters(ops);
        for (char& letter : letters)
            letter = static_cast<char>(std::string_view("CLERSMN").find(letter));
        letters.resize((letters.size() + 3) / 4 * 4);
        const size_t at = words.size();
        words.resize(at + letters.size() / 4);
        std::memcpy(words.data() + at, letters.data(), letters.size());
        for (const Words* part : {&side_table, &points, &normals})
            words.insert(words.end(), part->begin(), part->end());
        std::vector<uint8_t> bytes(4 * words.size());
        std::memcpy(bytes.data(), words.data(), bytes.size());
        return bytes;
    }
};

constexpr uint32_t zero = 0, one = std::bit_cast<uint32_t>(1.f), fifteen = std::bit_cast<uint32_t>(15.f);

}

TEST(Edgebreaker, operationsBecomeTriangles)
{
    const struct {
        Block block;
        Ints faces;
    } cases[] = {
        {{2, 0, 0, 0, "", {}}, {}},
        {{2, 0, 0, 3, "E", {0}}, {3, 0, 1, 2}},
        {{2, 0, 0, 4, "RE", {0}}, {3, 0, 1, 2, 3, 0, 2, 3}},
        {{2, 0, 0, 4, "LE", {0}}, {3, 0, 1, 3, 3, 3, 1, 2}},
        {{2, 0, 0, 4, "CRE", {0}}, {3, 0, 1, 3, 3, 3, 1, 2, 3, 3, 2, 0}},
        {{2, 0, 0, 5, "SEE", {0}}, {3, 0, 1, 3, 3, 3, 1, 2, 3, 0, 3, 4}},
        {{0, 0, 0, 7, "REE", {0}}, {3, 0, 1, 2, 3, 0, 2, 3, 3, 4, 5, 6}}, // two pieces
        // Vertex 1 closes a hole, and the one that came up fifth is the second once more.
        {{2, 0, 0, 5, "REE", {0x18, 1, 2, 1, 4, 1}}, {3, 0, 1, 2, 3, 1, 3, 4}},
        // A ring between two triangles, and a loop that joins the one it was split from.
        {{1, 0, 0, 6, "MLRLRE", {0x1, 1, 3}}, {3, 0, 1, 3, 3, 3, 1, 5, 3, 5, 1, 2, 3, 5, 2, 4, 3, 4, 2, 0, 3, 4, 0, 3}},
        {{1, 0, 0, 5, "SNLRLRE", {0x3, 1, 1, 3, 0, 1}},
            {3, 0, 1, 3, 3, 3, 1, 4, 3, 4, 1, 3, 3, 3, 1, 2, 3, 3, 2, 0, 3, 0, 2, 3, 3, 0, 3, 4}},
    };
    for (const auto& c : cases) {
        const auto shell = edgebreaker_decompress(c.block.bytes());
        ASSERT_TRUE(shell) << c.block.ops;
        EXPECT_EQ(shell->faces, c.faces) << c.block.ops;
        EXPECT_EQ(shell->vertex_count, c.block.vertex_count) << c.block.ops;
        EXPECT_FALSE(shell->strips);
        EXPECT_TRUE(shell->points.empty() && shell->normals.empty());
    }
}

TEST(Edgebreaker, verticesAreRebuiltFromTheirPredictions)
{
    // The box from 0 to 15 at 4 bits for each axis, so that the codes are the coordinates.
    const Words box = {0x60, zero, zero, zero, fifteen, fifteen, fifteen, 4, 4, 4};
    // Corners (0, 0, 0), (15, 0, 0), (15, 15, 0), then the fourth: (0, 15, 0) less (0, 2, -15).
    const Words quad = {0x6000A000, 0x1FFFDFFF, 0xDFFFE003, 0x9FFFDFFF, 0xE003A003, 0x9FFFDE1D, 0};
    const Floats corners = {0, 0, 0, 15, 0, 0, 15, 15, 0, 0, 13, 15};
    // The same as a strip of four vertices that begins at the second half-edge.
    const Words strip = {
        0xA000A000, 0x1FFFDFFF, 0xDFFFE003, 0x9FFFDFFF, 0xE003A003, 0x9FFFDE1D, 0x08000800, 0x08000000};
    // 16-bit differences to the vertex before; the last one, to the parallelogram of the first three.
    const Words old = {0, 10 << 16, 0, 10 << 16, 0xFFF6u << 16, 0, 0xFFFB0005, 1};

    // Differences to the vertex before, as short as they are, with normals of 4 bits.
    Words box_and_bits = box;
    box_and_bits[0] = 0xE0;
    box_and_bits.insert(box_and_bits.end(), {4, 4, 4});
    const Words points = {0x57A55E97, 0x55400000}, normals = {0xEE7B9555, 0x50000000};

    const struct {
        const char* what;
        Block block;
        Ints faces;
        Floats points, normals;
    } cases[] = {
        {"differences across edges", {2, 3, 0, 4, "RE", box, quad}, {3, 0, 1, 2, 3, 0, 2, 3}, corners, {}},
        {"strips", {2, 3, 0, 4, "RE", box, strip}, {4, 1, 2, 0, 3}, corners, {}},
        {"16-bit differences", {0, 0, 0, 5, "RCRE", box, old}, {3, 0, 1, 2, 3, 0, 2, 4, 3, 4, 2, 3, 3, 4, 3, 0},
            {0, 0, 0, 10, 0, 0, 10, 10, 0, 0, 10, 0, 5, 5, 1}, {}},
        {"old normals", {1, 1, 0, 4, "RE", box_and_bits, points, normals}, {3, 0, 1, 2, 3, 0, 2, 3},
            {0, 0, 0, 10, 0, 0, 10, 10, 0, 0, 10, 0}, {1, -1, 1, 1, -1, 1, 1, -1, 1, 1, -1, 1}},
    };
    for (const auto& c : cases) {
        const auto shell = edgebreaker_decompress(c.block.bytes());
        ASSERT_TRUE(shell) << c.what;
        EXPECT_EQ(shell->faces, c.faces) << c.what;
        EXPECT_EQ(shell->points, c.points) << c.what;
        EXPECT_EQ(shell->normals, c.normals) << c.what;
    }

    // Without a box of its own, the block takes the caller's.
    const Words bits = {0x40, 4, 4, 4};
    const Block boxless = {2, 3, 0, 4, "RE", bits, quad};
    EXPECT_FALSE(edgebreaker_decompress(boxless.bytes()));
    const auto shell = edgebreaker_decompress(boxless.bytes(), Floats{0, 0, 0, 15, 30, 1});
    ASSERT_TRUE(shell);
    EXPECT_EQ(shell->points, (Floats{0, 0, 0, 15, 0, 0, 15, 30, 0, 0, 26, 1}));
}
