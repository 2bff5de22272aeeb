#include "host/plot/Strokes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace host {
namespace {

// Lines and areas are cut off this far outside the visible area, because LibreOffice and Scribus ignore the clips of
// PDFs that they import, and cairo shows very long lines in the wrong place at high resolutions. The distance must be
// more than a pixel at usual zooms. Some viewers draw a faint line where an area was cut off, and the clip hides it.
constexpr double cutMargin = 1;
// If a translucent line would be cut into several parts, it is cut off this far outside instead. Otherwise, the parts
// would darken each other where they overlap.
constexpr double translucentMargin = 1'000;
constexpr double samePlace = 0.01;    // if the ends of a line are this close, it counts as closed
constexpr double samePoint = 1e-6;    // points that are this close have no clear direction from one to the other
constexpr double sharpCorner = 0.3;   // radians; smaller turns belong to a curve
constexpr int finestStretch = 10'000; // dashes are stretched in steps of 1/10,000 of their length

using Rectangle = DisplayList::Rectangle;

const ZqGePoint2d& placeOf(const ZqGePoint2d& corner) { return corner; }
const ZqGePoint2d& placeOf(const WideCorner& corner) { return corner.at; }

ZqGePoint2d between(const ZqGePoint2d& a, const ZqGePoint2d& b, double part)
{
    return {a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part};
}

WideCorner between(const WideCorner& a, const WideCorner& b, double part)
{
    const ZqGePoint2d side = between(a.after, b.before, part);
    return {between(a.at, b.at, part), side, side};
}

// By how much a line changes its direction at b, in radians.
double turnBetween(const ZqGePoint2d& a, const ZqGePoint2d& b, const ZqGePoint2d& c)
{
    const double inX = b.x - a.x, inY = b.y - a.y, outX = c.x - b.x, outY = c.y - b.y;
    return std::abs(std::atan2(inX * outY - inY * outX, inX * outX + inY * outY));
}

// How far an item is visible beside its points. For lines, this is half their width, and more if they have corners with
// tips. Areas end at their points.
double reachOf(const DisplayList::Item& item, std::span<const ZqGePoint2d> points)
{
    if (item.kind == DisplayList::fill) return 0;
    if (!item.pen.angular) return item.pen.width / 2;
    const size_t count = points.size(), ends = item.kind == DisplayList::closedStroke ? 0 : 1;
    double tip = 1; // in half widths
    for (size_t i = ends; i + ends < count; ++i) {
        const double turn = turnBetween(points[(i + count - 1) % count], points[i], points[(i + 1) % count]);
        tip = std::max(tip, std::min(1 / std::cos(turn / 2), maxTipLength));
    }
    return item.pen.width / 2 * tip;
}

// Whether the gaps of a dashed line are too small to be seen on paper. This is often the case if the pattern was made
// for another scale. Such a line is drawn without gaps, because viewers take very long to show millions of dashes.
bool looksContinuous(const DisplayList::Pen& pen, const ZqArray<double>& pattern)
{
    // Round ends make the gaps even smaller. Cut ends do not, and tiny gaps make a wide line look lighter.
    if (pen.angular) return false;
    constexpr double tinyGap = 0.1; // millimetres
    for (size_t i = 1; i < pattern.size(); i += 2)
        if (pattern[i] > tinyGap) return false;
    return true;
}

// The length of a line from its start to each of its corners.
template<class Corner> ZqArray<double> lengthsTo(const ZqArray<Corner>& line)
{
    ZqArray<double> lengths{0};
    for (size_t i = 1; i < line.size(); ++i)
        lengths.push_back(lengths.back() + distance(placeOf(line[i - 1]), placeOf(line[i])));
    return lengths;
}

// A part of a line: the lengths from the start of the line to both ends of the part.
struct Interval {
    double from, to;
};

template<class Corner>
ZqArray<Corner> cutOut(const ZqArray<Corner>& line, const ZqArray<double>& lengths, const Interval& interval)
{
    const auto at = [&](size_t next, double length) { // before the next corner
        const double whole = lengths[next] - lengths[next - 1];
        return between(line[next - 1], line[next], whole > 0 ? (length - lengths[next - 1]) / whole : 0);
    };
    const auto after = [&](double length) {
        return size_t(std::ranges::upper_bound(lengths, length) - lengths.begin());
    };
    size_t next = std::clamp<size_t>(after(interval.from), 1, line.size() - 1);
    ZqArray<Corner> part{at(next, interval.from)};
    for (; next + 1 < line.size() && lengths[next] < interval.to; ++next)
        part.push_back(line[next]);
    part.push_back(at(next, interval.to));
    return part;
}

// If the last interval of a closed line leads into the first one, joins them, and appends the corners again so that the
// line is long enough. The line must repeat its first corner at the end.
template<class Corner> void joinEnds(ZqArray<Corner>& line, ZqArray<double>& lengths, ZqArray<Interval>& intervals)
{
    const double whole = lengths.back();
    if (intervals.size() < 2 || intervals.front().from > 0 || intervals.back().to < whole - samePlace) return;
    intervals.back().to = whole + intervals.front().to;
    intervals.erase(intervals.begin());
    for (size_t i = 1, count = line.size(); i < count; ++i) {
        line.push_back(Corner(line[i]));
        lengths.push_back(whole + lengths[i]);
    }
}

// The part of a straight line that is inside an area, as fractions of its length. If from > to, nothing is inside.
struct Part {
    double from = 0, to = 1;

    // Keeps only what is between two limits along one axis. `way` is how far the line leads along that axis.
    void keep(double start, double way, double least, double most)
    {
        if (way == 0) {
            if (start < least || start > most) to = -1;
            return;
        }
        const double in = (least - start) / way, out = (most - start) / way;
        from = std::max(from, std::min(in, out));
        to = std::min(to, std::max(in, out));
    }
};

Part partWithin(const Rectangle& area, const ZqGePoint2d& start, const ZqGePoint2d& end)
{
    Part part;
    part.keep(start.x, end.x - start.x, area.left, area.right);
    part.keep(start.y, end.y - start.y, area.bottom, area.top);
    return part;
}

// The intervals of a line, between two of its corners, that are inside an area. If the line is dashed, each of them
// begins where a pattern begins, so that the dashes stay where they are.
template<class Corner> ZqArray<Interval> within(const Rectangle& area, const ZqArray<Corner>& line,
    const ZqArray<double>& lengths, size_t first, size_t last, double pattern)
{
    ZqArray<Interval> intervals;
    for (size_t i = first; i < last; ++i) {
        const ZqGePoint2d &start = placeOf(line[i]), &end = placeOf(line[i + 1]);
        const Part part = partWithin(area, start, end);
        if (!(part.from <= part.to)) continue;
        const double length = lengths[i + 1] - lengths[i];
        double from = lengths[i] + part.from * length;
        const double to = part.to < 1 ? lengths[i] + part.to * length : lengths[i + 1];
        if (pattern > 0) from = lengths[first] + std::floor((from - lengths[first]) / pattern) * pattern;
        if (!intervals.empty() && from <= intervals.back().to)
            intervals.back().to = to;
        else
            intervals.push_back({from, to});
    }
    return intervals;
}

// Returns the part of a polygon that is inside a rectangle.
ZqArray<ZqGePoint2d> cut(ZqArray<ZqGePoint2d> outline, const Rectangle& area)
{
    const auto keep = [&outline](double ZqGePoint2d::*axis, double sign, double most) {
        ZqArray<ZqGePoint2d> kept;
        for (size_t i = 0; i < outline.size(); ++i) {
            const ZqGePoint2d &from = outline[i], &to = outline[(i + 1) % outline.size()];
            const double inside = most - sign * (from.*axis), next = most - sign * (to.*axis);
            if (inside >= 0) kept.push_back(from);
            if ((inside >= 0) != (next >= 0)) kept.push_back(between(from, to, inside / (inside - next)));
        }
        outline = std::move(kept);
    };
    keep(&ZqGePoint2d::x, 1, area.right);
    keep(&ZqGePoint2d::x, -1, -area.left);
    keep(&ZqGePoint2d::y, 1, area.top);
    keep(&ZqGePoint2d::y, -1, -area.bottom);
    return outline;
}

// The indices of the real corners of a line, where there must be dashes and not gaps.
template<class Corner> ZqArray<size_t> realCorners(const ZqArray<Corner>& line, bool closed, double deviation)
{
    const size_t count = line.size(), ends = closed ? 0 : 1;
    ZqArray<size_t> corners;
    for (size_t i = ends; i + ends < count; ++i) {
        const ZqGePoint2d &before = placeOf(line[(i + count - 1) % count]), &at = placeOf(line[i]);
        const ZqGePoint2d& after = placeOf(line[(i + 1) % count]);
        const double turn = turnBetween(before, at, after);
        if (isCorner(turn, std::min(distance(before, at), distance(at, after)), deviation)) corners.push_back(i);
    }
    return corners;
}

// Makes a closed line begin and end at its first real corner, if it has one.
template<class Corner> void openAtCorner(ZqArray<Corner>& line, ZqArray<size_t>& corners)
{
    const size_t shift = corners.empty() ? 0 : corners.front();
    std::rotate(line.begin(), line.begin() + ptrdiff_t(shift), line.end());
    line.push_back(Corner(line.front()));
    for (size_t& corner : corners)
        corner -= shift;
    if (!corners.empty()) corners.erase(corners.begin());
}

// The corners where the pattern starts again. A section that is too short for a gap is joined with the next one,
// because otherwise a line with many corners would look continuous.
ZqArray<size_t> patternEnds(
    const ZqArray<double>& lengths, const ZqArray<size_t>& corners, const ZqArray<double>& pattern)
{
    const double least = pattern.front() + lengthOf(pattern) / 2;
    ZqArray<size_t> ends;
    for (double start = 0; const size_t corner : corners)
        if (lengths[corner] - start >= least) {
            ends.push_back(corner);
            start = lengths[corner];
        }
    const size_t last = lengths.size() - 1;
    const double rest = lengths[last] - (ends.empty() ? 0 : lengths[ends.back()]);
    if (!ends.empty() && rest < least) ends.pop_back();
    ends.push_back(last);
    return ends;
}

// The factor by which a pattern must be stretched so that the last dash ends where the line ends. 0 if the line is too
// short for a gap.
double stretchFor(const ZqArray<double>& pattern, double length, bool closed)
{
    const double whole = lengthOf(pattern), last = closed ? 0 : pattern.front();
    const double times = std::round((length - last) / whole);
    return times >= 1 ? length / (times * whole + last) : 0;
}

// The dashes that are inside an area. Dashes that meet at a corner are joined.
template<class Corner> ZqArray<Interval> dashesOf(ZqArray<Corner>& line, ZqArray<double>& lengths,
    const ZqArray<size_t>& ends, bool closed, const ZqArray<double>& pattern, const Rectangle& area)
{
    ZqArray<Interval> dashes;
    const auto add = [&dashes](const Interval& dash) {
        if (!dashes.empty() && dash.from <= dashes.back().to + samePoint)
            dashes.back().to = std::max(dashes.back().to, dash.to);
        else if (dash.from < dash.to)
            dashes.push_back(dash);
    };
    for (size_t start = 0; const size_t end : ends) {
        const double stretch = stretchFor(pattern, lengths[end] - lengths[start], closed && ends.size() == 1);
        if (stretch == 0) add({lengths[start], lengths[end]});
        const double whole = lengthOf(pattern) * stretch;
        for (const Interval& part : within(area, line, lengths, start, end, whole)) {
            const double patterns = whole > 0 ? std::ceil((part.to - part.from - samePoint) / whole) : 0;
            for (double done = 0; done < patterns && dashes.size() < maxPoints / 4; ++done) {
                double at = part.from + done * whole;
                for (size_t i = 0; i < pattern.size(); i += 2) {
                    add({at, std::min(at + pattern[i] * stretch, lengths[end])});
                    at += (pattern[i] + pattern[i + 1]) * stretch;
                }
            }
        }
        start = end;
    }
    if (closed) joinEnds(line, lengths, dashes);
    return dashes;
}

// Widens a line wherever half its width is below `least`. Returns half its greatest width, and whether it has the same
// width everywhere.
std::pair<double, bool> thicken(ZqArray<WideCorner>& line, bool closed, double least)
{
    const size_t count = line.size();
    const auto eachEdge = [&](const auto& function) {
        for (size_t i = 0; i + (closed ? 0 : 1) < count; ++i) {
            WideCorner &from = line[i], &to = line[(i + 1) % count];
            const double length = distance(from.at, to.at);
            const ZqGePoint2d aside{(from.at.y - to.at.y) / length, (to.at.x - from.at.x) / length};
            for (ZqGePoint2d* const edge : {&from.after, &to.before})
                function(*edge, aside, edge->x * aside.x + edge->y * aside.y);
        }
    };
    double side = 0; // negative if the drawing is mirrored, so that the left edge is on the right
    eachEdge([&](ZqGePoint2d&, const ZqGePoint2d&, double across) {
        if (std::abs(across) > std::abs(side)) side = across;
    });
    double thinnest = std::numeric_limits<double>::max(), widest = least;
    eachEdge([&](ZqGePoint2d& edge, const ZqGePoint2d& aside, double across) {
        if (std::abs(across) < least) {
            across = std::copysign(least, side);
            edge = {aside.x * across, aside.y * across};
        }
        thinnest = std::min(thinnest, std::abs(across));
        widest = std::max(widest, std::hypot(edge.x, edge.y));
    });
    return {widest, widest - thinnest <= widest * 1e-6};
}

}

bool isCorner(double turn, double shorterSide, double deviation)
{
    constexpr double rounding = 1.01;
    return turn > sharpCorner && shorterSide / 2 * std::tan(turn / 4) > deviation * rounding;
}

bool meets(DisplayList::Kind kind, std::span<const ZqGePoint2d> points, const Rectangle& area)
{
    int turns = 0; // how often the points lead around the area
    const size_t sides = points.size() - (kind == DisplayList::stroke);
    for (size_t i = 0; i < sides; ++i) {
        const ZqGePoint2d &from = points[i], &to = points[(i + 1) % points.size()];
        const Part part = partWithin(area, from, to);
        if (part.from <= part.to) return true;
        const bool isUp = to.y > area.bottom;
        if ((from.y > area.bottom) == isUp) continue;
        if (between(from, to, (area.bottom - from.y) / (to.y - from.y)).x > area.left) turns += isUp ? 1 : -1;
    }
    return kind == DisplayList::fill && turns != 0;
}

ZqArray<ZqArray<ZqGePoint2d>> cutIntoDashes(
    std::span<const ZqGePoint2d> points, bool closed, const ZqArray<double>& pattern)
{
    ZqArray<ZqGePoint2d> line(points.begin(), points.end());
    if (closed) line.push_back(ZqGePoint2d(line.front()));
    const ZqArray<double> lengths = lengthsTo(line);
    const double length = lengths.back();
    ZqArray<ZqArray<ZqGePoint2d>> dashes;
    double at = 0;
    for (size_t i = 0; at + samePoint < length; i = (i + 2) % pattern.size()) {
        dashes.push_back(cutOut(line, lengths, {at, std::min(at + pattern[i], length)}));
        at += pattern[i] + pattern[i + 1];
    }
    return dashes;
}

void Strokes::add(DisplayList::Item item)
{
    if (item.pen.dashes >= 0 && looksContinuous(item.pen, page_.dashes[size_t(item.pen.dashes)])) item.pen.dashes = -1;
    if (item.kind != DisplayList::fill && item.pen.dashes >= 0)
        addDashed(item);
    else
        place(item, cutMargin);
}

void Strokes::addDashed(DisplayList::Item item)
{
    if (isOutside(item, boxAround(std::span(page_.points).subspan(item.first)))) return page_.points.resize(item.first);
    ZqArray<ZqGePoint2d> line;
    for (size_t i = item.first; i < page_.points.size(); ++i)
        if (line.empty() || distance(line.back(), page_.points[i]) > 0) line.push_back(page_.points[i]);
    page_.points.resize(item.first);
    bool closed = item.kind == DisplayList::closedStroke;
    if (line.size() > 2 && distance(line.front(), line.back()) < samePlace) { // a circle, for example
        line.pop_back();
        closed = true;
    }
    if (line.size() < 3) closed = false;

    ZqArray<size_t> corners = realCorners(line, closed, deviation_);
    if (closed) openAtCorner(line, corners);
    ZqArray<double> lengths = lengthsTo(line);
    const ZqArray<size_t> ends = patternEnds(lengths, corners, page_.dashes[size_t(item.pen.dashes)]);
    // Transparent lines that meet would darken each other at the corner, so each dash becomes a separate line.
    if (ends.size() > 1 && isTranslucent(item.pen)) {
        const ZqArray<double> pattern = page_.dashes[size_t(std::exchange(item.pen.dashes, -1))];
        item.kind = DisplayList::stroke;
        const Rectangle near = grown(seen, item.pen.width * maxTipLength / 2);
        for (const Interval& dash : dashesOf(line, lengths, ends, closed, pattern, near))
            append(item, cutOut(line, lengths, dash));
        return;
    }
    const bool isWhole = closed && ends.size() == 1; // without corners, so that the pattern goes all the way round
    item.kind = isWhole ? DisplayList::closedStroke : DisplayList::stroke;
    const int dashes = item.pen.dashes;
    for (size_t start = 0; const size_t end : ends) {
        item.pen.dashes = fittedDashes(dashes, lengths[end] - lengths[start], isWhole);
        append(item, std::span(line).subspan(start, end + (isWhole ? 0 : 1) - start));
        start = end;
        const bool isLast = end + 1 == line.size();
        if (item.pen.angular && !isWhole && (closed || !isLast))
            addCorner(item, line[end - 1], line[end], line[isLast ? 1 : end + 1], page_.dashes[size_t(dashes)].front());
    }
}

// Two lines with cut ends leave a notch where they meet at a corner. This fills it, by a line that covers no more than
// the dashes at the corner.
void Strokes::addCorner(
    DisplayList::Item item, const ZqGePoint2d& before, const ZqGePoint2d& at, const ZqGePoint2d& after, double dash)
{
    const auto towards = [&](const ZqGePoint2d& end) {
        return between(at, end, std::min(dash / 2 / distance(at, end), 1.0));
    };
    item.pen.dashes = -1;
    append(item, std::array{towards(before), at, towards(after)});
}

int Strokes::fittedDashes(int dashes, double length, bool closed)
{
    const double stretch = stretchFor(page_.dashes[size_t(dashes)], length, closed);
    if (stretch == 0) return -1;
    // For a closed line, the pattern is rounded up. If it were a little too short, a tiny dash would follow at the end,
    // and its corner with the first dash might have a long tip.
    const int steps = int(closed ? std::floor(stretch * finestStretch) + 1 : std::round(stretch * finestStretch));
    const auto [found, isNew] = fitted_.try_emplace({dashes, steps}, dashes);
    if (isNew && steps != finestStretch) {
        ZqArray<double> stretched = page_.dashes[size_t(dashes)];
        for (double& dash : stretched)
            dash *= double(steps) / finestStretch;
        found->second = int(page_.dashes.size());
        page_.dashes.push_back(std::move(stretched));
    }
    return found->second;
}

// If a line has cut ends, its dots must be as long as the line is wide.
int Strokes::wideDashes(int dashes, double width)
{
    const auto [found, isNew] = wide_.try_emplace({dashes, width}, dashes);
    if (!isNew) return found->second;
    ZqArray<double> broad = page_.dashes[size_t(dashes)];
    for (size_t i = 0; i < broad.size(); i += 2) // skips the gaps, which may be as short as a dot
        if (broad[i] == DisplayList::dot) broad[i] = width;
    if (broad == page_.dashes[size_t(dashes)]) return dashes;
    found->second = int(page_.dashes.size());
    page_.dashes.push_back(std::move(broad));
    return found->second;
}

void Strokes::addWide(DisplayList::Item item, const ZqArray<WideCorner>& corners, bool closed)
{
    ZqArray<WideCorner> line;
    for (const WideCorner& corner : corners)
        if (line.empty() || distance(line.back().at, corner.at) > samePoint)
            line.push_back(corner);
        else
            line.back().after = corner.after;
    if (closed && line.size() > 1 && distance(line.back().at, line.front().at) <= samePoint) {
        line.front().before = line.back().before;
        line.pop_back();
    }
    if (line.size() == 1) return append(item, std::array{line[0].at});
    const auto [halfWidth, isEven] = thicken(line, closed, item.pen.width / 2);
    if (item.pen.dashes >= 0) item.pen.dashes = wideDashes(item.pen.dashes, 2 * halfWidth);
    if (isEven) {
        item.pen.width = float(2 * halfWidth);
        item.pen.angular = true;
        item.kind = closed ? DisplayList::closedStroke : DisplayList::stroke;
        item.first = uint32_t(page_.points.size());
        for (const WideCorner& corner : line)
            page_.points.push_back(corner.at);
        return add(item);
    }

    item.kind = DisplayList::fill;
    if (item.pen.dashes < 0) return append(item, outlineOf(line, closed));
    const ZqArray<double> pattern = page_.dashes[size_t(std::exchange(item.pen.dashes, -1))];
    ZqArray<size_t> turns = realCorners(line, closed, deviation_);
    ZqArray<WideCorner> opened = line;
    if (closed) openAtCorner(opened, turns);
    ZqArray<double> lengths = lengthsTo(opened);
    if (stretchFor(pattern, lengths.back(), closed) == 0) return append(item, outlineOf(line, closed));
    const ZqArray<size_t> ends = patternEnds(lengths, turns, pattern);
    for (const Interval& dash : dashesOf(opened, lengths, ends, closed, pattern, grown(seen, maxTipLength * halfWidth)))
        append(item, outlineOf(cutOut(opened, lengths, dash), false));
}

void Strokes::append(DisplayList::Item item, std::span<const ZqGePoint2d> points)
{
    item.first = uint32_t(page_.points.size());
    page_.points.insert(page_.points.end(), points.begin(), points.end());
    place(item, cutMargin);
}

bool Strokes::isOutside(const DisplayList::Item& item, const Rectangle& box) const
{
    const Rectangle near = grown(seen, item.pen.width * (item.pen.angular ? maxTipLength / 2 : 1));
    return !overlap(near, box) ||
        (!contains(near, box) && !meets(item.kind, std::span(page_.points).subspan(item.first), near));
}

void Strokes::place(const DisplayList::Item& item, double margin)
{
    const std::span points = std::span(page_.points).subspan(item.first);
    const Rectangle box = boxAround(points);
    if (isOutside(item, box)) return page_.points.resize(item.first);
    const Rectangle kept = grown(seen, margin + reachOf(item, points));
    if (contains(kept, box)) return push(item);

    ZqArray<ZqGePoint2d> line(points.begin(), points.end());
    if (item.kind == DisplayList::fill) {
        page_.points.resize(item.first);
        return push(item, cut(std::move(line), kept));
    }
    const bool closed = item.kind == DisplayList::closedStroke;
    if (closed) line.push_back(ZqGePoint2d(line.front()));
    ZqArray<double> lengths = lengthsTo(line);
    const double pattern = item.pen.dashes >= 0 ? lengthOf(page_.dashes[size_t(item.pen.dashes)]) : 0;
    ZqArray<Interval> intervals = within(kept, line, lengths, 0, line.size() - 1, pattern);
    if (closed) joinEnds(line, lengths, intervals);
    if (intervals.size() > 1 && isTranslucent(item.pen) && margin < translucentMargin)
        return place(item, translucentMargin);

    page_.points.resize(item.first);
    DisplayList::Item part = item;
    part.kind = DisplayList::stroke;
    for (const Interval& interval : intervals)
        push(part, cutOut(line, lengths, interval));
}

void Strokes::push(DisplayList::Item item, std::span<const ZqGePoint2d> points)
{
    if (points.empty()) return;
    item.first = uint32_t(page_.points.size());
    page_.points.insert(page_.points.end(), points.begin(), points.end());
    push(item);
}

// The item gets all points of the page from item.first on.
void Strokes::push(DisplayList::Item item)
{
    item.count = uint32_t(page_.points.size() - item.first);
    if (item.kind != DisplayList::fill && item.pen.dashes >= 0) dashEnds_ += dashEnds(page_, item);
    page_.items.push_back(item);
}

}
