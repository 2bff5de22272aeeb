// Writes and reads quantised points and normals. Only their differences from a predicted value are stored.
#pragma once

#include "qvx/q3dtk/edgebreaker/HalfEdges.h"
#include "qvx/q3dtk/edgebreaker/Layout.h"

#include <array>
#include <span>
#include <vector>

namespace q3dtk::edgebreaker {

// A quantised point or normal. Unsigned, because predictions may wrap around.
using Codes = std::array<std::uint32_t, 3>;

// Convert floats, three for each vertex, to codes with a given number of bits within a box, and back.
constexpr std::array<float, 6> unit_box = {-1, -1, -1, 1, 1, 1}; // the box of normals
std::vector<Codes> to_codes(std::span<const float> values, std::span<const float> box, int bits);
std::vector<float> from_codes(
    std::span<const Codes> codes, std::span<const float> box, const std::array<std::int32_t, 3>& bits);

// A strip of triangles. `place` is the index of its first half-edge in the mesh.
struct Strip {
    std::int32_t place, vertex_count;
};

// The vertex section of scheme 2. Each of the three lists can be empty.
struct Vertices {
    std::vector<Codes> points, normals;
    std::vector<Strip> strips;
};
[[nodiscard]] bool read_vertices(const Block& block, std::span<const HalfEdge> mesh, Vertices& vertices);
std::size_t write_vertices(
    const Vertices& vertices, std::span<const HalfEdge> mesh, std::size_t vertex_count, std::span<std::uint8_t> to);

// Converts strips to a face list. Returns an empty list if they do not cover the whole mesh, or cross an edge that was
// cut.
std::vector<std::int32_t> join_strips(std::span<const HalfEdge> mesh, std::span<const Strip> strips);

// The points or normals in schemes 0 and 1, where each vertex has predictors. Without escapes, every number takes 16
// bits.
[[nodiscard]] bool read_old_codes(
    std::span<const std::uint8_t> section, bool escapes, const Predictors& predictors, std::vector<Codes>& codes);
std::size_t write_old_codes(
    const std::vector<Codes>& codes, bool escapes, const Predictors& predictors, std::span<std::uint8_t> to);

}
