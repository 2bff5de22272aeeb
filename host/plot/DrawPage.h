// Draws items of a page, with the origin in the lower left corner of the paper and millimetres as unit.
#pragma once

#include "host/plot/Cairo.h"
#include "host/plot/DisplayList.h"

#include <functional>
#include <span>

namespace host {

// A device that doesn't blend, as PostScript, gets no groups and no colours that multiply: they would make an image of
// the whole page. Whoever wants to hears of each layer before something is drawn on it.
void drawItems(cairo_t* cairo, const DisplayList& page, std::span<const DisplayList::Item> items, bool blends,
    const std::function<void(int layer)>& onLayer = {});

}
