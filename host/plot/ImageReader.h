// Reads PNG and JPEG files row by row into as many dots as are wanted, so that the scan of a large sheet takes no more
// memory than what is shown of it.
#pragma once

#include "host/plot/Cairo.h"

#include <cstdint>
#include <string>

namespace host {

struct ImageHeader {
    int width = 0, height = 0; // in dots; 0 when the file is no image, or too large
    int bitsPerPixel = 0;
    bool isPhoto = false; // a JPEG
    int orientation = 1;  // how the camera was held, by the numbers of Exif
};
ImageHeader readHeader(const std::string& file);

struct DotArea { // from the upper left corner
    int left, top, width, height;

    bool operator==(const DotArea&) const = default;
};

constexpr uint64_t mostDots = 150'000'000; // in memory: an A0 sheet with 300 on an inch

// Each dot becomes the average of what it covers. With one bit a dot it has one of the two colours of the file, rather
// the darker one, or thin lines would break. Null when the file is damaged, or too large and interlaced.
CairoPtr<cairo_surface_t> readDots(const std::string& file, const DotArea& area, int width, int height);

}
