#include "host/plot/Painter.h"
#include "host/drawing/Plane.h"
#include "host/plot/ErrorHandler.h"
#include "host/plot/WideLine.h"
#include "qvxcore/Scope.h"

#include <algorithm>
#include <limits>
#include <numeric>

namespace host {
namespace {

constexpr size_t mostPoints = 50'000'000; // of a page; a letter takes as much memory as one
constexpr size_t pointsOfAText = 16;      // that it takes besides, and so does an image
constexpr size_t mostSeen = 500'000'000;  // points that lie on the page or beside it
constexpr int askedAgainAfter = 100;      // entities
constexpr size_t deepestNesting = 100;    // of blocks

// Lines that lead farther than this beyond the paper, in millimetres, are cut there: file formats count in small
// numbers, and viewers would count dashes for ever.
constexpr double farOutside = 10'000;
constexpr double thinnestWall = 0.01;    // millimetres on paper
constexpr double samePlace = 0.01;       // millimetres, between the ends of what is closed
constexpr double sharpCorner = 0.3;      // of walls and dashed lines; what bends less is round
constexpr int finestStretch = 10'000;    // of dashes: so many steps to their own length
constexpr double largestLetter = 5'000;  // larger ones are too much for the libraries that draw them
constexpr double largestImage = 100'000; // and larger ones of these for viewers

using Rectangle = DisplayList::Rectangle;

bool overlap(const Rectangle& a, const Rectangle& b)
{
    return a.left <= b.right && b.left <= a.right && a.bottom <= b.top && b.bottom <= a.top;
}

bool contains(const Rectangle& a, const Rectangle& b)
{
    return a.left <= b.left && a.bottom <= b.bottom && a.right >= b.right && a.top >= b.top;
}

Rectangle grown(const Rectangle& area, double by)
{
    return {area.left - by, area.bottom - by, area.right + by, area.top + by};
}

Rectangle boxAround(const ZqGePoint2d* points, size_t count)
{
    Rectangle box = nowhere;
    for (size_t i = 0; i < count; ++i)
        box.reach(points[i].x, points[i].y);
    return box;
}

double distance(const ZqGePoint2d& a, const ZqGePoint2d& b) { return std::hypot(b.x - a.x, b.y - a.y); }

// By how much a line changes its direction at b.
double turnBetween(const ZqGePoint2d& a, const ZqGePoint2d& b, const ZqGePoint2d& c)
{
    const double inX = b.x - a.x, inY = b.y - a.y, outX = c.x - b.x, outY = c.y - b.y;
    return std::abs(std::atan2(inX * outY - inY * outX, inX * outX + inY * outY));
}

bool isFlat(const PlaneMatrix& m) { return !(std::abs(m.xx * m.yy - m.xy * m.yx) > 1e-6); }

ZqGeMatrix3d fromModelToSheet(const ZqDbViewport& viewport)
{
    ZqGeMatrix3d size, toCenter;
    size.setToScaling({viewport.customScale, viewport.customScale, viewport.customScale});
    toCenter.setToTranslation(viewport.center - ZqGePoint3d());
    return toCenter * size * viewMatrix(viewport);
}

// The part of a line within an area, in fractions of its length. None: from > to.
struct Part {
    double from = 0, to = 1;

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

}

ZqGeMatrix3d viewMatrix(const ZqDbViewport& view)
{
    const ZqGeVector3d z = ZqGeVector3d(view.viewDirection).normalize();
    const ZqGeVector3d x = z.perpVector();
    ZqGeMatrix3d axes, twist;
    axes.setCoordSystem(view.viewTarget, x, z.crossProduct(x), z);
    twist.setToRotation(view.twist, {0, 0, 1});
    return twist * axes.inverse();
}

Painter::Painter(
    DisplayList& page, const ZqDbDatabase* drawing, const ZqGeMatrix3d& matrix, const Rectangle& area, double deviation)
    : page_(page),
      deviation_(deviation),
      looks_(page, drawing),
      matrices_{matrix},
      unit_(scale())
{
    looks_.layer({});
    show(area);
}

void Painter::show(const Rectangle& area)
{
    area_ = area;
    clip_ = -1;
    if (contains(area, {0, 0, page_.width, page_.height})) return;
    clip_ = int(page_.clips.size());
    page_.clips.push_back(area);
}

bool Painter::isFull() const
{
    const size_t pictures = page_.texts.size() + page_.images.size();
    return page_.points.size() + letters_ + pointsOfAText * pictures > mostPoints || seen_ > mostSeen;
}

double Painter::scale() const
{
    const auto& m = matrices_.back().entry;
    return std::max({std::hypot(m[0][0], m[1][0]), std::hypot(m[0][1], m[1][1]), std::hypot(m[0][2], m[1][2])});
}

bool Painter::draw(const ZqGiDrawable* drawable)
{
    const auto entity = zqrxCast<ZqDbEntity>(drawable);
    if (!entity) {
        drawable->worldDraw(&world_);
        return isStopped();
    }
    const bool isAsked = progress && ++drawn_ % askedAgainAfter == 0;
    if (isFull() || (isAsked && (progress->isPlotCancelled() || progress->isSheetCancelled()))) isStopped_ = true;
    if (isStopped_) return true;

    const Look outer = look_;
    look_ = looks_.of(*entity, outer, unit_);
    look_.pen.clip = clip_;
    if (entity->visibility == 0 && !look_.layer->isFrozen && path_.size() < deepestNesting) {
        if (const auto viewport = zqrxCast<ZqDbViewport>(entity))
            drawModel(*viewport);
        else
            drawNoted(*entity);
    }
    look_ = outer;
    return isStopped();
}

// What draws itself is told to the metadata, with the block references around it.
void Painter::drawNoted(const ZqDbEntity& entity)
{
    const int outerNode = node_;
    if (metadata) {
        ZqQXREntityInfo& info = metadata->currentEntityInfo();
        info.begin(entity, path_);
        metadata->notifyBeginEntity();
        node_ = 0;
        info.findNode(entity.objectId(), path_, node_);
    }
    path_.push_back(entity.objectId());
    if (const auto insert = zqrxCast<ZqDbBlockReference>(&entity)) {
        const auto block = zqdbOpen<ZqDbBlockTableRecord>(insert->blockTableRecord);
        if (block && block->isFromExternalReference() && !block->externalDatabase)
            warnOf(Lack::linkedDrawing, block->pathName);
    }
    const auto curve = zqrxCast<ZqDbCurve>(&entity);
    const QVXCore::ValueOverride rise(rise_, curve ? curve->normal * curve->thickness : ZqGeVector3d());
    entity.worldDraw(&world_);
    path_.pop_back();
    if (metadata) metadata->notifyEndEntity();
    node_ = outerNode;
}

void Painter::drawModel(const ZqDbViewport& viewport)
{
    const ZqDbDatabase* const drawing = viewport.objectId().database();
    const auto model = zqdbOpen<ZqDbBlockTableRecord>(drawing ? drawing->modelSpace : ZqDbObjectId());
    if (!model || !viewport.isOn || viewport.number == 1 || inModel_) return;

    const Rectangle seen = common(area_, frameOf(viewport));
    if (!(seen.left < seen.right && seen.bottom < seen.top)) return;

    std::map<Layer*, Layer> frozen;
    for (const ZqDbObjectId id : viewport.frozenLayers) {
        Layer& layer = looks_.layer(id);
        frozen.emplace(&layer, layer);
        layer.isHidden = layer.isFrozen = true;
    }
    pushModelTransform(fromModelToSheet(viewport));
    {
        const QVXCore::ValueOverride unit(unit_, scale());
        const QVXCore::ValueOverride area(area_, area_);
        const QVXCore::ValueOverride clip(clip_, clip_);
        const QVXCore::ValueOverride inModel(inModel_, true);
        show(seen);
        look_ = {};
        for (const ZqDbObjectId id : model->entities)
            if (const auto entity = zqdbOpen<ZqDbEntity>(id); entity && draw(entity.get())) break;
    }
    popModelTransform();
    for (const auto& [layer, before] : frozen)
        *layer = before;
}

Rectangle Painter::frameOf(const ZqDbViewport& viewport) const
{
    const ZqGeVector3d half{viewport.width / 2, viewport.height / 2, 0};
    Rectangle frame = nowhere;
    for (const ZqGePoint3d& corner : {viewport.center - half, viewport.center + half}) {
        const ZqGePoint3d at = ZqGePoint3d(corner).transformBy(matrices_.back());
        frame.reach(at.x, at.y);
    }
    return frame;
}

PlaneMatrix Painter::placed(const ZqGePoint3d& origin, const ZqGeVector3d& x, const ZqGeVector3d& y) const
{
    const ZqGePoint3d o = ZqGePoint3d(origin).transformBy(matrices_.back());
    const ZqGeVector3d a = ZqGeVector3d(x).transformBy(matrices_.back());
    const ZqGeVector3d b = ZqGeVector3d(y).transformBy(matrices_.back());
    return {a.x, a.y, b.x, b.y, o.x, o.y};
}

bool Painter::circle(const ZqGePoint3d& center, double radius, const ZqGeVector3d& normal)
{
    return circularArc(center, radius, normal, normal.perpVector(), 2 * std::numbers::pi);
}

bool Painter::circularArc(
    const ZqGePoint3d& center, double radius, const ZqGeVector3d& normal, const ZqGeVector3d& start, double sweep)
{
    if (isHidden()) return isStopped();
    ZqGeCircArc3d arc(center, normal, radius);
    arc.refVec = start;
    const ZqArray<ZqGePoint3d> points = arc.getSamplePoints(0, sweep, world_.deviation(center));
    return polyline(int(points.size()), points.data());
}

bool Painter::polyline(int count, const ZqGePoint3d* points)
{
    return add(DisplayList::stroke, look_.pen, count, points);
}

bool Painter::polygon(int count, const ZqGePoint3d* points) { return add(DisplayList::fill, look_.pen, count, points); }

bool Painter::pline(const ZqDbPolyline& line)
{
    const int vertices = int(line.vertices.size()), parts = line.closed ? vertices : vertices - 1;
    if (isHidden() || vertices == 0) return isStopped();

    // Arcs become chords, along which the width changes evenly.
    ZqArray<WideCorner> corners{{line.getPointAt(0), 0, 0}};
    for (int i = 0; i < parts; ++i) {
        const ZqDbPolyline::Vertex& from = line.vertices[i];
        corners.back().after = from.startWidth / 2;
        ZqArray<ZqGePoint3d> way{{}, line.getPointAt((i + 1) % vertices)};
        if (from.bulge != 0) {
            const ZqGeCircArc3d arc = line.getArcSegAt(i);
            way = chordsOf(arc, world_.deviation(arc.center), line.vertices.size());
        }
        for (size_t j = 1; j < way.size(); ++j) {
            const double width =
                from.startWidth + (from.endWidth - from.startWidth) * double(j) / double(way.size() - 1);
            corners.push_back({way[j], width / 2, width / 2});
        }
    }
    if (line.closed && corners.size() > 1) {
        corners.front().before = corners.back().before;
        corners.pop_back();
    } else {
        corners.front().before = corners.front().after;
        corners.back().after = corners.back().before;
    }
    return addWideLine(corners, line.closed, line.normal);
}

bool Painter::addWideLine(const ZqArray<WideCorner>& corners, bool closed, const ZqGeVector3d& normal)
{
    double thinnest = std::numeric_limits<double>::max(), widest = 0;
    ZqArray<ZqGePoint3d> points;
    for (const WideCorner& corner : corners) {
        thinnest = std::min({thinnest, corner.before, corner.after});
        widest = std::max({widest, corner.before, corner.after});
        points.push_back(corner.at);
    }

    DisplayList::Pen pen = look_.pen;
    const ZqGeVector3d x = normal.perpVector();
    const PlaneMatrix plane = placed({}, x, normal.crossProduct(x));
    const double size = std::hypot(plane.xx, plane.yx);
    const bool keepsShape = std::abs(size - std::hypot(plane.xy, plane.yy)) < size * 1e-6;
    if (widest > 0 && thinnest == widest && keepsShape) {
        pen.width = std::max(pen.width, float(2 * widest * size));
        pen.angular = true;
    } else if (widest > 0) {
        for (const ZqArray<ZqGePoint3d>& area : wideLineAreas(corners, closed, normal))
            polygon(int(area.size()), area.data());
        if (thinnest > 0) return isStopped();
    }
    return add(closed ? DisplayList::closedStroke : DisplayList::stroke, pen, int(points.size()), points.data());
}

bool Painter::textStyled(const ZqGePoint3d& position, const ZqGeVector3d& normal, const ZqGeVector3d& direction,
    ZqText text, const ZqGiTextStyle& style)
{
    const ZqGeVector3d along = ZqGeVector3d(direction).normalize();
    const ZqGeVector3d up = normal.crossProduct(along) + along * std::tan(style.obliquingAngle);
    const PlaneMatrix matrix = placed(position, along * (style.textSize * style.widthFactor), up * style.textSize);
    const double height = std::hypot(matrix.xy, matrix.yy), width = std::hypot(matrix.xx, matrix.yx);
    const double reach = 2 * height + 3 * width * double(text.size()); // no letter is wider than that
    const Rectangle around = grown({matrix.x0, matrix.y0, matrix.x0, matrix.y0}, reach);
    if (isHidden() || text.empty() || isFlat(matrix) || std::max(width, height) > largestLetter ||
        !overlap(around, area_))
        return isStopped();
    page_.items.push_back({look_.pen, node_, DisplayList::text, uint32_t(page_.texts.size())});
    page_.texts.push_back({ZqString(text), style.fileName, matrix});
    letters_ += text.size();
    return isStopped();
}

bool Painter::image(const ZqDbImage& image)
{
    const PlaneMatrix matrix = placed(image.origin, image.u, image.v);
    if (isHidden() || isFlat(matrix)) return isStopped();
    const auto file = zqdbOpen<ZqDbFileReference>(image.definition);
    const double size = std::max(std::hypot(matrix.xx, matrix.yx), std::hypot(matrix.xy, matrix.yy));
    if (file && file->isLoaded && size <= largestImage) {
        page_.items.push_back({look_.pen, node_, DisplayList::image, uint32_t(page_.images.size())});
        page_.images.push_back({file->activeFileName, matrix});
        return isStopped();
    }

    // Where an image is missing, a frame says which.
    if (file && !file->isLoaded) warnOf(Lack::image, file->sourceFileName);
    const ZqGePoint3d right = image.origin + image.u, top = right + image.v;
    const ZqGePoint3d frame[] = {image.origin, right, top, image.origin + image.v};
    add(DisplayList::closedStroke, look_.pen, 4, frame);
    const ZqString name = file ? file->sourceFileName : ZqString();
    ZqGiTextStyle style{ZqDbTextStyleTableRecord().fileName};
    style.textSize = std::min(image.v.length() / 3, image.u.length() / double(name.size() + 1));
    const ZqGeVector3d normal = image.u.crossProduct(image.v).normalize();
    return textStyled(image.origin + (image.u + image.v) * 0.1, normal, image.u, name, style);
}

// Its upper edge, and a line at each end and corner. Seen from above there is none.
void Painter::addWall(DisplayList::Kind kind, const DisplayList::Pen& pen, int count, const ZqGePoint3d* points)
{
    const ZqGeVector3d rise = std::exchange(rise_, {});
    const ZqGeVector3d seen = ZqGeVector3d(rise).transformBy(matrices_.back());
    if (std::hypot(seen.x, seen.y) > thinnestWall) {
        ZqArray<ZqGePoint3d> upper(points, points + count);
        for (ZqGePoint3d& point : upper)
            point = point + rise;
        add(kind, pen, count, upper.data());
        for (int i = 0; i < count; ++i) {
            const bool isEnd = i == 0 || i + 1 == count;
            if (!isEnd && (points[i] - points[i - 1]).angleTo(points[i + 1] - points[i]) < sharpCorner) continue;
            const ZqGePoint3d edge[] = {points[i], upper[i]};
            add(DisplayList::stroke, pen, 2, edge);
        }
    }
    rise_ = rise;
}

bool Painter::add(DisplayList::Kind kind, const DisplayList::Pen& pen, int count, const ZqGePoint3d* points)
{
    if (isHidden() || count <= 0) return isStopped();
    if (rise_.length() > 0 && kind != DisplayList::fill) addWall(kind, pen, count, points);
    seen_ += size_t(count);
    const size_t first = page_.points.size();
    const auto& m = matrices_.back().entry;
    for (const ZqGePoint3d* p = points; p != points + count; ++p)
        page_.points.push_back({m[0][0] * p->x + m[0][1] * p->y + m[0][2] * p->z + m[0][3],
            m[1][0] * p->x + m[1][1] * p->y + m[1][2] * p->z + m[1][3]});
    if (kind != DisplayList::fill && pen.dashes >= 0)
        placeDashed(kind, pen, first);
    else
        place(kind, pen, first);
    return isStopped();
}

// Dashes lie at both ends of a line and at its corners: each part between them has its own length of dashes.
void Painter::placeDashed(DisplayList::Kind kind, const DisplayList::Pen& pen, size_t first)
{
    const Rectangle box = boxAround(&page_.points[first], page_.points.size() - first);
    if (!overlap(grown(box, pen.width * 5), area_)) return page_.points.resize(first);
    ZqArray<ZqGePoint2d> path;
    for (size_t i = first; i < page_.points.size(); ++i)
        if (path.empty() || distance(path.back(), page_.points[i]) > 0) path.push_back(page_.points[i]);
    page_.points.resize(first);
    bool closed = kind == DisplayList::closedStroke;
    if (path.size() > 2 && distance(path.front(), path.back()) < samePlace) { // a circle, for one
        path.pop_back();
        closed = true;
    }
    if (path.size() < 3) closed = false;

    // Parts that meet would darken each other where something shines through, so there the line stays whole.
    const size_t count = path.size();
    ZqArray<size_t> corners;
    if (pen.opacity >= 1 && !page_.multiply)
        for (size_t i = closed ? 0 : 1; i + (closed ? 0 : 1) < count; ++i)
            if (turnBetween(path[(i + count - 1) % count], path[i], path[(i + 1) % count]) > sharpCorner)
                corners.push_back(i);
    if (closed && corners.empty()) return addPath(DisplayList::closedStroke, pen, path);
    if (pen.angular)
        for (const size_t i : corners)
            addCorner(pen, path[(i + count - 1) % count], path[i], path[(i + 1) % count]);
    if (closed) { // it begins at a corner
        std::rotate(path.begin(), path.begin() + ptrdiff_t(corners.front()), path.end());
        path.push_back(path.front());
        for (const size_t shift = corners.front(); size_t & corner : corners)
            corner -= shift;
        corners.erase(corners.begin());
    }
    corners.push_back(path.size() - 1);
    for (size_t start = 0; const size_t corner : corners) {
        addPath(DisplayList::stroke, pen, std::span(path).subspan(start, corner + 1 - start));
        start = corner;
    }
}

// Where the ends of lines are cut, two that meet leave a notch. This fills it, within their last dashes.
void Painter::addCorner(
    const DisplayList::Pen& pen, const ZqGePoint2d& before, const ZqGePoint2d& at, const ZqGePoint2d& after)
{
    DisplayList::Pen whole = pen;
    whole.dashes = -1;
    const size_t first = page_.points.size();
    const auto towards = [&](const ZqGePoint2d& end) {
        const double part = std::min(page_.dashes[size_t(pen.dashes)].front() / 2 / distance(at, end), 1.0);
        page_.points.push_back({at.x + (end.x - at.x) * part, at.y + (end.y - at.y) * part});
    };
    towards(before);
    page_.points.push_back(at);
    towards(after);
    place(DisplayList::stroke, whole, first);
}

void Painter::addPath(DisplayList::Kind kind, const DisplayList::Pen& pen, std::span<const ZqGePoint2d> path)
{
    const bool closed = kind == DisplayList::closedStroke;
    double length = closed ? distance(path.back(), path.front()) : 0;
    for (size_t i = 1; i < path.size(); ++i)
        length += distance(path[i - 1], path[i]);
    DisplayList::Pen fitted = pen;
    fitted.dashes = fittedDashes(pen.dashes, length, closed);
    const size_t first = page_.points.size();
    page_.points.insert(page_.points.end(), path.begin(), path.end());
    place(kind, fitted, first);
}

// Stretched or shrunk, so that the last dash ends where the line does. A line that is too short for a gap has none.
int Painter::fittedDashes(int dashes, double length, bool closed)
{
    const ZqArray<double>& pattern = page_.dashes[size_t(dashes)];
    const double whole = std::accumulate(pattern.begin(), pattern.end(), 0.0), last = closed ? 0 : pattern.front();
    const double times = std::round((length - last) / whole);
    if (!(times >= 1)) return -1;
    const double stretch = length / (times * whole + last);
    const int steps = int(std::lround(stretch * finestStretch));
    const auto [found, isNew] = fitted_.try_emplace({dashes, steps}, dashes);
    if (isNew && steps != finestStretch) {
        ZqArray<double> stretched = pattern;
        for (double& dash : stretched)
            dash *= double(steps) / finestStretch;
        found->second = int(page_.dashes.size());
        page_.dashes.push_back(std::move(stretched));
    }
    return found->second;
}

void Painter::place(DisplayList::Kind kind, const DisplayList::Pen& pen, size_t first)
{
    const size_t count = page_.points.size() - first;
    const Rectangle box = boxAround(&page_.points[first], count);
    const Rectangle most = grown(area_, farOutside);
    if (!overlap(grown(box, pen.width * (pen.angular ? 5 : 1)), area_)) {
        page_.points.resize(first);
    } else if (contains(most, box)) {
        page_.items.push_back({pen, node_, kind, uint32_t(first), uint32_t(count)});
    } else if (kind == DisplayList::fill) {
        for (size_t i = first; i < page_.points.size(); ++i)
            page_.points[i] = {std::clamp(page_.points[i].x, -1e6, 1e6), std::clamp(page_.points[i].y, -1e6, 1e6)};
        page_.items.push_back({pen, node_, kind, uint32_t(first), uint32_t(count)});
    } else {
        ZqArray<ZqGePoint2d> path(page_.points.begin() + ptrdiff_t(first), page_.points.end());
        if (kind == DisplayList::closedStroke) path.push_back(path.front());
        page_.points.resize(first);
        addCut(pen, path, most);
    }
}

void Painter::addCut(const DisplayList::Pen& pen, const ZqArray<ZqGePoint2d>& path, const Rectangle& most)
{
    double pattern = 0;
    if (pen.dashes >= 0)
        for (const double dash : page_.dashes[pen.dashes])
            pattern += dash;

    for (size_t i = 0; i + 1 < path.size(); ++i) {
        const ZqGePoint2d start = path[i], way{path[i + 1].x - start.x, path[i + 1].y - start.y};
        Part part;
        part.keep(start.x, way.x, most.left, most.right);
        part.keep(start.y, way.y, most.bottom, most.top);
        if (!(part.from <= part.to)) continue;
        if (pattern > 0) { // whole patterns are left out, so that the dashes stay where they are
            const double fraction = pattern / std::hypot(way.x, way.y);
            part.from = std::floor(part.from / fraction) * fraction;
        }
        page_.items.push_back({pen, node_, DisplayList::stroke, uint32_t(page_.points.size()), 2});
        for (const double at : {part.from, part.to})
            page_.points.push_back({start.x + way.x * at, start.y + way.y * at});
    }
}

}
