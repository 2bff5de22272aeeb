// A page that is ready to be plotted: strokes, areas, texts and images in the order of drawing. Positions are in
// millimetres from the lower left corner of the paper.
#pragma once

#include "host/api/Geometry.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <numeric>
#include <span>

class ZqPlSharedObject;

namespace host {

// Maps (x, y) to (xx x + xy y + x0, yx x + yy y + y0).
struct PlaneMatrix {
    double xx = 1, yx = 0, xy = 0, yy = 1, x0 = 0, y0 = 0;

    ZqGePoint2d at(double x, double y) const { return {xx * x + xy * y + x0, yx * x + yy * y + y0}; }
    double determinant() const { return xx * yy - xy * yx; }

    PlaneMatrix operator*(const PlaneMatrix& first) const
    {
        return {xx * first.xx + xy * first.yx, yx * first.xx + yy * first.yx, xx * first.xy + xy * first.yy,
            yx * first.xy + yy * first.yy, xx * first.x0 + xy * first.y0 + x0, yx * first.x0 + yy * first.y0 + y0};
    }
};

struct DisplayList {
    struct Pen {
        uint32_t color = 0; // red in the lowest byte
        float opacity = 1;
        float width = 0.25F;

        // Lines have cut ends and pointed corners instead of round ones. Areas are filled by the even-odd rule instead
        // of the nonzero one.
        bool angular = false;

        // Indices into the lists below; -1: none.
        int dashes = -1;
        int clip = -1;
        int layer = 0;

        bool operator==(const Pen&) const = default;
    };

    enum Kind : uint8_t { stroke, closedStroke, fill, text, image };

    struct Item {
        Pen pen;
        int node = 0; // the metadata node of the entity; 0: none
        Kind kind;
        uint32_t first;     // index of its first point, or of its text or image
        uint32_t count = 1; // of points
    };

    struct Rectangle {
        double left = 0, bottom = 0, right = 0, top = 0;

        void reach(double x, double y) // extends the rectangle to this point
        {
            left = std::min(left, x);
            bottom = std::min(bottom, y);
            right = std::max(right, x);
            top = std::max(top, y);
        }
    };

    struct Text {
        ZqString text;
        ZqString font;
        PlaneMatrix matrix; // maps (0, 0) to the left end of the baseline; the unit is the height of a capital letter
    };

    struct Image {
        ZqString path;
        PlaneMatrix matrix; // maps the unit square to the page
    };

    double width = 0;
    double height = 0;
    ZqString name;               // of the sheet; may be empty
    ZqString drawing;            // the path of the drawing; may be empty
    bool multiply = false;       // items darken what lies under them
    bool includesLayers = false; // viewers can hide and show the layers
    int rasterLimit = 0;         // images are scaled down to this many dots per inch; 0: no limit
    int monochromeLimit = 0;     // the same for images with one bit per pixel

    std::shared_ptr<ZqPlSharedObject> origin; // where a republished sheet comes from; else null

    ZqArray<Item> items;
    ZqArray<ZqGePoint2d> points;
    ZqArray<Text> texts;
    ZqArray<Image> images;

    ZqArray<ZqArray<double>> dashes;    // each pattern has the lengths of a dash, a gap, a dash and so on
    static constexpr double dot = 0.01; // the length of a dot, because a dash of length 0 would not be drawn
    ZqArray<Rectangle> clips;
    ZqArray<ZqString> layers;
};

// An empty rectangle. After calls of reach(), it is the bounding box of the given points.
inline constexpr DisplayList::Rectangle emptyBox{std::numeric_limits<double>::max(), std::numeric_limits<double>::max(),
    std::numeric_limits<double>::lowest(), std::numeric_limits<double>::lowest()};

inline DisplayList::Rectangle boxAround(std::span<const ZqGePoint2d> points)
{
    DisplayList::Rectangle box = emptyBox;
    for (const ZqGePoint2d& point : points)
        box.reach(point.x, point.y);
    return box;
}

inline double distance(const ZqGePoint2d& a, const ZqGePoint2d& b) { return std::hypot(b.x - a.x, b.y - a.y); }

inline double lengthOf(const ZqArray<double>& pattern) { return std::accumulate(pattern.begin(), pattern.end(), 0.0); }

// How often a dash begins or ends in a dashed line.
inline size_t dashEnds(const DisplayList& page, const DisplayList::Item& line)
{
    const ZqArray<double>& pattern = page.dashes[size_t(line.pen.dashes)];
    double length = 0;
    for (size_t i = line.first + 1; i < line.first + line.count; ++i)
        length += distance(page.points[i - 1], page.points[i]);
    const double ends = length / lengthOf(pattern) * double(pattern.size());
    return size_t(std::min(1e9, ends)); // huge scales can make the number infinite or NaN
}

// Returns how many items, from the first one on, are strokes that can be drawn as a single path. That looks the same as
// drawing them one by one, unless they are transparent. The number is limited, because viewers need more time for a
// long path than for several short ones. Dashed lines are joined only if the box around all of them is no larger than
// their own boxes together, because viewers go through the whole box. Cairo is slow with many dashes in a path, so their
// ends count as points.
inline size_t strokesOfPath(
    const DisplayList& page, std::span<const DisplayList::Item> items, bool isTranslucent, bool sameNode)
{
    if (isTranslucent) return 1;
    const DisplayList::Item& first = items.front();
    const bool isDashed = first.pen.dashes >= 0;
    const size_t maxPathPoints = isDashed ? 100 : 1000;
    const auto areaOf = [](const DisplayList::Rectangle& box) {
        constexpr double margin = 1; // millimetres, because even the smallest path takes some time
        return (box.right - box.left + margin) * (box.top - box.bottom + margin);
    };
    DisplayList::Rectangle box = emptyBox;
    double singleAreas = 0;
    size_t count = 0;
    for (size_t points = 0; count < items.size() && points < maxPathPoints; ++count) {
        const DisplayList::Item& next = items[count];
        if (next.kind > DisplayList::closedStroke || next.pen != first.pen) break;
        if (sameNode && next.node != first.node) break;
        points += next.count;
        if (!isDashed) continue;
        points += dashEnds(page, next);
        const DisplayList::Rectangle single = boxAround(std::span(page.points).subspan(next.first, next.count));
        box.reach(single.left, single.bottom);
        box.reach(single.right, single.top);
        singleAreas += areaOf(single);
        if (areaOf(box) > singleAreas) break;
    }
    return count;
}

inline DisplayList::Rectangle intersection(const DisplayList::Rectangle& a, const DisplayList::Rectangle& b)
{
    return {std::max(a.left, b.left), std::max(a.bottom, b.bottom), std::min(a.right, b.right), std::min(a.top, b.top)};
}

// The bounding box of a rectangle that is transformed by the matrix.
inline DisplayList::Rectangle boxOf(const PlaneMatrix& m, const DisplayList::Rectangle& area)
{
    DisplayList::Rectangle box = emptyBox;
    for (const double x : {area.left, area.right})
        for (const double y : {area.bottom, area.top}) {
            const ZqGePoint2d corner = m.at(x, y);
            box.reach(corner.x, corner.y);
        }
    return box;
}

inline bool overlap(const DisplayList::Rectangle& a, const DisplayList::Rectangle& b)
{
    return a.left <= b.right && b.left <= a.right && a.bottom <= b.top && b.bottom <= a.top;
}

inline bool contains(const DisplayList::Rectangle& a, const DisplayList::Rectangle& b)
{
    return a.left <= b.left && a.bottom <= b.bottom && a.right >= b.right && a.top >= b.top;
}

inline DisplayList::Rectangle grown(const DisplayList::Rectangle& area, double by)
{
    return {area.left - by, area.bottom - by, area.right + by, area.top + by};
}

}
