// Groups the items of a page by layer, so that a PDF with layers needs few objects.
#pragma once

#include "host/plot/DisplayList.h"

namespace host {

// Returns the items in an order that looks the same: an item that covers another one still does.
ZqArray<DisplayList::Item> groupedByLayer(const DisplayList& page);

}
