// A triangle mesh as half-edges, three for each triangle: a half-edge runs from its vertex to the vertex of the next
// one, and its twin is the neighbour's half-edge along the same edge.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace q3dtk::edgebreaker {

constexpr std::int32_t none = -1;

struct HalfEdge {
    std::int32_t start = none; // in a coded mesh, `none` three times makes a triangle that only closes a hole
    std::int32_t twin = none;
};

// For each vertex up to three earlier ones that tell where it lies: i + j - k, or else the first that there is.
using Predictors = std::vector<std::array<std::int32_t, 3>>;

constexpr std::int32_t next(std::int32_t h) { return h % 3 == 2 ? h - 2 : h + 1; }
constexpr std::int32_t prev(std::int32_t h) { return h % 3 == 0 ? h + 2 : h - 1; }

}
