// Puts lines and areas on a page: with dashes that fit, and cut to what is seen there. All lengths are millimetres.
#pragma once

#include "host/drawing/WideLine.h"
#include "host/plot/DisplayList.h"

#include <map>
#include <span>
#include <utility>

namespace host {

inline constexpr size_t mostPoints = 50'000'000; // of a page

// Where chords take the place of a curve, they turn, too, but not by more than the deviation between both allows.
bool isCorner(double turn, double shorterSide, double deviation);

// Whether a line runs through an area, or what is filled covers it: the box around them may do so alone.
bool meets(DisplayList::Kind kind, std::span<const ZqGePoint2d> points, const DisplayList::Rectangle& area);

// The dashes of a line, each as a line of its own.
ZqArray<ZqArray<ZqGePoint2d>> cutIntoDashes(
    std::span<const ZqGePoint2d> points, bool closed, const ZqArray<double>& pattern);

class Strokes {
public:
    Strokes(DisplayList& page, double deviation) : page_(page), deviation_(deviation) {}

    DisplayList::Rectangle seen; // the part of the page that is seen

    // The points of the item are the last ones of the page.
    void add(DisplayList::Item item);

    // A line with edges of its own, nowhere thinner than the item's pen. It brings its points.
    void addWide(DisplayList::Item item, const ZqArray<WideCorner>& line, bool closed);

    size_t points() const { return page_.points.size() + dashEnds_; }

private:
    void addDashed(DisplayList::Item item);
    void addCorner(DisplayList::Item item, const ZqGePoint2d& before, const ZqGePoint2d& at, const ZqGePoint2d& after,
        double dash);
    void append(DisplayList::Item item, std::span<const ZqGePoint2d> points);
    void place(const DisplayList::Item& item);
    void push(DisplayList::Item item, std::span<const ZqGePoint2d> points);
    void push(DisplayList::Item item);
    bool shinesThrough(const DisplayList::Pen& pen) const { return pen.opacity < 1 || page_.multiply; }
    bool isBeside(const DisplayList::Item& item, const DisplayList::Rectangle& box) const; // around its points
    int fittedDashes(int dashes, double length, bool closed);
    int broadDashes(int dashes, double width);

    DisplayList& page_;
    const double deviation_;
    size_t dashEnds_ = 0; // viewers draw each dash as a line

    std::map<std::pair<int, int>, int> fitted_;   // dashes, by those that they come from and how far they are stretched
    std::map<std::pair<int, double>, int> broad_; // the same for lines that are so wide
};

}
