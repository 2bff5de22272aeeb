// Compresses the triangles of a shell into one short block, optionally with its points and normals.
// docs/compressed-shells.md describes the block.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace q3dtk {

struct EdgebreakerShell {
    std::int32_t vertex_count = 0;
    std::vector<std::int32_t> faces; // triangles or strips, each as a number of vertices and then the vertices
    bool strips = false;
    std::vector<float> points, normals; // three per vertex; empty if the block does not contain them
};

// Returns nothing if the block is damaged. `bounding` is the box of the quantised points, for blocks without a box of
// their own: minimum x, y and z, then the maximum.
std::optional<EdgebreakerShell> edgebreaker_decompress(
    std::span<const std::uint8_t> block, std::span<const float> bounding = {});

struct EdgebreakerInput {
    std::int32_t point_count = 0;
    std::span<const std::int32_t> faces; // as above, but also polygons; no holes
    bool strips = false;
    std::span<const float> points = {}, normals = {}; // three per point; empty: not stored
    int point_bits = 11, normal_bits = 11;            // per axis
    std::span<const float> bounding = {};  // the box that readers will pass; empty: it is stored in the block
    int version = 1555;                    // of the stream
    std::span<const float> positions = {}; // of all points, for cutting concave faces; empty: all are convex
};

struct EdgebreakerBlock {
    std::size_t size = 0;
    std::vector<std::int32_t> points; // the original point of each vertex in the block
    std::vector<std::int32_t> faces;  // as readers will get them
    bool strips = false;
    std::vector<std::int32_t> origins; // the original face of each triangle in the block
};

// Writes the block to the workspace. Returns nothing if the shell cannot be compressed, if that is not worth it, or if
// the block does not fit. The shell must then be stored in another form.
std::optional<EdgebreakerBlock> edgebreaker_compress(const EdgebreakerInput& shell, std::span<std::uint8_t> workspace);

}
