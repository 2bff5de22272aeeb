// The plane of a flat entity, in which its two-dimensional points and its angles are given.
#pragma once

#include "host/api/Entities.h"

namespace host {

struct Plane {
    explicit Plane(const ZqGeVector3d& normal, double elevation = 0);

    ZqGePoint3d at(double px, double py) const { return origin + x * px + y * py; }
    ZqGeVector3d direction(double angle) const { return x * std::cos(angle) + y * std::sin(angle); }

    // The arc that leads from one vertex of a polyline to the next.
    ZqGeCircArc3d arc(const ZqDbPolyline::Vertex& from, const ZqDbPolyline::Vertex& to) const;

    ZqGeVector3d x, y;
    ZqGePoint3d origin;
};

// Points along an arc, whose chords are off the arc by no more than the distance. If the outline that it belongs to has
// very many arcs, the chords get longer to limit the memory.
ZqArray<ZqGePoint3d> chordsOf(const ZqGeCircArc3d& arc, double distance, size_t arcs);

}
