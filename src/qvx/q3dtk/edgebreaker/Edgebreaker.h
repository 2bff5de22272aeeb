// A shell's triangles, and if wanted its points and normals, as one short block. Both directions take plain arrays and
// keep nothing between two calls.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace q3dtk {

struct EdgebreakerShell {
    std::int32_t vertex_count = 0;
    std::vector<std::int32_t> faces; // each a count and so many vertices: triangles, or strips of triangles
    bool strips = false;
    std::vector<float> points, normals; // three for each vertex, or none when they don't travel in the block
};

// Nothing when the block is damaged. Quantised points that come without a box are measured in `bounding`: the least x,
// y and z, then the greatest.
std::optional<EdgebreakerShell> edgebreaker_decompress(
    std::span<const std::uint8_t> block, std::span<const float> bounding = {});

struct EdgebreakerInput {
    std::int32_t point_count = 0;
    std::span<const std::int32_t> faces; // as above, in any number of vertices and without holes
    bool strips = false;
    std::span<const float> points = {}, normals = {}; // three for each point; what is empty does not travel
    int point_bits = 11, normal_bits = 11;            // for each axis
    std::span<const float> bounding = {};             // the box that readers will give edgebreaker_decompress, if any
    int version = 1555;                               // the stream's
    std::span<const float> positions = {}; // of the points, also if they don't travel; without them, faces are convex
};

struct EdgebreakerBlock {
    std::size_t size = 0;
    std::vector<std::int32_t> points; // for each vertex of the block, the point that it was
    std::vector<std::int32_t> faces;  // as readers get them
    bool strips = false;
    std::vector<std::int32_t> origins; // for each triangle of it, the face that it was part of
};

// Writes the block into the workspace. Nothing when the shell is not worth it or its block does not fit; it has to
// travel in another form then.
std::optional<EdgebreakerBlock> edgebreaker_compress(const EdgebreakerInput& shell, std::span<std::uint8_t> workspace);

}
