// The bounding boxes of entities.
#pragma once

#include "host/api/Entities.h"

namespace host {

// Computes the bounding box of an entity in the coordinates of a view. The matrix maps the drawing to them. Returns
// false if the entity shows nothing.
bool getExtents(const ZqDbEntity& entity, const ZqGeMatrix3d& view, ZqGePoint3d& min, ZqGePoint3d& max);

}
