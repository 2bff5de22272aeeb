// How far entities reach.
#pragma once

#include "host/api/Entities.h"

namespace host {

// The extents as a viewer sees them, whose axes the matrix leads to. False when nothing is seen.
bool getExtents(const ZqDbEntity& entity, const ZqGeMatrix3d& view, ZqGePoint3d& min, ZqGePoint3d& max);

}
