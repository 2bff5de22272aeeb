// Finds vertices of a shell that can be merged.
#pragma once

#include "qvx/q3dtk/FaceList.h"

namespace q3dtk {

struct ShellVertices {
    std::span<const float> points;                        // x, y and z of each
    std::span<const float> normals = {}, parameters = {}; // or none
    std::size_t parameter_width = 3;
    // One number per vertex for all its other attributes, as from TK_Polyhedron::vertex_appearances; may be empty.
    // Vertices with different numbers are not merged. A vertex without a face is kept only if its number is not 0.
    std::span<const std::int32_t> appearances = {};
    std::span<const char> is_set[2] = {}; // whether each vertex has a normal, and parameters; empty: all have
};

struct WeldTolerances {
    double point = 0, normal = 0, parameter = 0; // distance, radians, difference of each parameter
};

// Returns an empty face list if no vertex is merged or removed.
Renumbering weld_shell_vertices(const ShellVertices& shell, std::span<const std::int32_t> face_list, bool are_strips,
    const WeldTolerances& tolerances);

}
