// Measures and draws single lines of text. The unit is the height of a capital letter; the text begins at (0, 0), its
// baseline runs along the x axis, and y goes up.
#pragma once

#include "host/plot/DisplayList.h"

#include <cairo.h>

namespace host {

// From the start of the first letter to the start of what would follow, and as high and deep as the letters are.
DisplayList::Rectangle measureText(ZqText text, ZqText font);

void drawText(cairo_t* cairo, ZqText text, ZqText font);

}
