// Measures and draws single lines of text. The unit is the height of a capital letter; the text begins at (0, 0), its
// baseline runs along the x axis, and y goes up.
#pragma once

#include "host/plot/DisplayList.h"

#include <cairo.h>
#include <pango/pango.h>

namespace host {

// From the start of the first letter to the start of what would follow, and as high and deep as the letters are.
DisplayList::Rectangle measureText(ZqText text, ZqText font);

void drawText(cairo_t* cairo, ZqText text, ZqText font);

// The letters themselves, for whoever writes them down. In the units of the line, where y goes down, letters of this
// size have capitals of this height. All of it stays until the next line is laid.
struct LaidLine {
    PangoLayoutLine* line;
    const char* text; // UTF-8, to which the line refers
    double size;
    double capital;
};
LaidLine layText(ZqText text, ZqText font);

}
