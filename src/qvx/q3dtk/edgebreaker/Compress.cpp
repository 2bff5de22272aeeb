#include "qvx/q3dtk/FloatCodec.h"
#include "qvx/q3dtk/edgebreaker/Edgebreaker.h"
#include "qvx/q3dtk/edgebreaker/Polygon.h"
#include "qvx/q3dtk/edgebreaker/Traversal.h"
#include "qvx/q3dtk/edgebreaker/Vertices.h"

#include <algorithm>
#include <new>

namespace q3dtk {

using namespace edgebreaker;

namespace {

// Most vertices per point that a shell may have after it was cut open and its holes were closed.
constexpr float max_vertices_per_point = 1.5f;
// A shell is compressed only if more than 30 % of its points belong to several triangles. The ratio is 0.2, because it
// refers to the largest number of vertices, which is 1.5 per point.
constexpr float min_shared_ratio = 0.2f;
// The index of a half-edge has 32 bits, and closing holes can add three triangles for each triangle.
constexpr std::size_t max_triangles = INT32_MAX / 12;

constexpr std::int8_t scheme(int version) { return version >= 906 ? 2 : version >= 651 ? 1 : 0; }

struct Triangles {
    std::vector<HalfEdge> half_edges;  // their starts are points
    std::vector<std::int32_t> origins; // the original face of each triangle
    std::vector<Strip> strips;
};

// Returns false if a face has a hole, a point that does not exist, or a shape that cannot be cut into triangles.
bool find_triangles(const EdgebreakerInput& shell, Triangles& triangles)
{
    std::int32_t face = 0;
    bool whole_strips = true;
    const auto add = [&](std::int32_t a, std::int32_t b, std::int32_t c) {
        if (a == b || b == c || c == a) return false;
        triangles.half_edges.insert(triangles.half_edges.end(), {{a, none}, {b, none}, {c, none}});
        triangles.origins.push_back(face);
        return true;
    };
    std::vector<std::int32_t> corners;
    for (std::size_t at = 0; at < shell.faces.size();) {
        const std::int32_t count = shell.faces[at++];
        if (count < 0 || std::size_t(count) > shell.faces.size() - at) return false;
        const std::span<const std::int32_t> points = shell.faces.subspan(at, count);
        at += count;
        for (const std::int32_t point : points)
            if (point < 0 || point >= shell.point_count) return false;
        if (shell.strips && count > 2) triangles.strips.push_back({std::int32_t(triangles.half_edges.size()), count});
        if (shell.strips) {
            for (std::int32_t i = 2; i < count; ++i, ++face)
                whole_strips &= add(points[i - 2 + i % 2], points[i - 1 - i % 2], points[i]);
        } else {
            corners.clear();
            if (!cut_polygon(shell.positions, points, corners)) return false;
            for (std::size_t i = 0; i < corners.size(); i += 3)
                add(corners[i], corners[i + 1], corners[i + 2]);
            ++face;
        }
    }
    if (!whole_strips) triangles.strips.clear();
    return triangles.origins.size() <= max_triangles;
}

// Compression needs points that several triangles share. Otherwise the block is no shorter than plain faces.
bool is_worth_compressing(const Triangles& triangles, std::int32_t point_count)
{
    std::vector<char> uses(point_count);
    std::int32_t shared = 0;
    for (const HalfEdge& h : triangles.half_edges)
        if (uses[h.start] < 2 && ++uses[h.start] == 2) ++shared;
    return float(shared) > min_shared_ratio * float(std::int32_t(point_count * max_vertices_per_point));
}

// A surface as readers will rebuild it.
struct Coded {
    std::vector<HalfEdge> mesh;       // triangles in the order of the operations
    std::vector<std::int32_t> places; // for each half-edge of the surface, its index in `mesh`
    std::vector<std::int32_t> points; // the point of each vertex
    Predictors predictors;            // without those of dummies, but with those of repeated vertices
    SideTable table;
};

// Puts the triangles and vertices into the order in which readers create them.
Coded renumber(const Surface& surface, const Traversal& traversal, std::int32_t point_count)
{
    Coded coded;
    std::vector<std::int32_t> of_points(point_count, none), of_vertices(surface.points.size());
    for (std::size_t i = 0; i < traversal.vertices.size(); ++i) {
        const std::int32_t vertex = traversal.vertices[i], point = surface.points[vertex], place = std::int32_t(i);
        if (point == none) {
            coded.table.dummies.push_back(place);
            of_vertices[vertex] = none;
            continue;
        }
        if (of_points[point] == none) {
            of_points[point] = std::int32_t(coded.points.size());
            coded.points.push_back(point);
        } else {
            coded.table.repeats.push_back({place, of_points[point]});
        }
        of_vertices[vertex] = of_points[point];
        coded.predictors.push_back(traversal.predictors[i]);
        for (std::int32_t& earlier : coded.predictors.back())
            if (earlier != none) earlier = of_vertices[earlier];
    }

    coded.places.resize(surface.half_edges.size());
    std::int32_t place = 0;
    for (const std::int32_t gate : traversal.gates)
        for (const std::int32_t h : {gate, next(gate), prev(gate)})
            coded.places[h] = place++;
    coded.mesh.reserve(surface.half_edges.size());
    for (const std::int32_t gate : traversal.gates) {
        const std::int32_t sides[] = {gate, next(gate), prev(gate)};
        const bool closes_hole = std::any_of(std::begin(sides), std::end(sides),
            [&](std::int32_t h) { return of_vertices[surface.half_edges[h].start] == none; });
        for (const std::int32_t h : sides) {
            const auto [start, twin] = surface.half_edges[h];
            coded.mesh.push_back({closes_hole ? none : of_vertices[start], twin == none ? none : coded.places[twin]});
        }
    }
    return coded;
}

// Makes the face list that readers will get, and finds the original face of each triangle.
void list_faces(const Coded& coded, const Traversal& traversal, Triangles& triangles, EdgebreakerBlock& block)
{
    std::vector<Strip>& strips = triangles.strips;
    std::sort(strips.begin(), strips.end(),
        [&](const Strip& a, const Strip& b) { return coded.places[a.place] < coded.places[b.place]; });
    for (Strip& strip : strips) {
        const auto first = triangles.origins.begin() + strip.place / 3;
        block.origins.insert(block.origins.end(), first, first + strip.vertex_count - 2);
        strip.place = coded.places[strip.place];
    }
    block.faces = join_strips(coded.mesh, strips);
    block.strips = !block.faces.empty();
    if (block.strips) return;

    strips.clear();
    block.origins.clear();
    block.faces.reserve(4 * traversal.gates.size());
    for (std::size_t i = 0; i < traversal.gates.size(); ++i) {
        const HalfEdge* const side = &coded.mesh[3 * i];
        if (side->start == none) continue;
        block.faces.insert(block.faces.end(), {3, side[0].start, side[1].start, side[2].start});
        block.origins.push_back(triangles.origins[traversal.gates[i] / 3]);
    }
}

std::vector<float> gather(std::span<const float> values, std::span<const std::int32_t> points)
{
    std::vector<float> gathered;
    if (values.empty()) return gathered;
    gathered.reserve(3 * points.size());
    for (const std::int32_t point : points)
        gathered.insert(gathered.end(), &values[3 * std::size_t(point)], &values[3 * std::size_t(point)] + 3);
    return gathered;
}

// Quantises the points and normals that are stored. The side table gets their boxes and numbers of bits.
Vertices code_vertices(const EdgebreakerInput& shell, Coded& coded)
{
    Vertices vertices;
    SideTable& table = coded.table;
    if (!shell.points.empty()) {
        const std::vector<float> points = gather(shell.points, coded.points);
        if (shell.bounding.empty()) find_bounding(points, 3, {}, table.bounding.emplace());
        table.point_bits.fill(shell.point_bits);
        vertices.points = to_codes(points, table.bounding ? *table.bounding : shell.bounding, shell.point_bits);
    }
    if (!shell.normals.empty()) {
        // Readers up to version 1024 need a box even without points.
        if (shell.version <= 1024 && shell.points.empty() && shell.bounding.empty()) table.bounding = unit_box;
        table.normal_bits.fill(shell.normal_bits);
        vertices.normals = to_codes(gather(shell.normals, coded.points), unit_box, shell.normal_bits);
    }
    return vertices;
}

std::size_t write_block(const EdgebreakerInput& shell, const Coded& coded, std::span<const Op> ops,
    const Vertices& vertices, std::span<std::uint8_t> workspace)
{
    const bool has_points = !vertices.points.empty(), has_normals = !vertices.normals.empty();
    Header header{};
    header.scheme = scheme(shell.version);
    header.vertex_count = std::int32_t(coded.points.size());
    BlockWriter writer(workspace, header);
    header.op_count = writer.add(ops);
    header.side_table_size = writer.add(coded.table);
    if (header.scheme == 2) {
        header.points_scheme = has_points ? 3 : 0;
        header.normals_scheme = has_normals ? 3 : 0;
        header.points_size = writer.add(write_vertices(vertices, coded.mesh, coded.points.size(), writer.rest()));
        header.normals_size = has_normals ? header.points_size : 0;
    } else {
        const bool escapes = shell.version > 600;
        header.points_scheme = has_points && escapes;
        header.points_size = writer.add(write_old_codes(vertices.points, escapes, coded.predictors, writer.rest()));
        header.normals_size = writer.add(write_old_codes(vertices.normals, true, coded.predictors, writer.rest()));
    }
    return writer.finish(header);
}

// Old streams allow fewer bits, and have no normals before version 651.
bool can_quantize(const EdgebreakerInput& shell)
{
    const int max_bits = shell.version >= 1000 ? 31 : shell.version > 600 ? 16 : 14;
    const auto fits = [&](int bits) { return bits >= 1 && bits <= max_bits; };
    return (shell.points.empty() || fits(shell.point_bits)) &&
        (shell.normals.empty() || (fits(shell.normal_bits) && shell.version >= 651));
}

std::optional<EdgebreakerBlock> compress(const EdgebreakerInput& shell, std::span<std::uint8_t> workspace)
{
    Triangles triangles;
    if (!can_quantize(shell) || !find_triangles(shell, triangles) ||
        !is_worth_compressing(triangles, shell.point_count))
        return {};
    Surface surface;
    const bool uncut = make_surface(std::move(triangles.half_edges), shell.point_count, surface);
    if (!uncut || scheme(shell.version) < 2) triangles.strips.clear();
    Traversal traversal;
    traverse(surface, traversal);
    if (float(surface.points.size()) > max_vertices_per_point * float(shell.point_count)) return {};

    EdgebreakerBlock block;
    Coded coded = renumber(surface, traversal, shell.point_count);
    list_faces(coded, traversal, triangles, block);
    Vertices vertices = code_vertices(shell, coded);
    vertices.strips = std::move(triangles.strips);
    block.size = write_block(shell, coded, traversal.ops, vertices, workspace);
    if (block.size == 0) return {};
    block.points = std::move(coded.points);
    return block;
}

}

std::optional<EdgebreakerBlock> edgebreaker_compress(const EdgebreakerInput& shell, std::span<std::uint8_t> workspace)
{
    try {
        return compress(shell, workspace);
    } catch (const std::bad_alloc&) {
        return {};
    }
}

}
