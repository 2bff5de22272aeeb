// From the operations back to the triangles.
#pragma once

#include "qvx/q3dtk/edgebreaker/HalfEdges.h"
#include "qvx/q3dtk/edgebreaker/Layout.h"

#include <array>
#include <span>
#include <vector>

namespace edgebreaker {

// Vertices are numbered as they come up, those that only close holes and those that appear once more included.
struct Connectivity {
    std::vector<HalfEdge> half_edges;
    // For each vertex up to three earlier ones that tell where it lies; see predict_from_triple.
    std::vector<std::array<int32_t, 3>> predictors;
};

// False when the operations don't make triangles.
[[nodiscard]] bool decode_connectivity(std::span<const Op> ops, const SideTable& table, Connectivity& mesh);

}
