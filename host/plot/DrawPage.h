// Draws items of a page, with the origin in the lower left corner of the paper and millimetres as unit.
#pragma once

#include "host/plot/Cairo.h"
#include "host/plot/DisplayList.h"

#include <functional>
#include <span>

namespace host {

// Some devices know no transparency: there, colours are thinned with the white of the paper instead. Whoever wants to
// hears of each layer before something is drawn on it.
void drawItems(cairo_t* cairo, const DisplayList& page, std::span<const DisplayList::Item> items, bool transparency,
    const std::function<void(int layer)>& onLayer = {});

}
