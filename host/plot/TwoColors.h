// Scales down images with two colours, such as scans.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace host {

// Returns which pixels of the smaller image get the colour of the ink. Thin lines and letters stay whole, and dithered
// photos keep their grey.
//
// `ink` says how much of each pixel has that colour, from 0 to 255, row by row. `shareOfOne` is the share of a pixel
// that a single pixel of the file covers.
std::vector<bool> findInkedPixels(const std::vector<uint8_t>& ink, size_t width, double shareOfOne);

}
