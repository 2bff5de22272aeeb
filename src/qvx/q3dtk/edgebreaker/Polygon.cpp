#include "qvx/q3dtk/edgebreaker/Polygon.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace q3dtk::edgebreaker {

namespace {

// Concave polygons with more corners are not cut into triangles, because that would take too long. At this limit, a
// polygon that is shaped like a comb takes three times as long to write as a convex one.
constexpr std::size_t max_concave_corners = 300;

void append_fan(std::span<const std::int32_t> corners, std::vector<std::int32_t>& triangles)
{
    for (std::size_t i = 2; i < corners.size(); ++i)
        triangles.insert(triangles.end(), {corners[0], corners[i - 1], corners[i]});
}

// A polygon in two dimensions: projected along an axis, and seen from the side where its corners run counterclockwise.
class View {
public:
    View(std::span<const float> points, std::span<const std::int32_t> corners, int axis)
        : points_(points),
          x_((axis + 1) % 3),
          y_((axis + 2) % 3)
    {
        double sum = 0;
        for (std::size_t i = 2; i < corners.size(); ++i) {
            const double area = turn(corners[0], corners[i - 1], corners[i]);
            sum += area;
            size_ += std::abs(area);
        }
        if (sum < 0) std::swap(x_, y_);
    }

    // How large the polygon looks. Unlike its area, this is not 0 if the polygon crosses itself in the middle.
    double size() const { return size_; }

    // Allows for rounding. If all triangles are counterclockwise, they cover the polygon without overlapping.
    bool is_counterclockwise(std::int32_t a, std::int32_t b, std::int32_t c) const
    {
        constexpr double rounding = 1e-6; // corners in a line may turn slightly either way
        return turn(a, b, c) >= -rounding * size_;
    }

    // Whether the triangle at b can be cut off so that the rest is still a polygon.
    bool is_ear(std::span<const std::int32_t> corners, std::int32_t a, std::int32_t b, std::int32_t c) const
    {
        return is_counterclockwise(a, b, c) && std::ranges::none_of(corners, [&](std::int32_t p) {
            return turn(c, a, p) >= 0 && turn(a, b, p) >= 0 && turn(b, c, p) >= 0 && !same(p, a) && !same(p, b) &&
                !same(p, c);
        });
    }

private:
    const float* at(std::int32_t point) const { return &points_[3 * std::size_t(point)]; }
    bool same(std::int32_t a, std::int32_t b) const { return std::equal(at(a), at(a) + 3, at(b)); }
    double turn(std::int32_t a, std::int32_t b, std::int32_t c) const // twice the triangle's area
    {
        const float *const p = at(a), *const q = at(b), *const r = at(c);
        return (double(q[x_]) - p[x_]) * (double(r[y_]) - p[y_]) - (double(q[y_]) - p[y_]) * (double(r[x_]) - p[x_]);
    }

    std::span<const float> points_;
    int x_, y_;
    double size_ = 0;
};

// Returns false, and appends nothing, if the polygon crosses itself in this view, or is concave and has too many
// corners.
bool cut(const View& view, std::span<const std::int32_t> corners, std::vector<std::int32_t>& triangles)
{
    std::size_t covered = 2;
    while (covered < corners.size() && view.is_counterclockwise(corners[0], corners[covered - 1], corners[covered]))
        ++covered;
    if (covered == corners.size()) {
        append_fan(corners, triangles);
        return true;
    }
    if (corners.size() > max_concave_corners) return false;

    const std::size_t before = triangles.size();
    std::vector<std::int32_t> left(corners.begin(), corners.end());
    for (std::size_t at = 0, passed = 0; left.size() >= 3;) { // ends, because each turn cuts off a corner or passes one
        const std::size_t n = left.size(), tip = (at + 1) % n;
        const std::int32_t a = left[at % n], b = left[tip], c = left[(at + 2) % n];
        if (view.is_ear(left, a, b, c)) {
            triangles.insert(triangles.end(), {a, b, c});
            left.erase(left.begin() + std::ptrdiff_t(tip));
            passed = 0;
        } else if (++at, ++passed == n) {
            triangles.resize(before);
            return false;
        }
    }
    return true;
}

}

bool cut_polygon(
    std::span<const float> points, std::span<const std::int32_t> corners, std::vector<std::int32_t>& triangles)
{
    if (points.empty() || corners.size() <= 3) {
        append_fan(corners, triangles);
        return true;
    }
    const View views[] = {{points, corners, 2}, {points, corners, 0}, {points, corners, 1}};
    const View& largest = *std::ranges::max_element(views, {}, &View::size);
    if (cut(largest, corners, triangles)) return true;

    // A polygon that is not flat may cross itself in one view only. For example, a square of terrain next to a cliff
    // looks largest from the side, but can always be cut as seen from above.
    constexpr double min_share = 0.01; // a flat polygon seen from its edge has only rounding errors
    return std::ranges::any_of(views, [&](const View& view) {
        return &view != &largest && view.size() > min_share * largest.size() && cut(view, corners, triangles);
    });
}

}
