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

    // Only for images with one bit per pixel: the lighter colour, or 0 if it is transparent, and the darker one. Both
    // are pixels in cairo's format. If any of them is translucent, the image counts as one with many colours.
    uint32_t paper = 0, ink = 0;
    bool hasTwoColors() const { return ink != 0; }

    bool isIncomplete = false; // the file ends too early; unknown until its pixels were read
};
ImageHeader readHeader(const std::string& file);

struct PixelArea { // from the upper left corner
    int left, top, width, height;

    bool operator==(const PixelArea&) const = default;
};

// In memory: an A0 sheet at 300 dpi. Images with two colours may have as many pixels as their files.
constexpr uint64_t maxPixels = 150'000'000;

// Reads an area of the file and scales it to this width and height. Each pixel gets the average colour of what it
// covers. Returns null if the file is damaged, or interlaced and too large.
//
// A JPEG that ends too early also counts as damaged, unless isIncomplete is given. Then that is set to true, and the
// missing pixels are grey.
CairoPtr<cairo_surface_t> readPixels(
    const std::string& file, const PixelArea& area, int width, int height, bool* isIncomplete = nullptr);

// The same for images with two colours. The surface has the format CAIRO_FORMAT_A1, and the pixels with ink are set.
CairoPtr<cairo_surface_t> readInk(const std::string& file, const PixelArea& area, int width, int height);

}
