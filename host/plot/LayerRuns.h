// Puts what lies on one layer together, so that a PDF with layers needs few objects.
#pragma once

#include "host/plot/DisplayList.h"

namespace host {

// The items in another order that looks the same: whatever covers something else still does. Only where thin lines
// cross, another one may be on top.
ZqArray<DisplayList::Item> gatheredByLayer(const DisplayList& page);

}
