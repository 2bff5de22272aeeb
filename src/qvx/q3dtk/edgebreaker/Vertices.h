// Points and normals as whole numbers, of which only the difference to a prediction travels.
#pragma once

#include "qvx/q3dtk/edgebreaker/HalfEdges.h"
#include "qvx/q3dtk/edgebreaker/Layout.h"

#include <array>
#include <span>
#include <vector>

namespace edgebreaker {

// A quantised point or normal. Unsigned, because predictions may wrap around.
using Codes = std::array<uint32_t, 3>;

// What the vertex section of scheme 2 holds. Normals and strips may be missing, and points too.
struct Vertices {
    std::vector<Codes> points, normals;
    std::vector<int32_t> strips; // as in a face list
};
[[nodiscard]] bool read_vertices(const Block& block, std::span<const HalfEdge> mesh, Vertices& vertices);

// A section of schemes 0 and 1, where each vertex is predicted from up to three earlier ones. Without escapes, every
// number takes 16 bits.
[[nodiscard]] bool read_old_codes(std::span<const uint8_t> section, bool escapes,
    std::span<const std::array<int32_t, 3>> predictors, std::vector<Codes>& codes);

}
