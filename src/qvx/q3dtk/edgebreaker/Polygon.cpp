#include "qvx/q3dtk/edgebreaker/Polygon.h"

#include <algorithm>
#include <array>

namespace q3dtk::edgebreaker {

namespace {

// Corners of a concave polygon: the time for cutting off one after the other grows faster than they.
constexpr std::size_t most_concave = 1000;

class Polygon {
public:
    Polygon(std::span<const float> points, std::span<const std::int32_t> corners) : points_(points)
    {
        for (std::size_t i = 2; i < corners.size(); ++i) {
            const Vector part = cross(corners[0], corners[i - 1], corners[i]);
            for (int axis = 0; axis < 3; ++axis)
                normal_[axis] += part[axis];
        }
        constexpr double rounding = 1e-6; // corners in a line may turn a little either way
        least_ = -rounding * dot(normal_, normal_);
    }

    // When no triangle turns against the polygon, they cover it without overlapping.
    bool goes_along(std::int32_t a, std::int32_t b, std::int32_t c) const { return turn(a, b, c) >= least_; }

    // Whether the triangle at b can be cut off, so that the rest is a polygon, too.
    bool is_ear(std::span<const std::int32_t> corners, std::int32_t a, std::int32_t b, std::int32_t c) const
    {
        return goes_along(a, b, c) && std::ranges::none_of(corners, [&](std::int32_t p) {
            return !same(p, a) && !same(p, b) && !same(p, c) && turn(a, b, p) >= 0 && turn(b, c, p) >= 0 &&
                turn(c, a, p) >= 0;
        });
    }

private:
    using Vector = std::array<double, 3>;

    std::span<const float> at(std::int32_t point) const { return points_.subspan(3 * std::size_t(point), 3); }
    bool same(std::int32_t a, std::int32_t b) const { return a == b || std::ranges::equal(at(a), at(b)); }
    static double dot(const Vector& a, const Vector& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
    Vector cross(std::int32_t a, std::int32_t b, std::int32_t c) const
    {
        Vector u, v;
        for (std::size_t axis = 0; axis < 3; ++axis) {
            u[axis] = double(at(b)[axis]) - at(a)[axis];
            v[axis] = double(at(c)[axis]) - at(a)[axis];
        }
        return {u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]};
    }
    double turn(std::int32_t a, std::int32_t b, std::int32_t c) const { return dot(cross(a, b, c), normal_); }

    std::span<const float> points_;
    Vector normal_{}; // twice as long as the area
    double least_;
};

}

bool cut_polygon(
    std::span<const float> points, std::span<const std::int32_t> corners, std::vector<std::int32_t>& triangles)
{
    const std::size_t before = triangles.size();
    for (std::size_t i = 2; i < corners.size(); ++i)
        triangles.insert(triangles.end(), {corners[0], corners[i - 1], corners[i]});
    if (points.empty() || corners.size() <= 3) return true;

    const Polygon polygon(points, corners);
    std::size_t covered = 2;
    while (covered < corners.size() && polygon.goes_along(corners[0], corners[covered - 1], corners[covered]))
        ++covered;
    if (covered == corners.size()) return true;
    if (corners.size() > most_concave) return false;

    triangles.resize(before);
    std::vector<std::int32_t> left(corners.begin(), corners.end());
    for (std::size_t at = 0, passed = 0; left.size() >= 3;) { // each turn cuts a corner off or passes one
        const std::size_t n = left.size(), tip = (at + 1) % n;
        const std::int32_t a = left[at % n], b = left[tip], c = left[(at + 2) % n];
        if (polygon.is_ear(left, a, b, c)) {
            triangles.insert(triangles.end(), {a, b, c});
            left.erase(left.begin() + std::ptrdiff_t(tip));
            passed = 0;
        } else if (++at, ++passed == n) {
            return false;
        }
    }
    return true;
}

}
