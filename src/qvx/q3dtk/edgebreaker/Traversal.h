// Takes a surface apart, triangle by triangle.
#pragma once

#include "qvx/q3dtk/edgebreaker/Layout.h"
#include "qvx/q3dtk/edgebreaker/Surface.h"

#include <vector>

namespace q3dtk::edgebreaker {

struct Traversal {
    std::vector<Op> ops;
    std::vector<std::int32_t> gates;    // the half-edge through which each triangle was entered
    std::vector<std::int32_t> vertices; // in the order in which readers create them
    Predictors predictors;
};

// Cuts spheres open on the way.
void traverse(Surface& surface, Traversal& traversal);

}
