// Adds lines and areas to a page. Fits dashes to the length of each line, and leaves out what is not visible. All
// lengths are in millimetres.
#pragma once

#include "host/drawing/WideLine.h"
#include "host/plot/DisplayList.h"

#include <map>
#include <span>
#include <utility>

namespace host {

inline constexpr size_t maxPoints = 50'000'000; // of a page

// Whether a line has a real corner where it turns by this angle. Chords that replace a curve turn as well, but only as
// much as the allowed deviation from the curve explains.
bool isCorner(double turn, double shorterSide, double deviation);

// Whether a line crosses an area, or a filled shape covers a part of it. This is exact, while a comparison of bounding
// boxes is not.
bool meets(DisplayList::Kind kind, std::span<const ZqGePoint2d> points, const DisplayList::Rectangle& area);

// Returns each dash of a line as a separate line.
ZqArray<ZqArray<ZqGePoint2d>> cutIntoDashes(
    std::span<const ZqGePoint2d> points, bool closed, const ZqArray<double>& pattern);

class Strokes {
public:
    Strokes(DisplayList& page, double deviation) : page_(page), deviation_(deviation) {}

    DisplayList::Rectangle seen; // the visible part of the page

    // The points of the item must be the last ones of the page.
    void add(DisplayList::Item item);

    // Adds a line whose width may vary, but which is nowhere thinner than the item's pen. The item needs no points.
    void addWide(DisplayList::Item item, const ZqArray<WideCorner>& line, bool closed);

    size_t points() const { return page_.points.size() + dashEnds_; }

private:
    void addDashed(DisplayList::Item item);
    void addCorner(DisplayList::Item item, const ZqGePoint2d& before, const ZqGePoint2d& at, const ZqGePoint2d& after,
        double dash);
    void append(DisplayList::Item item, std::span<const ZqGePoint2d> points);
    void place(const DisplayList::Item& item, double margin); // margin: how far outside the visible area to cut it off
    void push(DisplayList::Item item, std::span<const ZqGePoint2d> points);
    void push(DisplayList::Item item);
    bool isTranslucent(const DisplayList::Pen& pen) const { return pen.opacity < 1 || page_.multiply; }
    bool isOutside(const DisplayList::Item& item, const DisplayList::Rectangle& box) const; // box: around its points
    int fittedDashes(int dashes, double length, bool closed);
    int wideDashes(int dashes, double width);

    DisplayList& page_;
    const double deviation_;
    size_t dashEnds_ = 0; // they count as points, because viewers draw each dash as a line

    std::map<std::pair<int, int>, int> fitted_;  // stretched dashes, by the original ones and the stretch
    std::map<std::pair<int, double>, int> wide_; // dashes for wide lines, by the original ones and the width
};

}
