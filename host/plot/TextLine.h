// Measures and draws single lines of text. The unit is the height of a capital letter; the text begins at (0, 0), its
// baseline runs along the x axis, and y goes up.
#pragma once

#include "host/plot/DisplayList.h"

#include <cairo.h>
#include <pango/pango.h>

namespace host {

// The box of a line. It ends where the next letter would start, and is as high and deep as the letters are.
DisplayList::Rectangle measureText(ZqText text, ZqText font);

void drawText(cairo_t* cairo, ZqText text, ZqText font);

// A line as glyphs, for formats that store texts as such. Valid only until the next text is measured or drawn. In the
// line, y goes down.
struct LaidOutLine {
    PangoLayoutLine* line;
    const char* text; // UTF-8, to which the line refers
    double size;      // the font size, in units of the line
    double capital;   // the height of a capital letter, in the same units
};
LaidOutLine layOutText(ZqText text, ZqText font);

}
