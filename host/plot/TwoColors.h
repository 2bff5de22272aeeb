// Scales down images with two colours, such as scans.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace host {

// Returns which pixels of the smaller image get the darker colour. Thin lines and letters stay whole, and dithered
// photos keep their grey.
//
// `ink` says how much of each pixel is dark, from 0 to 255, row by row. `shareOfOne` is the share of a pixel that a
// single pixel of the file covers.
std::vector<bool> findDarkPixels(const std::vector<uint8_t>& ink, size_t width, double shareOfOne);

}
