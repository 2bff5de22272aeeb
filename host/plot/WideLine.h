// Polylines whose width changes on the way.
#pragma once

#include "host/api/Geometry.h"

namespace host {

struct WideCorner {
    ZqGePoint3d at;
    double before, after; // half the width of what leads there, and of what goes on from there
};

// The areas that such a line covers. Its corners are sharp where the width stays the same.
ZqArray<ZqArray<ZqGePoint3d>> wideLineAreas(const ZqArray<WideCorner>& line, bool closed, const ZqGeVector3d& normal);

}
