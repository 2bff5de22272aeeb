// Cuts polygons into triangles.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace q3dtk::edgebreaker {

// Adds three corners for each triangle, which together cover what the polygon covers: a fan from its first corner where
// that will do, or where there are no points to go by. False when it crosses itself, or is concave with too many corners.
bool cut_polygon(
    std::span<const float> points, std::span<const std::int32_t> corners, std::vector<std::int32_t>& triangles);

}
