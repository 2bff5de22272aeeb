#include "host/drawing/Plane.h"

#include <algorithm>

namespace host {

Plane::Plane(const ZqGeVector3d& normal, double elevation)
    : x(normal.perpVector()),
      y(normal.crossProduct(x)),
      origin(ZqGePoint3d{} + normal * elevation)
{
}

ZqGeCircArc3d Plane::arc(const ZqDbPolyline::Vertex& from, const ZqDbPolyline::Vertex& to) const
{
    constexpr double minBulge = 1e-8; // with less, the centre is too far away for exact results
    const double size = std::max(std::abs(from.bulge), minBulge), bulge = std::copysign(size, from.bulge);
    const double dx = to.x - from.x, dy = to.y - from.y;
    const double aside = (1 - bulge * bulge) / (4 * bulge); // how far left of the chord the centre is, in chord lengths
    const ZqGePoint3d center = at((from.x + to.x) / 2 - dy * aside, (from.y + to.y) / 2 + dx * aside);
    const double radius = std::hypot(dx, dy) * (1 + bulge * bulge) / (4 * size);

    const ZqGeVector3d normal = x.crossProduct(y);
    ZqGeCircArc3d arc(center, bulge > 0 ? normal : normal * -1, radius);
    if (radius > 0) arc.refVec = (at(from.x, from.y) - center) * (1 / radius);
    arc.endAng = 4 * std::atan(size);
    return arc;
}

ZqArray<ZqGePoint3d> chordsOf(const ZqGeCircArc3d& arc, double distance, size_t arcs)
{
    constexpr double maxChords = 1'000'000; // for a whole outline
    const double most = std::max(maxChords / double(arcs), 4.0);
    return arc.getSamplePoints(0, arc.endAng, std::max(distance, arc.radius * (1 - std::cos(arc.endAng / most / 2))));
}

}
