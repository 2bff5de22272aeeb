#include "host/api/Curves.h"

#include <algorithm>

namespace {

constexpr int maxChords = 10'000; // for a full circle: more are not visible, but take memory in huge circles

}

ZqGeCircArc3d::ZqGeCircArc3d(const ZqGePoint3d& center, const ZqGeVector3d& normal, double radius)
    : center(center),
      normal(normal),
      refVec(normal.perpVector()),
      radius(radius)
{
}

ZqGeCircArc3d::ZqGeCircArc3d(const ZqGePoint3d& start, const ZqGePoint3d& on, const ZqGePoint3d& end)
{
    const ZqGeVector3d a = on - start, b = end - start;
    const ZqGeVector3d across = a.crossProduct(b);
    const double area = across.dotProduct(across);
    center = start;
    if (area == 0) return; // the points lie on one line, or coincide

    center =
        start + (across.crossProduct(a) * b.dotProduct(b) + b.crossProduct(across) * a.dotProduct(a)) * (0.5 / area);
    normal = ZqGeVector3d(across).normalize();
    radius = center.distanceTo(start);
    refVec = (start - center) * (1 / radius);
    const ZqGeVector3d last = end - center;
    endAng = std::atan2(normal.crossProduct(refVec).dotProduct(last), refVec.dotProduct(last));
    if (endAng < 0) endAng += 2 * std::numbers::pi;
}

ZqArray<ZqGePoint3d> ZqGeCircArc3d::getSamplePoints(double from, double to, double distance) const
{
    const double fullTurn = 2 * std::numbers::pi;
    const double sweep = std::clamp(to - from, -fullTurn, fullTurn);
    const double flat = radius > distance ? 1 - distance / radius : 0;
    const double wanted = std::abs(sweep) / std::max(2 * std::acos(std::min(flat, 1.0)), fullTurn / maxChords);
    const int chords = std::max(1, int(std::ceil(wanted)));

    const ZqGeVector3d x = refVec * radius, y = normal.crossProduct(refVec) * radius;
    ZqArray<ZqGePoint3d> points(chords + 1);
    for (int i = 0; i <= chords; ++i) {
        const double angle = from + sweep * i / chords;
        points[i] = center + x * std::cos(angle) + y * std::sin(angle);
    }
    return points;
}

ZqGePoint3d ZqGeCircArc3d::evalPoint(double angle) const
{
    return center + refVec * (radius * std::cos(angle)) + normal.crossProduct(refVec) * (radius * std::sin(angle));
}

ZqGeCircArc3d& ZqGeCircArc3d::transformBy(const ZqGeMatrix3d& matrix)
{
    ZqGeVector3d x = refVec * radius, y = normal.crossProduct(refVec) * radius;
    center.transformBy(matrix);
    radius = x.transformBy(matrix).length();
    refVec = x.normalize();
    normal = refVec.crossProduct(y.transformBy(matrix)).normalize();
    return *this;
}

ZqGePoint3d ZqGeEllipArc3d::evalPoint(double angle) const
{
    return center + majorAxis * std::cos(angle) + minorAxis * std::sin(angle);
}

ZqGeEllipArc3d& ZqGeEllipArc3d::transformBy(const ZqGeMatrix3d& matrix)
{
    center.transformBy(matrix);
    majorAxis.transformBy(matrix);
    minorAxis.transformBy(matrix);
    return *this;
}

ZqArray<ZqGePoint3d> ZqGeEllipArc3d::getSamplePoints(double from, double to, double distance) const
{
    const ZqGeCircArc3d round({}, {0, 0, 1}, std::max(majorAxis.length(), minorAxis.length()));
    ZqArray<ZqGePoint3d> points = round.getSamplePoints(from, to, distance);
    for (size_t i = 0; i < points.size(); ++i)
        points[i] = evalPoint(from + (to - from) * double(i) / double(points.size() - 1));
    return points;
}
