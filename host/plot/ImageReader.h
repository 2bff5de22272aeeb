// Reads PNG and JPEG files, and scales them down row by row. So the scan of a large sheet takes no more memory than the
// pixels that are shown of it.
#pragma once

#include "host/plot/Cairo.h"

#include <cstdint>
#include <string>

namespace host {

struct ImageHeader {
    int width = 0, height = 0; // in pixels; 0 when the file is no image, or too large
    int bitsPerPixel = 0;
    bool isPhoto = false; // a JPEG
    int orientation = 1;  // how the camera was held: the Exif number, from 1 to 8

    bool isIncomplete = false; // the file ends too early; unknown until its pixels were read
};
ImageHeader readHeader(const std::string& file);

struct PixelArea { // from the upper left corner
    int left, top, width, height;

    bool operator==(const PixelArea&) const = default;
};

constexpr uint64_t maxPixels = 150'000'000; // in memory: an A0 sheet at 300 dpi

// Reads an area of the file and scales it to this width and height. Each pixel gets the average colour of what it
// covers. If the file has one bit per pixel, each pixel gets one of its two colours. Returns null if the file is
// damaged, or interlaced and too large.
//
// A JPEG that ends too early also counts as damaged, unless isIncomplete is given. Then that is set to true, and the
// missing pixels are grey.
CairoPtr<cairo_surface_t> readPixels(
    const std::string& file, const PixelArea& area, int width, int height, bool* isIncomplete = nullptr);

}
