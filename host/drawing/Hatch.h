// How much there is to draw in a hatch.
#pragma once

#include "host/api/Entities.h"

namespace host {

double strokesOf(const ZqDbHatch& hatch); // about so many

}
