// Prepares the triangles of a shell for the traversal.
#pragma once

#include "qvx/q3dtk/edgebreaker/HalfEdges.h"

#include <vector>

namespace q3dtk::edgebreaker {

struct Surface {
    std::vector<HalfEdge> half_edges;
    std::vector<std::int32_t> points; // the point of each vertex; `none` for one that only closes a hole
};

// Builds a surface from half-edges without twins, whose starts are points. Each connected piece of the surface is
// closed like a sphere or has a single boundary, which visits no vertex twice. For this, the function closes holes with
// triangles around a new vertex, cuts handles open, and separates triangles that only meet in a point or at an edge of
// more than two triangles. Returns false if there were such edges, unless all triangles run along them in the same
// direction.
bool make_surface(std::vector<HalfEdge> half_edges, std::int32_t point_count, Surface& surface);

std::int32_t next_on_boundary(const std::vector<HalfEdge>& half_edges, std::int32_t h);

}
