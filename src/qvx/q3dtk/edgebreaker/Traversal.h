// Visits a surface triangle by triangle, and records the operations from which readers rebuild it.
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

// Changes the surface: closed pieces are cut open.
void traverse(Surface& surface, Traversal& traversal);

}
