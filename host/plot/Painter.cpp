#include "host/plot/Painter.h"
#include "host/drawing/Plane.h"
#include "host/plot/ErrorHandler.h"
#include "host/plot/TextLine.h"
#include "qvxcore/Scope.h"

#include <algorithm>
#include <array>
#include <optional>
#include <ranges>
#include <utility>

namespace host {
namespace {

constexpr size_t pointsOfAText = 16;           // a text counts as 16 points plus its characters, an image as 16 points
constexpr size_t maxDrawnPoints = 500'000'000; // on the page or outside
constexpr int entitiesPerCheck = 100;          // after this many, it is checked whether the user has cancelled
constexpr int maxNesting = 100;                // more than the blocks of a drawing can have
constexpr double thinnestWall = 0.01;          // millimetres on paper
constexpr double maxFontSize = 5'000;    // millimetres; larger letters are too much for the libraries that draw them
constexpr double maxImageSize = 100'000; // millimetres; larger images are too much for viewers

using Rectangle = DisplayList::Rectangle;

bool isFlat(const PlaneMatrix& m) { return !(std::abs(m.determinant()) > 1e-6); }

ZqGeMatrix3d fromModelToSheet(const ZqDbViewport& viewport)
{
    ZqGeMatrix3d size, toCenter;
    size.setToScaling({viewport.customScale, viewport.customScale, viewport.customScale});
    toCenter.setToTranslation(viewport.center - ZqGePoint3d());
    return toCenter * size * viewMatrix(viewport);
}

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
      matrices_{matrix}
{
    looks_.unitOf(drawing) = scale();
    setVisibleArea(area);
}

void Painter::setVisibleArea(const Rectangle& area)
{
    strokes_.seen = area;
    clip_ = -1;
    if (contains(area, {0, 0, page_.width, page_.height})) return;
    clip_ = int(page_.clips.size());
    page_.clips.push_back(area);
}

bool Painter::isFull() const
{
    const size_t pictures = page_.texts.size() + page_.images.size();
    return strokes_.points() + characters_ + pointsOfAText * pictures > maxPoints || drawnPoints_ > maxDrawnPoints;
}

double Painter::scale() const
{
    const auto& m = matrices_.back().entry;
    return std::max({std::hypot(m[0][0], m[1][0]), std::hypot(m[0][1], m[1][1]), std::hypot(m[0][2], m[1][2])});
}

bool Painter::draw(const ZqGiDrawable* drawable)
{
    // An entity of another module may draw itself again inside itself, even several times.
    if (nesting_ == maxNesting) isTooDeep_ = true;
    if (isTooDeep_) return isStopped();
    const QVXCore::ValueOverride nesting(nesting_, nesting_ + 1);

    const auto entity = zqrxCast<ZqDbEntity>(drawable);
    if (!entity) {
        drawable->worldDraw(&world_);
        return isStopped();
    }
    const bool checksProgress = progress && ++drawnEntities_ % entitiesPerCheck == 0;
    if (isFull() || (checksProgress && (progress->isPlotCancelled() || progress->isSheetCancelled())))
        isStopped_ = true;
    if (isStopped_) return true;

    const Look outer = look_;
    look_ = looks_.of(*entity, outer);
    look_.pen.clip = clip_;
    if (entity->visibility == 0 && !look_.layer->isFrozen) {
        if (const auto viewport = zqrxCast<ZqDbViewport>(entity))
            drawModel(*viewport);
        else
            drawWithMetadata(*entity);
    }
    look_ = outer;
    return isStopped();
}

// Lets an entity draw itself, and notifies the metadata reactors of it.
void Painter::drawWithMetadata(const ZqDbEntity& entity)
{
    const int outerNode = node_;
    if (metadata) {
        ZqQXREntityInfo& info = metadata->currentEntityInfo();
        info.begin(entity, path_);
        isNotifying_ = true; // stays true if a reactor throws
        metadata->notifyBeginEntity();
        isNotifying_ = false;
        node_ = 0;
        info.findNode(entity.objectId(), path_, node_);
    }
    path_.push_back(entity.objectId());
    std::optional<QVXCore::ValueOverride<double>> unit; // for a linked drawing, which may have another unit
    if (const auto insert = zqrxCast<ZqDbBlockReference>(&entity)) {
        const auto block = zqdbOpen<ZqDbBlockTableRecord>(insert->blockTableRecord);
        if (block && block->externalDatabase)
            unit.emplace(looks_.unitOf(block->externalDatabase.get()),
                looks_.unitOf(block->objectId().database()) * std::abs(insert->scale.sx) * insert->linetypeScale);
        else if (block && block->isFromExternalReference() && !block->isCyclicLink(path_))
            warnMissing(Missing::linkedDrawing, block->activePathName);
    }
    const auto curve = zqrxCast<ZqDbCurve>(&entity);
    const QVXCore::ValueOverride rise(rise_, curve ? curve->normal * curve->thickness : ZqGeVector3d());
    const size_t outerBottom = std::exchange(bottom_, matrices_.size());
    bool isDrawn = true;
    try {
        entity.worldDraw(&world_);
    } catch (...) {
        if (isNotifying_) throw; // a reactor failed when it was notified of an entity in this block
        isDrawn = false;         // an entity of another module failed to draw itself
    }
    matrices_.resize(std::exchange(bottom_, outerBottom));
    path_.pop_back();
    // If this entity contained itself without end, drawing continues after the outermost one.
    if (isTooDeep_ && std::ranges::find(path_, entity.objectId()) == path_.end()) isTooDeep_ = isDrawn = false;
    if (!isDrawn) warnMissing(Missing::entity, entity.isA()->name + u' ' + entity.objectId().handle());
    if (metadata) metadata->notifyEndEntity();
    node_ = outerNode;
}

void Painter::drawModel(const ZqDbViewport& viewport)
{
    const ZqDbDatabase* const drawing = viewport.objectId().database();
    const auto model = zqdbOpen<ZqDbBlockTableRecord>(drawing ? drawing->modelSpace : ZqDbObjectId());
    if (!model || !viewport.isOn || viewport.number == 1 || inModel_) return;

    const Rectangle seen = intersection(strokes_.seen, frameOf(viewport));
    if (!(seen.left < seen.right && seen.bottom < seen.top)) return;

    std::map<Layer*, Layer> frozen;
    for (const ZqDbObjectId id : viewport.frozenLayers) {
        Layer& layer = looks_.layer(id);
        frozen.emplace(&layer, layer);
        layer.isHidden = layer.isFrozen = true;
    }
    pushModelTransform(fromModelToSheet(viewport));
    {
        const QVXCore::ValueOverride unit(looks_.unitOf(drawing), scale());
        const QVXCore::ValueOverride area(strokes_.seen, strokes_.seen);
        const QVXCore::ValueOverride clip(clip_, clip_);
        const QVXCore::ValueOverride inModel(inModel_, true);
        setVisibleArea(seen);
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
    Rectangle frame = emptyBox;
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

bool Painter::isSeen(const PlaneMatrix& m, const Rectangle& area) const
{
    const auto& [left, bottom, right, top] = area;
    const std::array corners{m.at(left, bottom), m.at(right, bottom), m.at(right, top), m.at(left, top)};
    return meets(DisplayList::fill, corners, strokes_.seen);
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

bool Painter::polyline(int count, const ZqGePoint3d* points) { return add(DisplayList::stroke, count, points); }

bool Painter::polygon(int count, const ZqGePoint3d* points)
{
    const QVXCore::ValueOverride hasHoles(look_.pen.angular, true); // the even-odd rule leaves holes free
    return add(DisplayList::fill, count, points);
}

bool Painter::pline(const ZqDbPolyline& line)
{
    if (isHidden() || line.vertices.empty()) return isStopped();
    const Plane plane(line.normal, line.elevation);
    const auto trace = [&](DisplayList::Kind kind, const auto& corners) {
        ZqArray<ZqGePoint3d> points;
        for (const ZqGePoint2d& corner : corners)
            points.push_back(plane.at(corner.x, corner.y));
        add(kind, int(points.size()), points.data());
    };
    ZqArray<WideCorner> corners = cornersOf(line, world_.deviation(plane.origin));
    const bool isWide = std::ranges::any_of(
        line.vertices, [](const ZqDbPolyline::Vertex& from) { return from.startWidth > 0 || from.endWidth > 0; });
    if (!isWide) {
        trace(line.closed ? DisplayList::closedStroke : DisplayList::stroke,
            corners | std::views::transform(&WideCorner::at));
        return isStopped();
    }
    if (isWall()) { // a body, of which the edges are drawn
        for (const ZqArray<ZqGePoint2d>& edge : edgesOf(corners, line.closed))
            trace(DisplayList::closedStroke, edge);
        return isStopped();
    }

    drawnPoints_ += corners.size();
    const PlaneMatrix m = placed(plane.origin, plane.x, plane.y);
    const auto turn = [&m](ZqGePoint2d& p) { p = {m.xx * p.x + m.xy * p.y, m.yx * p.x + m.yy * p.y}; };
    for (WideCorner& corner : corners) {
        for (ZqGePoint2d* const part : {&corner.at, &corner.before, &corner.after})
            turn(*part);
        corner.at = {corner.at.x + m.x0, corner.at.y + m.y0};
    }
    strokes_.addWide({look_.pen, node_, DisplayList::stroke, 0}, corners, line.closed);
    return isStopped();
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
    if (isHidden() || text.empty() || isFlat(matrix) || !overlap(around, strokes_.seen)) return isStopped();
    if (!contains(strokes_.seen, around)) {
        Rectangle letters = measureText(text, style.fileName);
        for (const double y : {0, 1}) // in case that there is no font to measure
            letters.reach(0, y);
        if (!isSeen(matrix, letters)) return isStopped();
    }
    if (std::max(width, height) > maxFontSize) {
        warnMissing(Missing::entity, ZqString(text) + u" (characters of more than 5 m)");
        return isStopped();
    }
    page_.items.push_back({look_.pen, node_, DisplayList::text, uint32_t(page_.texts.size())});
    page_.texts.push_back({ZqString(text), style.fileName, matrix});
    characters_ += text.size();
    return isStopped();
}

bool Painter::image(const ZqDbImage& image)
{
    const PlaneMatrix matrix = placed(image.origin, image.u, image.v);
    if (isHidden() || isFlat(matrix) || !isSeen(matrix, {0, 0, 1, 1})) return isStopped();
    const auto file = zqdbOpen<ZqDbFileReference>(image.definition);
    const double size = std::max(std::hypot(matrix.xx, matrix.yx), std::hypot(matrix.xy, matrix.yy));
    if (file && file->isLoaded && size <= maxImageSize) {
        page_.items.push_back({look_.pen, node_, DisplayList::image, uint32_t(page_.images.size())});
        page_.images.push_back({file->activeFileName, matrix});
        return isStopped();
    }

    // Instead of an image that is missing or too large, draw a frame with its name.
    if (file && file->isLoaded)
        warnMissing(Missing::entity, file->activeFileName + u" (an image of more than 100 m)");
    else if (file)
        warnMissing(Missing::image, file->activeFileName);
    const ZqGePoint3d right = image.origin + image.u, top = right + image.v;
    const ZqGePoint3d frame[] = {image.origin, right, top, image.origin + image.v};
    add(DisplayList::closedStroke, 4, frame);
    const ZqString name = file ? file->sourceFileName : ZqString();
    ZqGiTextStyle style{ZqDbTextStyleTableRecord().fileName};
    style.textSize = std::min(image.v.length() / 3, image.u.length() / double(name.size() + 1));
    const ZqGeVector3d normal = image.u.crossProduct(image.v).normalize();
    return textStyled(image.origin + (image.u + image.v) * 0.1, normal, image.u, name, style);
}

// Whether the entity has walls that are visible on the page. When seen from above, they are not.
bool Painter::isWall() const
{
    const ZqGeVector3d seen = ZqGeVector3d(rise_).transformBy(matrices_.back());
    return std::hypot(seen.x, seen.y) > thinnestWall;
}

// Draws the upper edge of a wall, and lines between both edges: at its ends, at its corners, and where a round wall
// turns away from the viewer.
void Painter::addWall(DisplayList::Kind kind, int count, const ZqGePoint3d* points)
{
    const ZqGeVector3d rise = std::exchange(rise_, {}), up = ZqGeVector3d(rise).transformBy(matrices_.back());
    ZqArray<ZqGePoint3d> upper(points, points + count);
    for (ZqGePoint3d& point : upper)
        point = point + rise;
    add(kind, count, upper.data());

    const bool repeatsStart = kind == DisplayList::stroke && count > 2 && points[0].isEqualTo(points[count - 1]);
    const int places = repeatsStart ? count - 1 : count;
    const bool closed = repeatsStart || kind == DisplayList::closedStroke;
    const auto leadsRight = [&](ZqGeVector3d edge) {
        edge.transformBy(matrices_.back());
        return edge.x * up.y > edge.y * up.x;
    };
    for (int i = 0; i < places; ++i) {
        if (closed || (i > 0 && i + 1 < places)) {
            const ZqGeVector3d before = points[i] - points[(i + places - 1) % places];
            const ZqGeVector3d after = points[(i + 1) % places] - points[i];
            const double shorter = std::min(before.length(), after.length());
            if (leadsRight(before) == leadsRight(after) &&
                !isCorner(before.angleTo(after), shorter, world_.deviation(points[i])))
                continue;
        }
        const ZqGePoint3d edge[] = {points[i], upper[size_t(i)]};
        add(DisplayList::stroke, 2, edge);
    }
    rise_ = rise;
}

bool Painter::add(DisplayList::Kind kind, int count, const ZqGePoint3d* points)
{
    if (isHidden() || count <= 0) return isStopped();
    if (kind != DisplayList::fill && isWall()) addWall(kind, count, points);
    drawnPoints_ += size_t(count);
    const size_t first = page_.points.size();
    const auto& m = matrices_.back().entry;
    for (const ZqGePoint3d* p = points; p != points + count; ++p)
        page_.points.push_back({m[0][0] * p->x + m[0][1] * p->y + m[0][2] * p->z + m[0][3],
            m[1][0] * p->x + m[1][1] * p->y + m[1][2] * p->z + m[1][3]});
    strokes_.add({look_.pen, node_, kind, uint32_t(first)});
    return isStopped();
}

}
