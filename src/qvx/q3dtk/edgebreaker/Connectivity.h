// Rebuilds the triangles from the operations.
#pragma once

#include "qvx/q3dtk/edgebreaker/HalfEdges.h"
#include "qvx/q3dtk/edgebreaker/Layout.h"

#include <span>
#include <vector>

namespace q3dtk::edgebreaker {

// Vertices are numbered in the order in which they are created. These include dummies, which only close holes, and
// repeated vertices.
struct Connectivity {
    std::vector<HalfEdge> half_edges;
    Predictors predictors;
};

// Returns false if the operations are not valid.
[[nodiscard]] bool decode_connectivity(std::span<const Op> ops, const SideTable& table, Connectivity& mesh);

}
