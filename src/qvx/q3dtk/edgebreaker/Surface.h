// A shell's triangles, made ready to be traversed.
#pragma once

#include "qvx/q3dtk/edgebreaker/HalfEdges.h"

#include <vector>

namespace q3dtk::edgebreaker {

struct Surface {
    std::vector<HalfEdge> half_edges;
    std::vector<std::int32_t> points; // the point of each vertex; `none` for one that only closes a hole
};

// Takes half-edges that begin at points, without twins. Afterwards every piece is a sphere or has a single boundary,
// which meets no vertex twice, and has no handles: holes are closed by triangles around a new vertex, handles are cut
// open, and what only touches at a point or at an edge of more than two triangles is separated. False when there were
// such edges.
bool make_surface(std::vector<HalfEdge> half_edges, std::int32_t point_count, Surface& surface);

// The half-edge after h on the boundary.
std::int32_t next_on_boundary(const std::vector<HalfEdge>& half_edges, std::int32_t h);

}
