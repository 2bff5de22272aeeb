// Draws the items of a page with cairo.
#pragma once

#include "host/plot/Cairo.h"
#include "host/plot/DisplayList.h"

#include <functional>
#include <span>

namespace host {

// The origin must be in the lower left corner of the paper, and the unit a millimetre. Set `blends` to false for
// PostScript, which cannot blend colours: cairo would turn the whole page into an image. onLayer is called before the
// first item, and whenever the layer changes.
void drawItems(cairo_t* cairo, const DisplayList& page, std::span<const DisplayList::Item> items, bool blends,
    const std::function<void(int layer)>& onLayer = {});

}
