#include "qvx/q3dtk/edgebreaker/Polygon.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace q3dtk::edgebreaker {

namespace {

// Largest number of corners of a concave polygon. Twice as many corners take more than twice the time. A comb with this
// many takes three times as long to write as a circle.
constexpr std::size_t max_concave_corners = 300;

// A polygon in two dimensions: projected along the axis that it faces most, and seen from the side where its corners
// run counterclockwise.
class Polygon {
public:
    Polygon(std::span<const float> points, std::span<const std::int32_t> corners) : points_(points)
    {
        double largest = 0;
        for (const auto& [x, y] : {std::pair(0, 1), std::pair(1, 2), std::pair(2, 0)}) {
            double area = 0;
            for (std::size_t i = 2; i < corners.size(); ++i)
                area += turn(x, y, corners[0], corners[i - 1], corners[i]);
            if (std::abs(area) <= largest) continue;
            largest = std::abs(area);
            x_ = area > 0 ? x : y;
            y_ = area > 0 ? y : x;
        }
        constexpr double rounding = 1e-6; // corners in a line may turn slightly either way
        least_ = -rounding * largest;
    }

    // Allows for rounding. If all triangles are counterclockwise, they cover the polygon without overlapping.
    bool is_counterclockwise(std::int32_t a, std::int32_t b, std::int32_t c) const
    {
        return turn(x_, y_, a, b, c) >= least_;
    }

    // Whether the triangle at b can be cut off so that the rest is still a polygon.
    bool is_ear(std::span<const std::int32_t> corners, std::int32_t a, std::int32_t b, std::int32_t c) const
    {
        return is_counterclockwise(a, b, c) && std::ranges::none_of(corners, [&](std::int32_t p) {
            return turn(x_, y_, c, a, p) >= 0 && turn(x_, y_, a, b, p) >= 0 && turn(x_, y_, b, c, p) >= 0 &&
                !same(p, a) && !same(p, b) && !same(p, c);
        });
    }

private:
    const float* at(std::int32_t point) const { return &points_[3 * std::size_t(point)]; }
    bool same(std::int32_t a, std::int32_t b) const { return std::equal(at(a), at(a) + 3, at(b)); }
    double turn(int x, int y, std::int32_t a, std::int32_t b, std::int32_t c) const // twice the triangle's area
    {
        const float *const p = at(a), *const q = at(b), *const r = at(c);
        return (double(q[x]) - p[x]) * (double(r[y]) - p[y]) - (double(q[y]) - p[y]) * (double(r[x]) - p[x]);
    }

    std::span<const float> points_;
    int x_ = 0, y_ = 1;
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
    while (covered < corners.size() && polygon.is_counterclockwise(corners[0], corners[covered - 1], corners[covered]))
        ++covered;
    if (covered == corners.size()) return true;
    if (corners.size() > max_concave_corners) return false;

    triangles.resize(before);
    std::vector<std::int32_t> left(corners.begin(), corners.end());
    for (std::size_t at = 0, passed = 0; left.size() >= 3;) { // ends, because each turn cuts off a corner or passes one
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
