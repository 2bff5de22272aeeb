// Finds the vertices of a shell that can become one.
#pragma once

#include "qvx/q3dtk/FaceList.h"

namespace q3dtk {

struct ShellVertices {
    std::span<const float> points;                        // x, y and z of each
    std::span<const float> normals = {}, parameters = {}; // or none
    std::size_t parameter_width = 3;
    // A number for all else that each vertex carries, the same for the same; or none. Vertices stay apart where it
    // differs, and those without a face stay where it is not 0.
    std::span<const std::int32_t> looks = {};
    std::span<const char> carried[2] = {}; // whether each has a normal, and parameters; empty when all have
};

struct WeldTolerances {
    double point = 0, normal = 0, parameter = 0; // distance, radians, difference of each parameter
};

Renumbering weld_shell_vertices(const ShellVertices& shell, std::span<const std::int32_t> face_list, bool are_strips,
    const WeldTolerances& tolerances);

}
