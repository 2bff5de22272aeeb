#include "host/drawing/WideLine.h"
#include "host/drawing/Plane.h"

#include <algorithm>

namespace host {
namespace {

ZqGePoint2d operator+(const ZqGePoint2d& a, const ZqGePoint2d& b) { return {a.x + b.x, a.y + b.y}; }
ZqGePoint2d operator-(const ZqGePoint2d& a, const ZqGePoint2d& b) { return {a.x - b.x, a.y - b.y}; }
ZqGePoint2d operator*(const ZqGePoint2d& a, double factor) { return {a.x * factor, a.y * factor}; }
double cross(const ZqGePoint2d& a, const ZqGePoint2d& b) { return a.x * b.y - a.y * b.x; }
double size(const ZqGePoint2d& a) { return std::hypot(a.x, a.y); }

struct Edge {
    ZqGePoint2d start, end;
    ZqGePoint2d direction; // from start to end of the segment's centre line, which is nearly parallel to the edge
};

// Connects two edges at a corner, by appending points to the outline.
void join(ZqArray<ZqGePoint2d>& outline, const Edge& edge, const Edge& next, const ZqGePoint2d& corner)
{
    const ZqGePoint2d gap = next.start - edge.end;
    const double turn = cross(edge.direction, next.direction);
    const double reach = std::max(size(edge.end - corner), size(next.start - corner));
    if (size(gap) <= 1e-9 * reach) return outline.push_back(edge.end);

    // Where the two edges would meet: how far beyond the end of the first one, and how far before the start of the
    // second one, as fractions of their lengths.
    const double beyond = cross(gap, next.direction) / turn, before = -cross(gap, edge.direction) / turn;
    const bool isInside = turn * cross(edge.direction, edge.end - corner) > 0;
    const ZqGePoint2d tip = edge.end + edge.direction * beyond;
    const bool meets = isInside ? beyond <= 0 && before <= 0 && beyond > -0.5 && before > -0.5
                                : beyond >= 0 && before >= 0 && size(tip - corner) <= maxTipLength * reach;
    if (meets) return outline.push_back(tip);
    outline.push_back(edge.end);
    if (isInside) outline.push_back(corner); // otherwise a part of the outline would run in the opposite direction
    outline.push_back(next.start);
}

}

ZqArray<WideCorner> cornersOf(const ZqDbPolyline& line, double deviation)
{
    const Plane flat({0, 0, 1});
    const size_t vertices = line.vertices.size(), parts = line.closed ? vertices : vertices - 1;
    ZqArray<WideCorner> corners;
    if (vertices == 0) return corners;
    corners.push_back({{line.vertices[0].x, line.vertices[0].y}, {}, {}});
    for (size_t i = 0; i < parts; ++i) {
        const ZqDbPolyline::Vertex &from = line.vertices[i], &to = line.vertices[(i + 1) % vertices];
        ZqArray<ZqGePoint3d> points{{}, {to.x, to.y, 0}};
        if (from.bulge != 0) points = chordsOf(flat.arc(from, to), deviation, vertices);
        for (size_t j = 1; j < points.size(); ++j) {
            const ZqGePoint2d at{points[j].x, points[j].y}, step = at - corners.back().at;
            const double length = size(step);
            if (length == 0) continue;
            const auto aside = [&](size_t place) {
                const double part = double(place) / double(points.size() - 1);
                const double width = from.startWidth + (from.endWidth - from.startWidth) * part;
                return ZqGePoint2d{-step.y, step.x} * (width / 2 / length);
            };
            corners.back().after = aside(j - 1);
            corners.push_back({at, aside(j), aside(j)});
        }
    }
    corners.front().before = corners.front().after;
    if (line.closed && corners.size() > 1) {
        corners.front().before = corners.back().before;
        corners.pop_back();
    }
    return corners;
}

ZqArray<ZqArray<ZqGePoint2d>> edgesOf(const ZqArray<WideCorner>& line, bool closed)
{
    const size_t count = line.size(), parts = closed ? count : count - 1;
    if (count < 2) return {};
    ZqArray<ZqArray<ZqGePoint2d>> edges;
    for (const double side : {1.0, -1.0}) {
        const auto edge = [&](size_t part) {
            const WideCorner &from = line[part % count], &to = line[(part + 1) % count];
            return Edge{from.at + from.after * side, to.at + to.before * side, to.at - from.at};
        };
        ZqArray<ZqGePoint2d>& points = edges.emplace_back();
        if (!closed) points.push_back(edge(0).start);
        for (size_t i = 1; i < parts + (closed ? 1 : 0); ++i)
            join(points, edge(i - 1), edge(i), line[i % count].at);
        if (!closed) points.push_back(edge(parts - 1).end);
    }
    if (closed) return edges;
    edges[0].insert(edges[0].end(), edges[1].rbegin(), edges[1].rend());
    edges.pop_back();
    return edges;
}

ZqArray<ZqGePoint2d> outlineOf(const ZqArray<WideCorner>& line, bool closed)
{
    ZqArray<ZqArray<ZqGePoint2d>> edges = edgesOf(line, closed);
    if (edges.empty()) return {};
    ZqArray<ZqGePoint2d>& outline = edges.front();
    if (!closed) return std::move(outline);
    // Connect both outlines by a cut across the line. It is followed there and back, so it has no area.
    outline.push_back(ZqGePoint2d(outline.front()));
    outline.push_back(ZqGePoint2d(edges[1].front()));
    outline.insert(outline.end(), edges[1].rbegin(), edges[1].rend());
    return std::move(outline);
}

}
