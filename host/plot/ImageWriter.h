// Encodes images as PNG and JPEG files. The result is empty if that fails.
#pragma once

#include "host/plot/Cairo.h"

#include <cstdint>
#include <string>

namespace host {

std::string pngFile(cairo_surface_t* image);
std::string greyPng(cairo_surface_t* image); // smaller than pngFile(), but only for opaque images without colours
std::string jpegFile(cairo_surface_t* image, int quality = 75); // transparent areas become black

// For images of the format CAIRO_FORMAT_A1. The colours are pixels in cairo's format; `ink` is that of the set pixels.
std::string twoColorPng(cairo_surface_t* image, uint32_t paper, uint32_t ink);

}
