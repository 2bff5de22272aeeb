#include "host/drawing/Hatch.h"
#include "host/drawing/Plane.h"

#include <algorithm>

namespace {

constexpr double mostLines = 100'000; // more than that on a sheet would be an area anyway

// The boundary, its arcs cut into chords.
ZqArray<ZqGePoint2d> outlineOf(const ZqDbHatch& hatch, const host::Plane& plane, const ZqGiWorldDraw& draw)
{
    const host::Plane flat({0, 0, 1});
    ZqArray<ZqGePoint2d> outline;
    for (size_t i = 0; i < hatch.boundary.size(); ++i) {
        const auto& from = hatch.boundary[i];
        outline.push_back({from.x, from.y});
        if (from.bulge == 0) continue;
        const ZqGeCircArc3d arc = flat.arc(from, hatch.boundary[(i + 1) % hatch.boundary.size()]);
        auto points = draw.samplesOf(arc);
        if (points.empty())
            points = host::chordsOf(arc, draw.deviation(plane.at(from.x, from.y)), hatch.boundary.size());
        for (size_t j = 1; j + 1 < points.size(); ++j)
            outline.push_back({points[j].x, points[j].y});
    }
    return outline;
}

// Where a line crosses the outline. Lines are counted from the origin, so those of neighbours meet.
struct Crossing {
    double line;
    double along;

    auto operator<=>(const Crossing&) const = default;
};

// Two for each stroke. False when there would be too many.
bool findCrossings(const ZqArray<ZqGePoint2d>& outline, double angle, double spacing, ZqArray<Crossing>& found)
{
    const double cosine = std::cos(angle), sine = std::sin(angle);
    const auto turned = [&](const ZqGePoint2d& p) {
        return Crossing{(p.y * cosine - p.x * sine) / spacing, p.x * cosine + p.y * sine};
    };

    for (size_t i = 0; i < outline.size(); ++i) {
        Crossing low = turned(outline[i]), high = turned(outline[(i + 1) % outline.size()]);
        if (high < low) std::swap(low, high);
        const double first = std::ceil(low.line), count = std::ceil(high.line) - first;
        if (!(double(found.size()) + count <= 2 * mostLines)) return false;
        for (int j = 0; j < int(count); ++j) {
            const double line = first + j;
            const double part = (line - low.line) / (high.line - low.line);
            found.push_back({line, low.along + part * (high.along - low.along)});
        }
    }
    std::sort(found.begin(), found.end());
    return true;
}

}

double host::strokesOf(const ZqDbHatch& hatch)
{
    double length = 0;
    for (size_t i = 0; i < hatch.boundary.size(); ++i) {
        const auto &from = hatch.boundary[i], &to = hatch.boundary[(i + 1) % hatch.boundary.size()];
        const double chord = std::hypot(to.x - from.x, to.y - from.y), bulge = std::abs(from.bulge);
        length += bulge > 0 ? chord * (1 / bulge + bulge) * std::atan(bulge) : chord;
    }
    const double lines = hatch.spacing > 0 ? std::min(length / 2 / hatch.spacing, mostLines) : 0; // in here, out there
    return double(hatch.boundary.size()) + lines;
}

bool ZqDbHatch::worldDraw(ZqGiWorldDraw* draw) const
{
    const host::Plane plane(normal);
    const ZqArray<ZqGePoint2d> outline = outlineOf(*this, plane, *draw);
    ZqArray<Crossing> lines;
    if (spacing <= 0 || !findCrossings(outline, angle, spacing, lines)) {
        ZqArray<ZqGePoint3d> corners;
        for (const ZqGePoint2d& corner : outline)
            corners.push_back(plane.at(corner.x, corner.y));
        draw->geometry().polygon(int(corners.size()), corners.data());
        return true;
    }

    const ZqGeVector3d along = plane.direction(angle);
    const ZqGeVector3d across = plane.y * std::cos(angle) - plane.x * std::sin(angle);
    for (size_t i = 0; i + 1 < lines.size(); i += 2) {
        const ZqGePoint3d start = plane.origin + across * (lines[i].line * spacing);
        const ZqGePoint3d ends[] = {start + along * lines[i].along, start + along * lines[i + 1].along};
        if (draw->geometry().polyline(2, ends)) break;
    }
    return true;
}
