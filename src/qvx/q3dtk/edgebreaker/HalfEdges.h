// A triangle mesh as half-edges, three for each triangle. A half-edge leads from its start to the start of the next
// half-edge in the triangle. Its twin is the half-edge of the neighbouring triangle along the same edge.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace q3dtk::edgebreaker {

constexpr std::int32_t none = -1;

struct HalfEdge {
    // A vertex. In a coded mesh, a triangle that only closes a hole has `none` in all three half-edges.
    std::int32_t start = none;
    std::int32_t twin = none;
};

// For each vertex, up to three earlier vertices i, j and k that predict its position: i + j - k, or else the first one
// that exists.
using Predictors = std::vector<std::array<std::int32_t, 3>>;

constexpr std::int32_t next(std::int32_t h) { return h % 3 == 2 ? h - 2 : h + 1; }
constexpr std::int32_t prev(std::int32_t h) { return h % 3 == 0 ? h + 2 : h - 1; }

}
