// Polylines with a width: the area that they cover, in the plane that they are given in.
#pragma once

#include "host/api/Entities.h"

namespace host {

inline constexpr double longestTip = 10; // half widths; a sharper corner is cut, as viewers do it

struct WideCorner {
    ZqGePoint2d at;
    ZqGePoint2d before, after; // from there to the left edge: of what leads there, and of what goes on
};

// The corners lie in the line's own plane. Arcs become chords, along which the width changes evenly. A closed line does
// not repeat its first corner.
ZqArray<WideCorner> cornersOf(const ZqDbPolyline& line, double deviation);

// The edges of that area: one way all around it, or two where the line is closed.
ZqArray<ZqArray<ZqGePoint2d>> edgesOf(const ZqArray<WideCorner>& line, bool closed);

// The same as one way. Covered is all that the outline winds around. It may cross itself.
ZqArray<ZqGePoint2d> outlineOf(const ZqArray<WideCorner>& line, bool closed);

}
