// Encodes images as PNG and JPEG files. The result is empty if that fails.
#pragma once

#include "host/plot/Cairo.h"

#include <string>

namespace host {

std::string pngFile(cairo_surface_t* image);
std::string twoColorPng(cairo_surface_t* image);                // one bit per pixel; empty if there are more colours
std::string jpegFile(cairo_surface_t* image, int quality = 75); // transparent areas become black

}
