// The plane that a flat entity lies in: its corners and angles are counted there.
#pragma once

#include "host/api/Entities.h"

namespace host {

struct Plane {
    explicit Plane(const ZqGeVector3d& normal, double elevation = 0);

    ZqGePoint3d at(double px, double py) const { return origin + x * px + y * py; }
    ZqGeVector3d direction(double angle) const { return x * std::cos(angle) + y * std::sin(angle); }

    // The way from one corner to the next, which has a bulge.
    ZqGeCircArc3d arc(const ZqDbPolyline::Vertex& from, const ZqDbPolyline::Vertex& to) const;

    ZqGeVector3d x, y;
    ZqGePoint3d origin;
};

// Points along one of so many arcs of an outline, with chords that stay within the distance as far as memory allows.
ZqArray<ZqGePoint3d> chordsOf(const ZqGeCircArc3d& arc, double distance, size_t arcs);

}
