#include "qvx/q3dtk/edgebreaker/Connectivity.h"
#include "qvx/q3dtk/edgebreaker/Edgebreaker.h"
#include "qvx/q3dtk/edgebreaker/Layout.h"
#include "qvx/q3dtk/edgebreaker/Vertices.h"

#include <new>

namespace q3dtk {

using namespace edgebreaker;

namespace {

// Returns the final index of each vertex that the triangles created: `none` for dummies, and the index of the original
// for repeated ones. Returns an empty list if the header has another number of vertices.
std::vector<std::int32_t> number_vertices(std::size_t created, const Block& block)
{
    constexpr std::int32_t open = -2;
    std::vector<std::int32_t> numbers(created, open);
    const auto set = [&](std::int32_t place, std::int32_t number) {
        const bool exists = place >= 0 && std::size_t(place) < created;
        if (exists) numbers[place] = number;
        return exists;
    };
    for (const std::int32_t dummy : block.side_table.dummies)
        if (!set(dummy, none)) return {};
    for (const auto& [place, vertex] : block.side_table.repeats)
        if (vertex < 0 || vertex >= block.header.vertex_count || !set(place, vertex)) return {};
    std::int32_t count = 0;
    for (std::int32_t& number : numbers)
        if (number == open) number = count++;
    return count == block.header.vertex_count ? numbers : std::vector<std::int32_t>();
}

// Reads the vertices of schemes 0 and 1. First it removes the predictors of dummies, but not those of repeated
// vertices. All vertices after a repeated one therefore use the predictors of an earlier vertex. Writers do the same.
bool read_old_vertices(
    const Block& block, std::span<const std::int32_t> numbers, Predictors& predictors, Vertices& vertices)
{
    std::size_t kept = 0;
    for (std::size_t i = 0; i < predictors.size(); ++i) {
        if (numbers[i] == none) continue;
        predictors[kept] = predictors[i];
        for (std::int32_t& p : predictors[kept])
            if (p != none) p = numbers[p];
        ++kept;
    }
    const auto read = [&](std::span<const std::uint8_t> section, bool escapes, std::vector<Codes>& codes) {
        if (section.empty()) return true;
        codes.resize(block.header.vertex_count);
        return read_old_codes(section, escapes, predictors, codes);
    };
    return read(block.points, block.header.points_scheme != 0, vertices.points) &&
        read(block.normals, true, vertices.normals);
}

std::optional<EdgebreakerShell> decompress(std::span<const std::uint8_t> bytes, std::span<const float> bounding)
{
    const std::optional<Block> block = read_block(bytes);
    if (!block) return {};
    EdgebreakerShell shell;
    if (block->ops.empty()) return shell;

    Connectivity mesh;
    if (!decode_connectivity(block->ops, block->side_table, mesh)) return {};
    const std::vector<std::int32_t> numbers = number_vertices(mesh.predictors.size(), *block);
    if (numbers.empty()) return {};
    shell.vertex_count = block->header.vertex_count;
    shell.faces.reserve(4 * block->ops.size());
    for (std::size_t h = 0; h < mesh.half_edges.size(); h += 3) {
        HalfEdge* const side = &mesh.half_edges[h];
        const std::int32_t a = numbers[side[0].start], b = numbers[side[1].start], c = numbers[side[2].start];
        const bool face = a != none && b != none && c != none;
        side[0].start = face ? a : none;
        side[1].start = face ? b : none;
        side[2].start = face ? c : none;
        if (face) shell.faces.insert(shell.faces.end(), {3, a, b, c});
    }

    Vertices vertices;
    if (block->header.scheme < 2) {
        if (!read_old_vertices(*block, numbers, mesh.predictors, vertices)) return {};
    } else if (!block->points.empty()) {
        if (!read_vertices(*block, mesh.half_edges, vertices)) return {};
    }
    if (!vertices.points.empty()) {
        const SideTable& table = block->side_table;
        if (table.bounding) bounding = *table.bounding;
        if (bounding.empty()) return {};
        shell.points = from_codes(vertices.points, bounding, table.point_bits);
    }
    shell.normals = from_codes(vertices.normals, unit_box, block->side_table.normal_bits);
    std::vector<std::int32_t> strips = join_strips(mesh.half_edges, vertices.strips);
    shell.strips = !strips.empty();
    if (shell.strips) shell.faces = std::move(strips);
    return shell;
}

}

std::optional<EdgebreakerShell> edgebreaker_decompress(
    std::span<const std::uint8_t> block, std::span<const float> bounding)
{
    try {
        return decompress(block, bounding);
    } catch (const std::bad_alloc&) {
        return {};
    }
}

}
