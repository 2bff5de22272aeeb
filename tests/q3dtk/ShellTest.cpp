#include "Examples.h"
#include "Shapes.h"
#include "TestToolkit.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>
#include <functional>
#include <random>

#include "qvx/q3dtk/Geometry.h"
#include "qvx/q3dtk/Mesh.h"
#include "qvx/q3dtk/Shell.h"

using namespace q3dtk;
using namespace std::literals;

namespace {

using Point = std::array<float, 3>;

Point point(const TK_Polyhedron& shell, std::int32_t number)
{
    const float* const p = &shell.points[3 * std::size_t(number)];
    return {p[0], p[1], p[2]};
}

// Returns the triangles of a shell, sorted. Each starts with its smallest point, and ends with the pattern of its face.
std::vector<std::array<Point, 4>> triangles(TK_Shell& shell)
{
    std::vector<std::array<Point, 4>> list;
    std::size_t face = 0;
    for (std::size_t at = 0; at < shell.face_list.size(); at += std::size_t(shell.face_list[at]) + 1, ++face)
        for (std::int32_t i = 2; i < shell.face_list[at]; ++i) {
            const std::int32_t* const v = &shell.face_list[at + 1];
            std::array<Point, 4> t = {point(shell, v[0]), point(shell, v[i - 1]), point(shell, v[i]), Point{}};
            std::rotate(t.begin(), std::min_element(t.begin(), t.begin() + 3), t.begin() + 3);
            if (!shell.face_patterns.empty()) t[3][0] = shell.face_patterns.bytes[face];
            list.push_back(t);
        }
    std::ranges::sort(list);
    return list;
}

// Returns the end points and weights of all visible edges, sorted.
std::vector<std::array<Point, 3>> visible_edges(TK_Shell& shell)
{
    std::vector<std::array<Point, 3>> list;
    std::size_t edge = 0;
    shell.edges().for_each([&](std::int32_t a, std::int32_t b) {
        const auto [first, second] = std::minmax({point(shell, a), point(shell, b)});
        if (shell.edge_visibilities.bytes[edge])
            list.push_back({first, second, Point{shell.edge_weights.floats[edge]}});
        ++edge;
    });
    std::ranges::sort(list);
    return list;
}

void fill(TK_Shell& shell, const Shape& shape)
{
    ASSERT_EQ(shell.set_points(std::int32_t(shape.points.size() / 3), shape.points.data()), TK_Ok);
    ASSERT_EQ(shell.set_faces(std::int32_t(shape.faces.size()), shape.faces.data()), TK_Ok);
    shell.suboptions = shell.edgebreaker;
}

// Adds attributes with values that depend on their element, so that mixed-up values are noticed.
void decorate(TK_Shell& shell)
{
    std::vector<float> parameters, weights;
    for (std::int32_t i = 0; i < shell.point_count(); ++i)
        parameters.push_back(point(shell, i)[0] + 3 * point(shell, i)[1] + 7 * point(shell, i)[2]);
    std::string patterns, visibilities;
    for (std::int32_t i = 0; i < shell.face_count(); ++i)
        patterns += char(i % 100);
    shell.edges().for_each([&](std::int32_t a, std::int32_t b) {
        weights.push_back(float(a + b));
        visibilities += (a + b) % 5 != 0 ? '\1' : '\0';
    });
    shell.set_vertex_parameters(parameters.data(), 1);
    shell.set_face_patterns(patterns.data());
    shell.set_edge_weights(weights.data());
    shell.set_edge_visibilities(visibilities.data());
    shell.collection.push_back(std::make_unique<TK_Line>());
}

TEST(Shell, survivesCompression)
{
    const std::pair<const char*, Shape> shapes[] = {
        {"sheet with holes",
            sheet(30, 40, [](int row, int column) { return row % 7 == 3 && column % 5 == 2 ? 0 : 1; })},
        {"upside-down square", sheet(20, 20, [](int row, int column) { return row == 5 && column == 5 ? -1 : 1; })},
        {"block with a tunnel", cubes(9, [](int x, int y, int) { return x < 3 || x > 5 || y < 3 || y > 5; })},
        {"separate pillars", cubes(8, [](int x, int y, int) { return x % 3 != 2 && y % 4 != 3; })},
        {"scanned figure", scanned_figure()},
    };
    for (const auto& [name, shape] : shapes) {
        if (shape.faces.empty()) continue; // its package is not installed
        for (const bool is_decorated : {false, true}) {
            SCOPED_TRACE(std::string(name) + (is_decorated ? " with attributes" : ""));
            TK_Shell shell;
            fill(shell, shape);
            if (is_decorated) decorate(shell);
            TestToolkit writer, reader;
            writer.write_options = writer.full_parameters;
            const std::string stream = write(writer, shell);
            const Reading reading = read(reader, stream, 5000);
            ASSERT_EQ(reading.opcodes, 1) << reader.message;
            auto& back = static_cast<TK_Shell&>(*reading.last);
            EXPECT_TRUE(back.suboptions & back.edgebreaker);
            EXPECT_TRUE(triangles(back) == triangles(shell));
            if (!is_decorated) continue;
            EXPECT_TRUE(visible_edges(back) == visible_edges(shell));
            EXPECT_EQ(back.collection.size(), 1);
            for (std::int32_t i = 0; i < back.point_count(); ++i) {
                const Point p = point(back, i);
                ASSERT_EQ(back.vertex_parameters.floats[std::size_t(i)], p[0] + 3 * p[1] + 7 * p[2]);
            }
        }
    }
}

TEST(Shell, compressesItsPointsAndNormals)
{
    TK_Shell shell;
    Shape shape = sheet(30, 40, [](int, int) { return 1; });
    shape.points.insert(shape.points.end(), {1, 1, 1}); // left out, since no face uses it
    fill(shell, shape);
    shell.suboptions |= shell.compressed_points;
    shell.suboptions2 = shell.global_quantization;
    std::vector<float> normals;
    for (std::int32_t i = 0; i < shell.point_count(); ++i) {
        const double angle = point(shell, i)[0] / 10;
        normals.insert(normals.end(), {float(std::sin(angle)), 0, float(std::cos(angle))});
    }
    shell.set_vertex_normals(normals.data());
    TestToolkit writer, reader;
    writer.vertex_bits = 36;
    writer.normal_bits = 30;
    writer.world_bounding = reader.world_bounding = {0, 0, -10, 100, 100, 10};
    const std::string stream = write(writer, shell);
    EXPECT_LT(stream.size(), 8 * std::size_t(shell.point_count()));
    const Reading reading = read(reader, stream);
    ASSERT_EQ(reading.opcodes, 1) << reader.message;
    auto& back = static_cast<TK_Shell&>(*reading.last);
    ASSERT_EQ(back.point_count(), shell.point_count() - 1);
    for (std::int32_t i = 0; i < back.point_count(); ++i) {
        const Point p = point(back, i);
        const double x = std::round(p[0]), y = std::round(p[1]);
        ASSERT_NEAR(p[0], x, 50. / 4095 * 1.001);
        ASSERT_NEAR(p[2], 5 * std::sin(x / 9) * std::cos(y / 7), 10. / 4095 * 1.001);
        ASSERT_NEAR(back.vertex_normals.floats[3 * std::size_t(i)], std::sin(x / 10), 1. / 1023 * 1.001);
    }
}

TEST(Shell, isNotCompressedIfUnsuitable)
{
    const std::pair<const char*, void (*)(TK_Shell&)> cases[] = {
        {"few faces", [](TK_Shell& shell) { fill(shell, sheet(5, 5, [](int, int) { return 1; })); }},
        {"coloured faces", [](TK_Shell& shell) { shell.set_face_colors(std::vector<float>(300).data()); }},
        {"regions", [](TK_Shell& shell) { shell.set_face_regions(std::vector<std::int32_t>(100).data()); }},
        {"a hole", [](TK_Shell& shell) { shell.face_list[5] = -4; }},
        {"a face that crosses itself", [](TK_Shell& shell) { std::swap(shell.face_list[1], shell.face_list[2]); }},
        {"a wall that crosses itself",
            [](TK_Shell& shell) {
                std::swap(shell.face_list[1], shell.face_list[2]);
                for (std::size_t i = 0; i < shell.points.size(); i += 3)
                    shell.points[i + 2] = std::exchange(shell.points[i + 1], 0);
            }},
        {"a marker beside the faces",
            [](TK_Shell& shell) {
                ASSERT_TRUE(shell.points.resize(shell.points.size() + 3));
                shell.set_vertex_marker_sizes(nullptr);
                shell.vertex_marker_sizes.is_set.end()[-1] = 1;
            }},
        {"a heavy line beside the triangles",
            [](TK_Shell& shell) {
                std::vector<std::int32_t> faces(shell.face_list.begin(), shell.face_list.end());
                faces[2] = faces[1];
                faces[3] = faces[4] = 60;
                ASSERT_EQ(shell.set_faces(std::int32_t(faces.size()), faces.data()), TK_Ok);
                shell.set_edge_weights(nullptr);
                shell.edge_weights.is_set[std::size_t(shell.edges().find(faces[1], 60))] = 1;
            }},
    };
    for (const auto& [name, change] : cases) {
        TK_Shell shell;
        fill(shell, sheet(10, 10, [](int, int) { return 1; }));
        change(shell);
        TestToolkit tk;
        const Reading reading = read(tk, write(shell, {}));
        ASSERT_EQ(reading.opcodes, 1) << name << ": " << tk.message;
        auto& back = static_cast<TK_Shell&>(*reading.last);
        EXPECT_FALSE(back.suboptions & back.edgebreaker) << name;
        EXPECT_TRUE(std::ranges::equal(back.face_list, shell.face_list)) << name;
    }
}

// Faces like floors and walls, most of them concave. Not all can be split into triangles from a single corner.
TEST(Shell, keepsTheShapeOfConcaveFacesWhenCompressed)
{
    const struct {
        const char* face;
        std::vector<std::array<float, 2>> corners;
        float area;
    } cases[] = {
        {"L", {{4, 0}, {4, 1}, {1, 1}, {1, 4}, {0, 4}, {0, 0}}, 7},
        {"wall with a door", {{0, 0}, {0, 3}, {3, 3}, {3, 0}, {2, 0}, {2, 2}, {1, 2}, {1, 0}}, 7},
        {"floor around a hole", {{0, 0}, {9, 0}, {9, 9}, {0, 9}, {0, 0}, {3, 3}, {3, 6}, {6, 6}, {6, 3}, {3, 3}}, 72},
        {"corner on a straight side", {{0, 0}, {1, 0}, {2, 0}, {2, 2}, {0, 2}}, 4},
    };
    constexpr int faces = 30;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.face);
        Shape shape;
        for (int face = 0; face < faces; ++face) {
            shape.faces.push_back(std::int32_t(c.corners.size()));
            for (const auto& [x, y] : c.corners) {
                shape.faces.push_back(std::int32_t(shape.points.size() / 3));
                shape.points.insert(shape.points.end(), {x, y, float(face)});
            }
        }
        TK_Shell shell;
        fill(shell, shape);
        TestToolkit tk;
        const Reading reading = read(tk, write(shell, {}));
        ASSERT_EQ(reading.opcodes, 1) << tk.message;
        auto& back = static_cast<TK_Shell&>(*reading.last);
        EXPECT_TRUE(back.suboptions & back.edgebreaker);
        float area = 0;
        for (const auto& [a, b, d, pattern] : triangles(back))
            area += std::abs((b[0] - a[0]) * (d[1] - a[1]) - (b[1] - a[1]) * (d[0] - a[0])) / 2;
        EXPECT_FLOAT_EQ(area, faces * c.area);
        EXPECT_EQ(std::ranges::count(back.edge_visibilities.is_set, 0), faces * std::int64_t(c.corners.size()));
    }
}

// Next to a cliff, the corners of a square are far from lying in one plane.
TEST(Shell, compressesTerrainWithCliffs)
{
    Shape terrain = sheet(15, 10, [](int, int) { return 1; });
    for (std::size_t i = 0; i < terrain.points.size(); i += 3)
        terrain.points[i + 2] = float(int(terrain.points[i] * terrain.points[i + 1]) % 5 * 10);
    TK_Shell shell;
    fill(shell, terrain);
    TestToolkit tk;
    const Reading reading = read(tk, write(shell, {}));
    ASSERT_EQ(reading.opcodes, 1) << tk.message;
    auto& back = static_cast<TK_Shell&>(*reading.last);
    EXPECT_TRUE(back.suboptions & back.edgebreaker);
    EXPECT_EQ(triangles(back).size(), 2 * 15 * 10);
}

TEST(Shell, writesChangesMadeAfterReading)
{
    TK_Shell shell;
    fill(shell, sheet(1, 1, [](int, int) { return 1; }));
    shell.suboptions = shell.compressed_points;
    TestToolkit reader;
    const Reading reading = read(reader, write(shell, {}));
    ASSERT_EQ(reading.opcodes, 1) << reader.message;
    auto& read = static_cast<TK_Shell&>(*reading.last);
    for (float& coordinate : read.points)
        coordinate += 100;

    // Write it as another level of detail of an object in the same stream. Level 8 does not exist.
    TestToolkit writer;
    ASSERT_EQ(writer.add_key_index(0, 7), TK_Ok);
    read.key = 7;
    read.lod_level = 8;
    EXPECT_EQ(write(writer, read), "failed: a level of detail is out of range");
    EXPECT_EQ(writer.total(), 0);
    read.lod_level = 7;
    const std::string stream = write(writer, read);
    EXPECT_EQ(stream.substr(0, 7), "S\1\0\0\0\0\7"s);
    TestToolkit last;
    ASSERT_EQ(last.add_key_index(0, 7), TK_Ok);
    const Reading again = ::read(last, stream);
    ASSERT_EQ(again.opcodes, 1) << last.message;
    EXPECT_EQ(point(static_cast<TK_Shell&>(*again.last), 3)[0], 101);
}

TEST(Shell, hasNoTagOfItsOwnIfNested)
{
    TK_Shell outer;
    outer.suboptions2 = outer.is_collection;
    auto inner = std::make_unique<TK_Shell>();
    fill(*inner, sheet(1, 1, [](int, int) { return 1; }));
    outer.collection.push_back(std::move(inner));
    for (const bool text : {false, true}) {
        TestToolkit writer({newest_version, text}), reader({newest_version, text});
        writer.last_keys = {7};
        const std::string stream = write(writer, outer);
        EXPECT_EQ(writer.key_table().at(0).key, 7);
        EXPECT_EQ(read(reader, stream).opcodes, 2) << reader.message; // the shell and its tag
        EXPECT_EQ(reader.next_tag_index, 1);
    }
}

TEST(Shell, mayContainAnyOpcode)
{
    const std::string stream =
        stream_bytes("'S' 90 01 00 00 '}' 01 1.0 2.0 3.0 4.0 5.0 6.0 7.0 8.0 9.0 10.0 11.0 01 'a' "
                     "E0 04 'wood' i640 i480 18 00");
    TestToolkit tk;
    const Reading reading = read(tk, stream);
    ASSERT_EQ(reading.opcodes, 1) << tk.message;
    EXPECT_EQ(write(*reading.last, {}), stream);
}

TEST(Shell, ignoresPausesBetweenItsOpcodes)
{
    TestToolkit tk;
    const Reading reading = read(tk, stream_bytes("'S' 90 01 00 00 ',' 01 'X' 0.0 0.0 0.0 00"));
    ASSERT_EQ(reading.opcodes, 1);
    EXPECT_EQ(static_cast<TK_Shell&>(*reading.last).collection.back()->opcode(), 'X');
}

TEST(Shell, levelsOfDetailReferToTheirObjectByKey)
{
    TK_Shell shell;
    fill(shell, sheet(1, 1, [](int, int) { return 1; }));
    shell.key = 77;
    shell.lod_level = 1;
    TestToolkit writer, reader;
    ASSERT_EQ(writer.add_key_index(3, 77), TK_Ok);
    const std::string stream = write(writer, shell);
    EXPECT_EQ(read(reader, stream).status, TK_Fail); // this reader does not know the object
    TestToolkit knowing;
    ASSERT_EQ(knowing.add_key_index(3, 99), TK_Ok);
    const Reading reading = read(knowing, stream);
    ASSERT_EQ(reading.opcodes, 1) << knowing.message;
    EXPECT_EQ(static_cast<TK_Shell&>(*reading.last).key, 99);
}

// Damaged data may lead to an error or to another shell, but must not take long.
TEST(Shell, survivesDamagedCompressedData)
{
    TK_Shell shell;
    fill(shell, cubes(6, [](int x, int y, int) { return x < 2 || x > 3 || y < 2 || y > 3; }));
    decorate(shell);
    shell.suboptions |= shell.compressed_points;
    const std::string whole = write(shell, {});
    std::mt19937 random(1);
    for (int i = 0; i < 3000; ++i) {
        std::string stream = whole;
        for (int changes = 0; changes <= i % 3; ++changes)
            stream[1 + random() % (stream.size() - 1)] = char(random());
        TestToolkit tk;
        const Reading reading = read(tk, stream);
        if (reading.opcodes == 1) write(*reading.last, {});
    }
}

// The encoding of an attribute depends on the options, the number of elements and the version.
TEST(Mesh, writesAttributesInTheShortestEncoding)
{
    constexpr std::uint32_t full = TestToolkit::full_normals | TestToolkit::full_parameters;
    constexpr int old = 649;
    const auto regions = [](std::vector<std::int32_t> from) {
        return [=](TK_Mesh& mesh) { mesh.set_face_regions(from.data()); };
    };
    const auto listed = [](ElementValues TK_Mesh::*values, std::size_t element, std::vector<float> value) {
        return [=](TK_Mesh& mesh) {
            ElementValues& v = mesh.*values;
            const std::size_t n = std::size_t(mesh.count(v.element));
            v.width = int(value.size());
            ASSERT_TRUE(v.floats.resize(n * value.size()) && v.is_set.resize(n));
            v.is_set[element] = 1;
            std::ranges::copy(value, v.floats.begin() + element * value.size());
        };
    };
    const auto all = [](ElementValues TK_Mesh::*values, std::vector<float> from) {
        return [=](TK_Mesh& mesh) {
            ElementValues& v = mesh.*values;
            v.width = int(from.size()) / mesh.count(v.element);
            ASSERT_TRUE(v.floats.assign({from.data(), from.size()}));
        };
    };
    const std::vector<float> up_down_right_near = {0, 1, 0, 0, -1, 0, 1, 0, 0, 0, 0, 1};
    const struct {
        const char* section;
        std::function<void(TK_Mesh&)> fill;
        int columns = 2, version = newest_version;
        std::uint32_t options = 0;
        bool is_written = true; // false: this encoding is only read
    } cases[] = {
        {"02 07 05 01 01 i4 00 00 80 BA", listed(&TK_Mesh::vertex_normals, 1, {0, 0.5f, 0.8660254f})},
        {"13 0.0 0.0 0.0 3.1415927 0.0 1.5707964 1.5707964 1.5707964",
            all(&TK_Mesh::vertex_normals, up_down_right_near), 2, newest_version, full},
        {"11 0.0 1.0 0.0 0.0 -1.0 0.0 1.0 0.0 0.0 0.0 0.0 1.0", all(&TK_Mesh::vertex_normals, up_down_right_near), 2,
            newest_version, full, false},
        {"14 01 02 0.0 3.1415927", listed(&TK_Mesh::vertex_normals, 2, {0, -1, 0}), 2, newest_version, full},
        {"12 01 02 0.0 -1.0 0.0", listed(&TK_Mesh::vertex_normals, 2, {0, -1, 0}), 2, newest_version, full, false},
        {"04 01 02 7.0 8.0 7.0 8.0 08 01 03 i4 00 00 00 00", listed(&TK_Mesh::vertex_parameters, 3, {7, 8})},
        {"1C 01 1.0 2.0 3.0 4.0", all(&TK_Mesh::vertex_parameters, {1, 2, 3, 4}), 2, newest_version, full},
        {"1B 02 01 03 7.0 8.0", listed(&TK_Mesh::vertex_parameters, 3, {7, 8}), 2, newest_version, full},

        // Older versions know only three parameters, and no named symbols.
        {"04 01 7.0 8.0 0.0 7.0 8.0 0.0 08 01 03 i3 00 00 00", listed(&TK_Mesh::vertex_parameters, 3, {7, 8}), 2, 1174},
        {"18 04 i1 02 05",
            [](TK_Mesh& mesh) {
                mesh.set_vertex_marker_symbols("\xFF\xFF\5\xFF");
                mesh.vertex_marker_symbols.names.resize(4);
            },
            2, 1159},

        // More than 255 vertices have indices of 2 bytes.
        {"06 01 08 s1 s255 i3 FF 00 FF", listed(&TK_Mesh::vertex_face_colors, 255, {1, 0, 1}), 128},
        {"1A 04 i1 s255 1.5", listed(&TK_Mesh::vertex_marker_sizes, 255, {1.5f}), 128},

        {"33 09 03 02 03 03", regions({0, 0, 1, 1, 1, 2, 2, 2}), 5},
        {"33 0A 02 05 03 05", regions({5, 5, 5, 6, 6, 6, 6, 6}), 5},
        {"33 12 s1 s200 s8", regions({200, 200, 200, 200, 200, 200, 200, 200}), 5},
        {"33 0B 02 07 04 03 04", regions({7, 7, 7, 7, 3, 3, 3, 3}), 5},
        {"33 03 i2 i40000 i4 i-1 i4", regions({40000, 40000, 40000, 40000, -1, -1, -1, -1}), 5},
        {"33 08 01 03 01 03 FF 03 01 03", regions({1, 3, 1, 3, -1, 3, 1, 3}), 5},

        {"01 01 08 80 FF 80 80 00 80 FF 80 80 80 80 FF", all(&TK_Mesh::vertex_normals, up_down_right_near), 2, old},
        {"02 01 08 01 02 80 00 80", listed(&TK_Mesh::vertex_normals, 2, {0, -1, 0}), 2, old},
        {"03 01 08 0.0 0.0 0.0 1.0 2.0 0.0 00 00 00 FF 00 00 00 FF 00 FF FF 00",
            all(&TK_Mesh::vertex_parameters, {0, 0, 0, 1, 0, 0, 0, 2, 0, 1, 2, 0}), 2, old},
        {"04 01 08 7.0 8.0 9.0 7.0 8.0 9.0 01 03 00 00 00", listed(&TK_Mesh::vertex_parameters, 3, {7, 8, 9}), 2, old},
        {"07 FF 00 00 00 FF 00 00 00 FF 00 00 00",
            all(&TK_Mesh::vertex_edge_colors, {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0}), 2, old},
        {"0A 01 03 FF 00 FF", listed(&TK_Mesh::vertex_marker_colors, 3, {1, 0, 1}), 2, old},
        {"0B 1.0 2.5 3.0 4.0", all(&TK_Mesh::vertex_face_indices, {1, 2.5f, 3, 4}), 2, old},
        {"10 01 03 2.5", listed(&TK_Mesh::vertex_marker_indices, 3, {2.5f}), 2, old},
        {"21 FF 00 00 00 00 FF", all(&TK_Mesh::face_colors, {1, 0, 0, 0, 0, 1}), 2, old},
        {"22 01 01 00 00 FF", listed(&TK_Mesh::face_colors, 1, {0, 0, 1}), 2, old},
        {"23 5.0 6.0", all(&TK_Mesh::face_indices, {5, 6}), 2, old},
        {"24 01 01 6.0", listed(&TK_Mesh::face_indices, 1, {6}), 2, old},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.section);
        TK_Mesh mesh;
        ASSERT_TRUE(mesh.set_size(2, c.columns));
        mesh.suboptions = mesh.has_optionals;
        c.fill(mesh);
        TestToolkit tk({c.version});
        tk.write_options = c.options;
        const std::string written = write(tk, mesh);
        const std::string bytes = stream_bytes("'M' 08 i2 i" + std::to_string(c.columns)) +
            std::string(std::size_t(24 * c.columns), '\0') + stream_bytes(c.section) + '\0';
        if (c.is_written) {
            EXPECT_EQ(written, bytes);
        }
        const Reading reading = read(tk, bytes);
        ASSERT_EQ(reading.opcodes, 1) << tk.message;
        EXPECT_EQ(write(tk, *reading.last), written);
    }
}

TEST(Shell, rejectsInvalidData)
{
    for (const auto& [stream, message] : std::vector<std::pair<const char*, const char*>>{
             {"'S' 10 00 i16777217", "bad Shell Point count"},
             {"'S' 10 00 i-1", "bad Shell Point count"},
             {"'S' 10 00 i0 01 i1 04", "Invalid bits_per_sample detected in trivial_decompress_faces."},
             {"'S' 10 00 i1 1.0 1.0 1.0 01 i5 08 03 00 00 01", "the faces of a shell do not fit its points"},
             {"'S' 18 00 i0 01 i1 08 1D", "unrecognized case in TK_Polyhedron::Read"},
             {"'S' 50 00 05 i4 i0", "edgebreaker read failed, called from TK_Shell::read_advanced"},
             {"'M' 00 i4097 i4096", "bad Mesh Point count"},
             {"'M' 00 i-2 i-2", "bad Mesh Point count"},
             {"'M' 01 i2 i2 01 i3 0.0 0.0 0.0 0.0 0.0 0.0 08 i9 00 00 00 00 00 00 00 00 00", "bad Mesh Point count"},
             {"'M' 0A i1 i1 0.0 0.0 0.0 03 01 80", "invalid vertex parameter width"},
             {"'M' 08 i1 i2 0.0 0.0 0.0 0.0 0.0 0.0 15 04 01 01 15", "unrecognized case in TK_Polyhedron::Read"},
             {"'M' 08 i2 i2 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 33 09 02 01 02",
                 "the face regions go past the last face"},
             {"'M' 08 i2 i2 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 4E 04 i1 05",
                 "invalid edge index during read edge visibility"},
         }) {
        TestToolkit tk;
        EXPECT_EQ(read(tk, stream_bytes(stream)).status, TK_Fail) << stream;
        EXPECT_EQ(tk.message, message) << stream;
    }

    TK_Shell shell;
    fill(shell, sheet(1, 1, [](int, int) { return 1; }));
    shell.set_vertex_marker_sizes(shell.points.data());
    ASSERT_TRUE(shell.points.resize(15));
    EXPECT_EQ(write(shell, {}), "failed: the attributes of a polyhedron do not fit its elements");

    const float normal[] = {0, 0, 1};
    EXPECT_EQ(TK_Shell().set_vertex_normals(normal), TK_Fail) << "normals can only be set after the points";
}

// A cube of six squares, each with points of its own.
TK_Shell& split_cube(TK_Shell& shell)
{
    const Shape cube = cubes(1, [](int, int, int) { return true; });
    Shape split;
    for (std::size_t i = 0; i < cube.faces.size(); ++i) {
        if (i % 5 == 0) {
            split.faces.push_back(4);
            continue;
        }
        split.faces.push_back(std::int32_t(split.points.size() / 3));
        const auto p = cube.points.begin() + 3 * cube.faces[i];
        split.points.insert(split.points.end(), p, p + 3);
    }
    fill(shell, split);
    return shell;
}

TEST(Shell, takesNormalsOfAnyLength)
{
    const float s = std::sqrt(0.5f);
    const std::vector<float> given = {s, s, 0, 0, 0.5f, 0, 3, 3, 0, 0, -1e-6f, 1e-6f, 0, 1e30f, -1e30f, 0, 0, 0};
    const std::vector<float> unit = {s, s, 0, 0, 1, 0, s, s, 0, 0, -s, s, 0, s, -s, 0, 0, 0};
    const float points[18] = {};
    const std::int32_t faces[] = {3, 0, 1, 2, 3, 1, 2, 3, 3, 2, 3, 4, 3, 3, 4, 5, 3, 0, 2, 4, 3, 1, 3, 5};
    TK_Shell shell;
    ASSERT_EQ(shell.set_points(6, points), TK_Ok);
    ASSERT_EQ(shell.set_faces(24, faces), TK_Ok);
    shell.set_vertex_normals(given.data());
    shell.set_face_normals(given.data());
    for (const ElementValues* normals : {&shell.vertex_normals, &shell.face_normals}) {
        for (std::size_t i = 0; i < unit.size(); ++i)
            EXPECT_FLOAT_EQ(normals->floats[i], unit[i]) << i;
        EXPECT_EQ(normals->is_set.view(), "\1\1\1\1\1\0"sv);
    }
}

TEST(Shell, mergesEqualPointsBeforeWriting)
{
    TK_Shell cube;
    decorate(split_cube(cube));
    const auto before = triangles(cube);
    cube.optimize = true;
    cube.serialize(0);
    EXPECT_EQ(cube.point_count(), 8);
    EXPECT_EQ(cube.face_count(), 6);
    EXPECT_TRUE(triangles(cube) == before);
    EXPECT_EQ(cube.edges().size(), 12);
    EXPECT_FALSE(write(cube, {}).starts_with("failed"));

    // With a normal for each side, the corners differ.
    TK_Shell sides;
    split_cube(sides);
    std::vector<float> normals;
    for (int i = 0; i < 72; ++i)
        normals.push_back(i % 3 == i / 24 ? i % 24 < 12 ? -1.f : 1.f : 0.f);
    sides.set_vertex_normals(normals.data());
    sides._optimizeThisShell();
    EXPECT_EQ(sides.point_count(), 24);
    sides.normal_tolerance = 4;
    sides._optimizeThisShell();
    EXPECT_EQ(sides.point_count(), 8);
}

TEST(Shell, mergesPointsOnlyIfTheyLookTheSame)
{
    for (const bool has_faces : {false, true}) {
        TK_Shell shell;
        split_cube(shell);
        if (!has_faces) shell.face_list.clear();
        std::vector<float> colors; // three sides are red, the others are blue, and each corner has both
        for (int i = 0; i < 24; ++i)
            colors.insert(colors.end(), {i < 12 ? 1.f : 0.f, 0, i < 12 ? 0.f : 1.f});
        shell.set_vertex_face_colors(colors.data());
        shell._optimizeThisShell();
        EXPECT_EQ(shell.point_count(), has_faces ? 16 : 24);
    }
}

TEST(Shell, keepsAttributesThatOnlySomeOfTheMergedPointsHave)
{
    for (int side = 0; side < 6; ++side) {
        TK_Shell cube;
        split_cube(cube);
        std::vector<char> visibilities;
        cube.edges().for_each([&](std::int32_t a, std::int32_t) { visibilities.push_back(a / 4 == side); });
        cube.set_edge_visibilities(visibilities.data());
        cube._optimizeThisShell();
        EXPECT_EQ(std::ranges::count(cube.edge_visibilities.bytes, 1), 4) << side;
    }
    TK_Shell cube;
    split_cube(cube);
    cube.set_vertex_parameters(nullptr, 2);
    std::fill_n(cube.vertex_parameters.is_set.begin(), 4, 1); // only on one side
    cube._optimizeThisShell();
    EXPECT_EQ(cube.point_count(), 12);
}

TEST(Shell, mergesManyEqualPointsQuickly)
{
    constexpr int triangles = 60000;
    // Merges the points of triangles in a strip or in a fan, where one corner of all triangles is in the same point.
    // Normals prevent merging, because each triangle has another one. Returns the processor time.
    const auto merge = [](bool is_fan, bool has_normals) {
        std::vector<float> points, normals;
        std::vector<std::int32_t> faces;
        for (int i = 0; i < triangles; ++i) {
            const float x = float(i), next = float((i + 1) % triangles);
            points.insert(points.end(), {is_fan ? 0 : x, 0, 0, x, 1, 0, next, 1, 0});
            for (int corner = 0; corner < 3; ++corner)
                normals.insert(normals.end(), {0, float(i), 1});
            faces.insert(faces.end(), {3, 3 * i, 3 * i + 1, 3 * i + 2});
        }
        TK_Shell shell;
        shell.set_points(3 * triangles, points.data());
        shell.set_faces(4 * triangles, faces.data());
        if (has_normals) shell.set_vertex_normals(normals.data());
        const std::clock_t start = std::clock();
        shell._optimizeThisShell();
        const std::clock_t time = std::clock() - start;
        EXPECT_EQ(shell.point_count(), has_normals ? 3 * triangles : is_fan ? 1 + triangles : 2 * triangles);
        return time;
    };
    for (const bool has_normals : {false, true}) {
        const std::clock_t strip = merge(false, has_normals), fan = merge(true, has_normals);
        EXPECT_LT(fan, 10 * strip) << (has_normals ? "with normals" : "without normals");
    }
}

TEST(FaceList, rejectsTooManyNumbers)
{
    BArray<char> packed;
    const std::size_t size = std::size_t(max_face_list_length) + 2; // one byte each, after the number of bits
    ASSERT_TRUE(packed.reserve(size));
    packed.set_size(size);
    packed[0] = 8;
    BArray<std::int32_t> faces;
    EXPECT_FALSE(trivial_decompress_faces(packed, false, faces));
}

TEST(Shell, dropsFacesThatCollapseWhenPointsAreMerged)
{
    for (const double tolerance : {0.2, -1.0}) { // negative: relative to the shortest edge
        TK_Shell shell;
        const float points[] = {0, 0, 0, 2, 0, 0, 2, 2, 0, 2.01f, 2, 0, 0, 2, 0, 9, 9, 9};
        const std::int32_t faces[] = {5, 0, 1, 2, 3, 4, 3, 1, 2, 3, -3, 0, 1, 2};
        const float colors[] = {1, 0, 0, 0, 1, 0}, parameters[] = {0, 1, 2, 3, 4, 5};
        const std::int32_t regions[] = {7, 8};
        ASSERT_EQ(shell.set_points(6, points), TK_Ok);
        ASSERT_EQ(shell.set_faces(14, faces), TK_Ok);
        shell.set_face_colors(colors);
        shell.set_face_regions(regions);
        shell.set_vertex_parameters(parameters, 1);
        shell.point_tolerance = tolerance;
        shell.parameter_tolerance = 1;
        shell._optimizeThisShell();
        if (tolerance < 0) {
            EXPECT_EQ(shell.point_count(), 5); // only the unused point was removed
            continue;
        }
        EXPECT_EQ(shell.point_count(), 4);
        EXPECT_EQ(shell.face_count(), 1);
        EXPECT_EQ(shell.face_list[0], 4);
        EXPECT_EQ(shell.face_colors.floats.size(), 3);
        EXPECT_EQ(shell.face_colors.floats[0], 1);
        ASSERT_EQ(shell.face_regions.size(), 1);
        EXPECT_EQ(shell.face_regions[0], 7);
        EXPECT_EQ(shell.vertex_parameters.floats[3], 3); // merged points get the value of the last one
    }
}

}
