#include "qvx/q3dtk/edgebreaker/Polygon.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace q3dtk::edgebreaker {

namespace {

// Largest number of corners of a concave polygon. Twice as many corners take more than twice the time. A comb with this
// many takes three times as long to write as a circle.
constexpr std::size_t max_concave_corners = 300;

struct Corner {
    double x, y;
    std::int32_t point;

    bool same(const Corner& other) const { return x == other.x && y == other.y; }
};

double turn(const Corner& a, const Corner& b, const Corner& c) // twice the triangle's area
{
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

void append_fan(std::span<const std::int32_t> corners, std::vector<std::int32_t>& triangles)
{
    for (std::size_t i = 2; i < corners.size(); ++i)
        triangles.insert(triangles.end(), {corners[0], corners[i - 1], corners[i]});
}

enum class Direction { axis, normal };

// Projects a polygon along the axis that it faces most or along its normal, and looks at it from the side where its
// corners run counterclockwise.
class View {
public:
    View(std::span<const float> points, std::span<const std::int32_t> corners, Direction direction) : points_(points)
    {
        std::array<double, 3> normal{}; // twice the area seen along each axis
        const float* const first = at(corners[0]);
        for (std::size_t i = 2; i < corners.size(); ++i) {
            const float *const b = at(corners[i - 1]), *const c = at(corners[i]);
            for (int x = 0; x < 3; ++x) {
                const int y = (x + 1) % 3;
                normal[(x + 2) % 3] += (double(b[x]) - first[x]) * (double(c[y]) - first[y]) -
                    (double(b[y]) - first[y]) * (double(c[x]) - first[x]);
            }
        }
        for (const int axis : {0, 1})
            if (std::abs(normal[axis]) > std::abs(normal[z_])) z_ = axis;
        const bool is_behind = normal[z_] < 0;
        x_ = (z_ + (is_behind ? 2 : 1)) % 3;
        y_ = (z_ + (is_behind ? 1 : 2)) % 3;
        if (direction == Direction::normal && normal[z_] != 0) {
            x_per_z_ = normal[x_] / normal[z_];
            y_per_z_ = normal[y_] / normal[z_];
        }
        constexpr double rounding = 1e-6; // corners in a line may turn slightly either way
        least_ = -rounding * std::abs(normal[z_] + x_per_z_ * normal[x_] + y_per_z_ * normal[y_]);
    }

    Corner operator()(std::int32_t point) const
    {
        const float* const p = at(point);
        return {p[x_] - x_per_z_ * p[z_], p[y_] - y_per_z_ * p[z_], point};
    }

    // Allows for rounding. If all triangles are counterclockwise, they cover the polygon without overlapping.
    bool is_counterclockwise(const Corner& a, const Corner& b, const Corner& c) const
    {
        return turn(a, b, c) >= least_;
    }

    // Whether the triangle at b can be cut off so that the rest is still a polygon.
    bool is_ear(std::span<const Corner> corners, const Corner& a, const Corner& b, const Corner& c) const
    {
        return is_counterclockwise(a, b, c) && std::ranges::none_of(corners, [&](const Corner& p) {
            return turn(c, a, p) >= 0 && turn(a, b, p) >= 0 && turn(b, c, p) >= 0 && !p.same(a) && !p.same(b) &&
                !p.same(c);
        });
    }

private:
    const float* at(std::int32_t point) const { return &points_[3 * std::size_t(point)]; }

    std::span<const float> points_;
    int x_, y_, z_ = 2; // z_ is the axis that the polygon faces most
    double x_per_z_ = 0, y_per_z_ = 0;
    double least_;
};

// Appends the triangles of the polygon as it looks in this view. Returns false if it crosses itself there, or is concave
// and has too many corners.
bool cut(const View& view, std::span<const std::int32_t> corners, std::vector<std::int32_t>& triangles)
{
    const Corner first = view(corners[0]);
    Corner last = view(corners[1]);
    const bool is_fan = std::ranges::all_of(corners.subspan(2), [&](std::int32_t point) {
        const Corner next = view(point);
        return view.is_counterclockwise(first, std::exchange(last, next), next);
    });
    if (is_fan) {
        append_fan(corners, triangles);
        return true;
    }
    if (corners.size() > max_concave_corners) return false;

    std::vector<Corner> left;
    left.reserve(corners.size());
    for (const std::int32_t point : corners)
        left.push_back(view(point));
    for (std::size_t at = 0, passed = 0; left.size() >= 3;) { // ends, because each turn cuts off a corner or passes one
        const std::size_t n = left.size(), tip = (at + 1) % n;
        const Corner a = left[at % n], b = left[tip], c = left[(at + 2) % n];
        if (view.is_ear(left, a, b, c)) {
            triangles.insert(triangles.end(), {a.point, b.point, c.point});
            left.erase(left.begin() + std::ptrdiff_t(tip));
            passed = 0;
        } else if (++at, ++passed == n) {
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
    // Projecting along an axis needs no rounding, but a polygon that is not flat may then cross itself.
    const std::size_t before = triangles.size();
    if (cut({points, corners, Direction::axis}, corners, triangles)) return true;
    triangles.resize(before);
    return cut({points, corners, Direction::normal}, corners, triangles);
}

}
