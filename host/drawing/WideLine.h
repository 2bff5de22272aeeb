// Computes the area that a polyline with a width covers, in the polyline's own plane.
#pragma once

#include "host/api/Entities.h"

namespace host {

inline constexpr double maxTipLength = 10; // in half widths; sharper corners are cut off, as viewers do it

struct WideCorner {
    ZqGePoint2d at;
    ZqGePoint2d before, after; // offsets to the left edges of the segment that ends here, and of the next one
};

// Arcs become chords, along which the width changes evenly. A closed line doesn't repeat its first corner.
ZqArray<WideCorner> cornersOf(const ZqDbPolyline& line, double deviation);

// The boundary of the area: one outline, or two if the line is closed.
ZqArray<ZqArray<ZqGePoint2d>> edgesOf(const ZqArray<WideCorner>& line, bool closed);

// The boundary as a single outline, which may cross itself. Fill it with the nonzero winding rule.
ZqArray<ZqGePoint2d> outlineOf(const ZqArray<WideCorner>& line, bool closed);

}
