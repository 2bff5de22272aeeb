// One page as it will lie on the paper: millimetres from its lower left corner, in the order of drawing.
#pragma once

#include "host/api/Geometry.h"

#include <algorithm>
#include <limits>
#include <memory>
#include <span>

class ZqPlSharedObject;

namespace host {

// Takes (x, y) to (xx x + xy y + x0, yx x + yy y + y0).
struct PlaneMatrix {
    double xx = 1, yx = 0, xy = 0, yy = 1, x0 = 0, y0 = 0;

    ZqGePoint2d at(double x, double y) const { return {xx * x + xy * y + x0, yx * x + yy * y + y0}; }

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
        bool angular = false; // ends and corners are cut, not round; areas have holes whichever way these run
        int dashes = -1;      // indices into the lists below; -1: none
        int clip = -1;
        int layer = 0;

        bool operator==(const Pen&) const = default;
    };

    enum Kind : uint8_t { stroke, closedStroke, fill, text, image };

    struct Item {
        Pen pen;
        int node = 0; // of the metadata
        Kind kind;
        uint32_t first; // point, text or image
        uint32_t count = 1;
    };

    struct Rectangle {
        double left = 0, bottom = 0, right = 0, top = 0;

        void reach(double x, double y) // as far as that point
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
        PlaneMatrix matrix; // from the left end of the baseline, in capital letter heights
    };

    struct Image {
        ZqString path;
        PlaneMatrix matrix; // from a square of size 1
    };

    double width = 0;
    double height = 0;
    ZqString name;            // of the sheet; may be empty
    ZqString drawing;         // the one that it shows; may be empty
    bool multiply = false;    // items darken what lies under them
    bool hidesLayers = false; // readers can hide and show them; the first page of a PDF decides for all
    int rasterLimit = 0;      // images are scaled down to so many dots per inch; 0: they are not
    int monochromeLimit = 0;

    std::shared_ptr<ZqPlSharedObject> origin; // of a sheet that is published anew

    ZqArray<Item> items;
    ZqArray<ZqGePoint2d> points;
    ZqArray<Text> texts;
    ZqArray<Image> images;

    ZqArray<ZqArray<double>> dashes;    // lengths of dashes and gaps by turns
    static constexpr double dot = 0.01; // the length of a dash without length, which would be left out
    ZqArray<Rectangle> clips;
    ZqArray<ZqString> layers;
};

// Strokes that are drawn as one path, from the first item on: how many. They look the same as one after another, unless
// what lies below shines through. Long paths take viewers more time than several short ones.
inline size_t strokesOfPath(std::span<const DisplayList::Item> items, bool shinesThrough, bool sameNode)
{
    constexpr size_t longest = 1000; // points
    const DisplayList::Item& first = items.front();
    size_t count = 1;
    for (size_t points = first.count; !shinesThrough && count < items.size() && points < longest; ++count) {
        const DisplayList::Item& next = items[count];
        if (next.kind > DisplayList::closedStroke || next.pen != first.pen) break;
        if (sameNode && next.node != first.node) break;
        points += next.count;
    }
    return count;
}

// Becomes the box around all that it has to reach.
inline constexpr DisplayList::Rectangle nowhere{std::numeric_limits<double>::max(), std::numeric_limits<double>::max(),
    std::numeric_limits<double>::lowest(), std::numeric_limits<double>::lowest()};

inline DisplayList::Rectangle common(const DisplayList::Rectangle& a, const DisplayList::Rectangle& b)
{
    return {std::max(a.left, b.left), std::max(a.bottom, b.bottom), std::min(a.right, b.right), std::min(a.top, b.top)};
}

// The box around a rectangle that the matrix takes to the page.
inline DisplayList::Rectangle boxOf(const PlaneMatrix& m, const DisplayList::Rectangle& area)
{
    DisplayList::Rectangle box = nowhere;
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
