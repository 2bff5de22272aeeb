// Shows image files: PNG and JPEG.
#pragma once

#include "host/plot/Cairo.h"
#include "host/plot/DisplayList.h"

namespace host {

// Fills the square from (0, 0) to (1, 1), which is so many millimetres wide and high on paper. What cannot be read as
// an image leaves it empty.
void drawImage(cairo_t* cairo, const DisplayList& page, ZqText path, double width, double height, double opacity);

}
