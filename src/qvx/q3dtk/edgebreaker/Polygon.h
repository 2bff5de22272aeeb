// Cuts polygons into triangles.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace q3dtk::edgebreaker {

// Appends the triangles of a polygon, each as three corners. They form a fan around the first corner if that covers the
// polygon, or if `points` is empty. Returns false if the polygon crosses itself, or is concave and has too many
// corners.
bool cut_polygon(
    std::span<const float> points, std::span<const std::int32_t> corners, std::vector<std::int32_t>& triangles);

}
