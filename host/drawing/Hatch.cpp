#include "host/drawing/Hatch.h"
#include "host/drawing/Plane.h"

#include <algorithm>

namespace {

constexpr double maxLines = 100'000; // a hatch with more lines is filled: on paper they would merge anyway

using Vertex = ZqDbPolyline::Vertex;

// The boundary with its arcs split into chords. With keepsArcs, only those arcs are split for which `draw` prescribes
// the points (see ZqGiWorldDraw::samplesOf).
ZqArray<Vertex> outlineOf(const ZqDbHatch& hatch, const ZqGiWorldDraw& draw, bool keepsArcs)
{
    const host::Plane plane(hatch.normal), flat({0, 0, 1});
    ZqArray<Vertex> outline;
    for (size_t i = 0; i < hatch.boundary.size(); ++i) {
        const Vertex& from = hatch.boundary[i];
        outline.push_back({from.x, from.y, from.bulge});
        if (from.bulge == 0) continue;
        const ZqGeCircArc3d arc = flat.arc(from, hatch.boundary[(i + 1) % hatch.boundary.size()]);
        auto points = draw.samplesOf(arc);
        if (points.empty() && keepsArcs) continue;
        if (points.empty())
            points = host::chordsOf(arc, draw.deviation(plane.at(from.x, from.y)), hatch.boundary.size());
        outline.back().bulge = 0;
        for (size_t j = 1; j + 1 < points.size(); ++j)
            outline.push_back({points[j].x, points[j].y});
    }
    return outline;
}

// A point where a line of the hatch crosses the outline. Lines are counted from the origin of the plane, not from the
// hatch, so that the lines of adjacent hatches meet.
struct Crossing {
    double line;  // its number; not a whole number for points between two lines
    double along; // the position on the line

    auto operator<=>(const Crossing&) const = default;
};

// Finds the points where parallel lines cross an outline. Each pair of successive crossings bounds one stroke.
class Lines {
public:
    Lines(double angle, double spacing) : cosine_(std::cos(angle)), sine_(std::sin(angle)), spacing_(spacing) {}

    ZqArray<Crossing> crossings;

    // Returns false if there are too many lines.
    bool cross(const ZqArray<Vertex>& outline)
    {
        for (size_t i = 0; i < outline.size(); ++i) {
            const Vertex &from = outline[i], &to = outline[(i + 1) % outline.size()];
            if (!(from.bulge == 0 ? crossChord(turned(from), turned(to)) : crossArc(from, to))) return false;
        }
        std::sort(crossings.begin(), crossings.end());
        return true;
    }

private:
    template<class Point> Crossing turned(const Point& p) const
    {
        return {(p.y * cosine_ - p.x * sine_) / spacing_, p.x * cosine_ + p.y * sine_};
    }

    // Adds the crossings of a side, or of a part of it, that only rises or only falls. alongAt returns the position of
    // the crossing on a line.
    template<class Along> bool crossSide(const Crossing& from, const Crossing& to, const Along& alongAt)
    {
        const auto [low, high] = std::minmax(from.line, to.line);
        const double first = std::ceil(low), count = std::ceil(high) - first;
        if (!(double(crossings.size()) + count <= 2 * maxLines)) return false;
        for (int i = 0; i < int(count); ++i)
            crossings.push_back({first + i, alongAt(first + i)});
        return true;
    }

    bool crossChord(Crossing low, Crossing high)
    {
        if (high < low) std::swap(low, high);
        return crossSide(low, high, [&](double line) {
            return low.along + (line - low.line) / (high.line - low.line) * (high.along - low.along);
        });
    }

    // Splits the arc at its highest and lowest points. The parts are to the right and to the left of the centre in
    // turn.
    bool crossArc(const Vertex& from, const Vertex& to)
    {
        constexpr double halfTurn = std::numbers::pi;
        const ZqGeCircArc3d arc = host::Plane({0, 0, 1}).arc(from, to);
        const Crossing center = turned(arc.center), end = turned(from.bulge > 0 ? to : from);
        Crossing at = turned(from.bulge > 0 ? from : to);
        const double start = std::atan2((at.line - center.line) * spacing_, at.along - center.along);
        for (double part = std::floor(start / halfTurn + 0.5);; ++part) {
            const double side = std::fmod(part, 2) == 0 ? arc.radius : -arc.radius;
            const bool isLast = start + arc.endAng <= (part + 0.5) * halfTurn;
            const Crossing next = isLast ? end : Crossing{center.line + side / spacing_, center.along};
            const auto alongAt = [&](double line) {
                const double sine = (line - center.line) * spacing_ / arc.radius;
                return center.along + side * std::sqrt(std::max(1 - sine * sine, 0.0));
            };
            if (!crossSide(at, next, alongAt)) return false;
            if (isLast) return true;
            at = next;
        }
    }

    const double cosine_, sine_, spacing_;
};

}

double host::strokesOf(const ZqDbHatch& hatch)
{
    double length = 0;
    for (size_t i = 0; i < hatch.boundary.size(); ++i) {
        const auto &from = hatch.boundary[i], &to = hatch.boundary[(i + 1) % hatch.boundary.size()];
        const double chord = std::hypot(to.x - from.x, to.y - from.y), bulge = std::abs(from.bulge);
        length += bulge > 0 ? chord * (1 / bulge + bulge) * std::atan(bulge) : chord;
    }
    // Only half of the length counts, because each line crosses the boundary at least twice.
    const double lines = hatch.spacing > 0 ? std::min(length / 2 / hatch.spacing, maxLines) : 0;
    return double(hatch.boundary.size()) + lines;
}

bool ZqDbHatch::worldDraw(ZqGiWorldDraw* draw) const
{
    const host::Plane plane(normal);
    Lines lines(angle, spacing);
    if (spacing <= 0 || !lines.cross(outlineOf(*this, *draw, true))) {
        ZqArray<ZqGePoint3d> corners;
        for (const Vertex& corner : outlineOf(*this, *draw, false))
            corners.push_back(plane.at(corner.x, corner.y));
        draw->geometry().polygon(int(corners.size()), corners.data());
        return true;
    }

    const ZqGeVector3d along = plane.direction(angle);
    const ZqGeVector3d across = plane.y * std::cos(angle) - plane.x * std::sin(angle);
    for (size_t i = 0; i + 1 < lines.crossings.size(); i += 2) {
        const Crossing &from = lines.crossings[i], &to = lines.crossings[i + 1];
        const ZqGePoint3d start = plane.origin + across * (from.line * spacing);
        const ZqGePoint3d ends[] = {start + along * from.along, start + along * to.along};
        if (draw->geometry().polyline(2, ends)) break;
    }
    return true;
}
