// Makes files of images. They are empty when that cannot be done.
#pragma once

#include "host/plot/Cairo.h"

#include <string>

namespace host {

std::string pngFile(cairo_surface_t* image);
std::string twoColorPng(cairo_surface_t* image);                // one bit a dot; empty when it has more colours
std::string jpegFile(cairo_surface_t* image, int quality = 75); // where it is transparent, black shows

}
