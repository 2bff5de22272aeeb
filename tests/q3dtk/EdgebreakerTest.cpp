#include "qvx/q3dtk/edgebreaker/Edgebreaker.h"

#include "q3dtk/Shapes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <random>
#include <string>
#include <string_view>

using namespace q3dtk;

namespace {

using Ints = std::vector<std::int32_t>;
using Floats = std::vector<float>;
using Words = std::vector<std::uint32_t>;

// A hand-written block. `ops` has a letter for each triangle: C, L, E, R, S, M, or N for the second kind of M.
struct Block {
    std::uint8_t scheme, points_scheme, normals_scheme;
    std::int32_t vertex_count;
    std::string_view ops;
    Words side_table, points = {}, normals = {};

    std::vector<std::uint8_t> bytes() const
    {
        const auto size = [](const Words& words) { return std::uint32_t(4 * words.size()); };
        Words words = {scheme + 0x10000u * points_scheme + 0x1000000u * normals_scheme, std::uint32_t(ops.size()),
            size(side_table), size(points), std::uint32_t(vertex_count)};
        if (scheme > 0) words.push_back(scheme == 2 && normals_scheme > 0 ? size(points) : size(normals));
        std::string letters(ops);
        for (char& letter : letters)
            letter = char(std::string_view("CLERSMN").find(letter));
        letters.resize((letters.size() + 3) / 4 * 4);
        const std::size_t at = words.size();
        words.resize(at + letters.size() / 4);
        std::memcpy(words.data() + at, letters.data(), letters.size());
        for (const Words* part : {&side_table, &points, &normals})
            words.insert(words.end(), part->begin(), part->end());
        std::vector<std::uint8_t> bytes(4 * words.size());
        std::memcpy(bytes.data(), words.data(), bytes.size());
        return bytes;
    }
};

constexpr std::uint32_t zero = 0, fifteen = std::bit_cast<std::uint32_t>(15.f);

// A bounding box from 0 to 15, with 4 bits for each axis, so that codes and coordinates are equal.
const Words box = {0x60, zero, zero, zero, fifteen, fifteen, fifteen, 4, 4, 4};
// The corners (0, 0, 0), (15, 0, 0), (15, 15, 0), and the fourth as its prediction (0, 15, 0) minus (0, 2, -15).
const Words quad = {0x6000A000, 0x1FFFDFFF, 0xDFFFE003, 0x9FFFDFFF, 0xE003A003, 0x9FFFDE1D, 0};
const Floats corners = {0, 0, 0, 15, 0, 0, 15, 15, 0, 0, 13, 15};

// Returns the triangles of a face list, sorted. Each starts with its smallest point and ends with its face.
std::vector<std::array<std::int32_t, 4>> triangles(
    std::span<const std::int32_t> faces, bool strips, const Ints& points = {}, const Ints& origins = {})
{
    std::vector<std::array<std::int32_t, 4>> list;
    std::int32_t face = 0;
    for (std::size_t at = 0; at < faces.size(); at += faces[at] + 1) {
        const std::int32_t* const p = &faces[at + 1];
        for (std::int32_t i = 2; i < faces[at]; ++i) {
            std::array<std::int32_t, 3> t = {p[strips ? i - 2 : 0], p[i - 1], p[i]};
            if (strips && i % 2 == 1) std::swap(t[0], t[1]);
            for (std::int32_t& point : t)
                if (!points.empty()) point = points[point];
            std::rotate(t.begin(), std::min_element(t.begin(), t.end()), t.end());
            list.push_back({t[0], t[1], t[2], origins.empty() ? face : origins[list.size()]});
            face += strips;
        }
        face += !strips;
    }
    std::sort(list.begin(), list.end());
    return list;
}

std::vector<std::uint8_t> compress(const EdgebreakerInput& shell, EdgebreakerBlock& block)
{
    std::vector<std::uint8_t> bytes(20 * shell.faces.size() + 36 * shell.point_count + 82);
    auto result = edgebreaker_compress(shell, bytes);
    block = result ? std::move(*result) : EdgebreakerBlock();
    bytes.resize(block.size);
    return bytes;
}

Shape strips(std::int32_t rows, std::int32_t columns)
{
    Shape shape = sheet(rows, columns, [](int, int) { return 0; });
    for (std::int32_t row = 0; row < rows; ++row) {
        shape.faces.push_back(2 * columns + 2);
        for (std::int32_t point = row * (columns + 1); point < (row + 1) * (columns + 1); ++point)
            shape.faces.insert(shape.faces.end(), {point + columns + 1, point});
    }
    return shape;
}

// A prism whose top and bottom have the given number of corners.
Shape prism(std::int32_t corners)
{
    Shape shape;
    Ints top = {corners}, bottom = {corners};
    for (std::int32_t i = 0; i < corners; ++i) {
        const float angle = 6.2831853f * float(i) / float(corners), x = std::cos(angle), y = std::sin(angle);
        shape.points.insert(shape.points.end(), {x, y, 0, x, y, 1});
        const std::int32_t next = (i + 1) % corners;
        shape.faces.insert(shape.faces.end(), {4, 2 * i, 2 * next, 2 * next + 1, 2 * i + 1});
        top.push_back(2 * i + 1);
        bottom.push_back(2 * (corners - 1 - i));
    }
    for (const Ints* face : {&top, &bottom})
        shape.faces.insert(shape.faces.end(), face->begin(), face->end());
    return shape;
}

// A sheet with squares that stand on it, so that three faces share an edge.
Shape fins()
{
    Shape shape = sheet(20, 20, [](int, int) { return 1; });
    for (std::int32_t column = 3; column < 9; ++column) {
        const std::int32_t a = 10 * 21 + column, b = a + 1, c = std::int32_t(shape.points.size() / 3);
        shape.points.insert(shape.points.end(), {float(column), 10, 9, float(column + 1), 10, 9});
        shape.faces.insert(shape.faces.end(), {4, a, b, c + 1, c});
    }
    return shape;
}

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
        // Vertex 1 closes a hole, and the fifth vertex is the same as the second.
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
    // The same as a strip of four vertices that begins at the second half-edge.
    const Words strip = {
        0xA000A000, 0x1FFFDFFF, 0xDFFFE003, 0x9FFFDFFF, 0xE003A003, 0x9FFFDE1D, 0x08000800, 0x08000000};
    // 16-bit differences to the previous vertex, except for the last one: to the parallelogram of the first three.
    const Words old = {0, 10 << 16, 0, 10 << 16, 0xFFF6u << 16, 0, 0xFFFB0005, 1};

    // Differences to the previous vertex with as few bits as possible, and normals of 4 bits.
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

    // A block without a bounding box uses the one of the caller.
    const Words bits = {0x40, 4, 4, 4};
    const Block boxless = {2, 3, 0, 4, "RE", bits, quad};
    EXPECT_FALSE(edgebreaker_decompress(boxless.bytes()));
    const auto shell = edgebreaker_decompress(boxless.bytes(), Floats{0, 0, 0, 15, 30, 1});
    ASSERT_TRUE(shell);
    EXPECT_EQ(shell->points, (Floats{0, 0, 0, 15, 0, 0, 15, 30, 0, 0, 26, 1}));
}

TEST(Edgebreaker, writesSmallBlocksAsExpected)
{
    const Ints square = {4, 0, 1, 2, 3}, tetrahedron = {3, 0, 1, 2, 3, 0, 3, 1, 3, 1, 3, 2, 3, 2, 3, 0};
    const struct {
        Block block;
        EdgebreakerInput shell;
    } cases[] = {
        {{2, 3, 0, 4, "RE", box, quad}, {4, square, false, corners, {}, 4}},
        // Closed, so two edges are cut first: point 1 appears twice on the boundary.
        {{2, 0, 0, 4, "RCRE", {0x10, 2, 3, 1}}, {4, tetrahedron}},
    };
    for (const auto& c : cases) {
        EdgebreakerBlock block;
        EXPECT_EQ(compress(c.shell, block), c.block.bytes()) << c.block.ops;
    }
}

TEST(Edgebreaker, shellsSurviveCompression)
{
    const Shape figure = scanned_figure();
    const struct {
        const char* what;
        Shape shape;
        bool strips = false;
    } cases[] = {
        {"sheet with holes", sheet(12, 15, [](int x, int y) { return x % 5 < 3 || y % 5 < 3; })}, // and unused points
        {"upside-down squares", sheet(20, 20, [](int x, int y) { return (x + 3 * y) % 11 ? 1 : -1; })},
        {"strips", strips(9, 14), true},
        {"fins", fins()},
        {"face of many corners", prism(5000)},
        {"many pieces", cubes(11, [](int x, int y, int z) { return x % 2 + y % 2 + z % 2 == 0; })},
        {"cubes that touch at corners", cubes(8, [](int x, int y, int z) { return x / 4 == y / 4 && y / 4 == z / 4; })},
        {"ring", cubes(9, [](int x, int y, int z) { return z < 2 && (x / 3 != 1 || y / 3 != 1); })},
        {"tunnels", cubes(11, [](int x, int y, int z) { return (x % 4 < 3) + (y % 4 < 3) + (z % 4 < 3) > 1; })},
        {"scanned figure", figure},
    };
    for (const auto& c : cases) {
        if (c.shape.faces.empty()) continue; // its package is not installed
        Floats normals(c.shape.points.size());
        for (std::size_t i = 0; i < normals.size(); ++i)
            normals[i] = std::sin(float(i));
        const auto [min, max] = std::minmax_element(c.shape.points.begin(), c.shape.points.end());
        const Floats world = {*min, *min, *min, *max, *max, *max};
        for (const int version : {1555, 900, 620, 600}) {
            SCOPED_TRACE(std::string(c.what) + ", version " + std::to_string(version));
            EdgebreakerInput shell{std::int32_t(c.shape.points.size() / 3), c.shape.faces, c.strips, c.shape.points};
            if (version > 650) shell.normals = normals;
            shell.normal_bits = 8;
            shell.version = version;
            if (version == 900) shell.bounding = world;
            EdgebreakerBlock block;
            const std::vector<std::uint8_t> bytes = compress(shell, block);
            const auto back = edgebreaker_decompress(bytes, shell.bounding);
            ASSERT_TRUE(back);
            EXPECT_EQ(back->strips, c.strips && version > 900);
            EXPECT_EQ(back->faces, block.faces);
            EXPECT_EQ(
                triangles(back->faces, back->strips, block.points, block.origins), triangles(c.shape.faces, c.strips));

            const auto expect_near = [&](const Floats& values, std::span<const float> originals, float half_step) {
                ASSERT_EQ(values.size(), originals.empty() ? 0 : 3 * block.points.size());
                for (std::size_t i = 0; i < values.size(); ++i)
                    ASSERT_NEAR(values[i], originals[3 * block.points[i / 3] + i % 3], half_step);
            };
            expect_near(back->points, shell.points, (*max - *min) / 2047 * 0.501f);
            expect_near(back->normals, shell.normals, 1 / 255.f * 1.001f);
        }
    }
}

TEST(Edgebreaker, doesNotCompressUnsuitableShells)
{
    const Ints apart = {3, 0, 1, 2, 3, 3, 4, 5}, hole = {4, 0, 1, 2, 3, -3, 0, 1, 2}, beyond = {4, 0, 1, 2, 4},
               cut_off = {4, 0, 1, 2}, square = {4, 0, 1, 2, 3};
    const std::pair<const char*, EdgebreakerInput> cases[] = {
        {"triangles without a common point", {6, apart}},
        {"a hole", {4, hole}},
        {"a point that does not exist", {4, beyond}},
        {"a face list that ends within a face", {4, cut_off}},
        {"no faces", {4, {}}},
        {"points of 0 bits", {4, square, false, corners, {}, 0}},
        {"points of 32 bits", {4, square, false, corners, {}, 32}},
        {"more than 16 bits in an old version", {4, square, false, corners, {}, 17, 11, {}, 999}},
    };
    EdgebreakerBlock block;
    for (const auto& [what, shell] : cases)
        EXPECT_TRUE(compress(shell, block).empty()) << what;

    // Compression fails if the workspace is too small.
    const EdgebreakerInput shell = {4, square, false, corners};
    const std::vector<std::uint8_t> whole = compress(shell, block);
    for (std::size_t size = 0; size <= whole.size(); ++size) {
        std::vector<std::uint8_t> bytes(size);
        EXPECT_EQ(edgebreaker_compress(shell, bytes).has_value(), size == whole.size()) << size;
    }
}

TEST(Edgebreaker, rejectsDamagedBlocks)
{
    const struct {
        const char* fault;
        Block block;
    } cases[] = {
        {"the last loop stays open", {2, 0, 0, 3, "C", {0}}},
        {"the last loop of a second piece stays open", {2, 0, 0, 3, "EL", {0}}},
        {"a loop of two edges", {2, 0, 0, 4, "LCE", {0}}},
        {"a loop that is too short to be split", {2, 0, 0, 5, "SCEE", {0}}},
        {"an unknown operation", {2, 0, 0, 3, "X", {0}}},
        {"a vertex that no triangle has", {2, 0, 0, 4, "E", {0}}},
        {"a dummy that does not exist", {2, 0, 0, 2, "E", {0x8, 1, 3}}},
        {"a copy of a vertex that does not exist", {2, 0, 0, 2, "E", {0x10, 2, 2, 2}}},
        {"no side table", {2, 0, 0, 3, "E", {}}},
        {"a side table that is too short", {2, 0, 0, 3, "E", {0x8, 0x40000000}}},
        {"a side table with a negative length", {2, 0, 0, 3, "E", {0x8, 0xFFFFFFFF}}},
        {"a loop without length", {1, 0, 0, 6, "MLRLRE", {0}}},
        {"numbers that could belong to either piece", {1, 0, 0, 9, "MLRLREE", {0x1, 1, 3}}},
        {"a loop that is not on the stack", {1, 0, 0, 5, "SNLRLRE", {0x3, 1, 1, 3, 1, 1}}},
        {"a place beyond the loop", {1, 0, 0, 5, "SNLRLRE", {0x3, 1, 1, 3, 0, 3}}},
        {"too many bits", {2, 3, 0, 4, "RE", {0x60, 0, 0, 0, 0, 0, 0, 4, 4, 32}, quad}},
        {"points of another shell", {2, 3, 0, 3, "E", box, quad}},
        {"too few points", {2, 3, 0, 4, "RE", box, {quad[0], quad[1]}}},
        {"too few 16-bit differences", {0, 0, 0, 4, "RE", box, {0, 0}}},
        {"too few differences with as few bits as possible", {1, 1, 0, 4, "RE", box, {0xFFFFFFFF}}},
        {"a scheme that does not exist", {3, 0, 0, 3, "E", {0}}},
    };
    for (const auto& c : cases)
        EXPECT_FALSE(edgebreaker_decompress(c.block.bytes())) << c.fault;

    // Loops that are split and joined again and again would take very long.
    constexpr std::int32_t rounds = 5000, length = 200000;
    std::string ops;
    Words table = {0x3, rounds, rounds};
    for (std::int32_t i = 0; i < rounds; ++i)
        ops += "SN";
    ops += std::string(length + 2 * rounds - 3, 'L') + "E";
    table.insert(table.end(), rounds, length / 2);
    table.insert(table.end(), rounds, 0);
    table.insert(table.end(), rounds, length / 4);
    EXPECT_FALSE(edgebreaker_decompress(Block{1, 0, 0, length, ops, table}.bytes()));
}

TEST(Edgebreaker, damagedBlocksNeverLeadToInvalidIndices)
{
    const Shape shapes[] = {
        sheet(6, 6, [](int x, int y) { return x != 2 || y % 3 != 1; }),
        cubes(3, [](int x, int y, int z) { return z == 1 && (x != 1 || y != 1); }),
        strips(4, 5),
    };
    std::mt19937 random(1);
    for (const int version : {1555, 900, 600}) {
        for (const Shape& shape : shapes) {
            EdgebreakerInput shell{
                std::int32_t(shape.points.size() / 3), shape.faces, &shape == &shapes[2], shape.points};
            shell.version = version;
            EdgebreakerBlock block;
            const std::vector<std::uint8_t> whole = compress(shell, block);
            ASSERT_FALSE(whole.empty());
            for (int round = 0; round < 3000; ++round) {
                std::vector<std::uint8_t> bytes = whole;
                for (int i = 0; i <= round % 3; ++i)
                    bytes[random() % bytes.size()] = std::uint8_t(random() % 2 ? random() % 7 : random());
                if (round % 10 == 0) bytes.resize(random() % bytes.size());
                const auto back = edgebreaker_decompress(bytes);
                if (!back) continue;
                ASSERT_TRUE(back->points.empty() || back->points.size() == 3 * std::size_t(back->vertex_count));
                for (const auto& t : triangles(back->faces, back->strips))
                    ASSERT_TRUE(t[0] >= 0 && std::max(t[1], t[2]) < back->vertex_count);
            }
        }
    }
}
