// From the operations back to the triangles.
#pragma once

#include "qvx/q3dtk/edgebreaker/HalfEdges.h"
#include "qvx/q3dtk/edgebreaker/Layout.h"

#include <span>
#include <vector>

namespace q3dtk::edgebreaker {

// Vertices are numbered as they come up, those that only close holes and those that appear once more included.
struct Connectivity {
    std::vector<HalfEdge> half_edges;
    Predictors predictors;
};

// False when the operations don't make triangles.
[[nodiscard]] bool decode_connectivity(std::span<const Op> ops, const SideTable& table, Connectivity& mesh);

}
