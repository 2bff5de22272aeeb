// Estimates how many strokes it takes to draw a hatch.
#pragma once

#include "host/api/Entities.h"

namespace host {

double strokesOf(const ZqDbHatch& hatch);

}
