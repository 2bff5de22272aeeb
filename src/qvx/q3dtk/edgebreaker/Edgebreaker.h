// A shell's triangles, and if wanted its points and normals, as one short block. Both directions take plain arrays and
// keep nothing between two calls.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

struct EdgebreakerShell {
    int32_t vertex_count = 0;
    std::vector<int32_t> faces; // each a count and so many vertices: triangles, or strips of triangles
    bool strips = false;
    std::vector<float> points, normals; // three for each vertex, or none when they don't travel in the block
};

// Nothing when the block is damaged. Quantised points that come without a box are measured in `bounding`: the least x,
// y and z, then the greatest.
std::optional<EdgebreakerShell> edgebreaker_decompress(
    std::span<const uint8_t> block, std::span<const float> bounding = {});
