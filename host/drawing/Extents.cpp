#include "host/drawing/Extents.h"
#include "host/drawing/Plane.h"
#include "host/drawing/WideLine.h"
#include "qvxcore/Scope.h"

#include <algorithm>
#include <limits>

namespace {

bool isLink(const ZqDbEntity& entity)
{
    const auto insert = zqrxCast<ZqDbBlockReference>(&entity);
    const auto block = insert ? zqdbOpen<ZqDbBlockTableRecord>(insert->blockTableRecord) : nullptr;
    return block && block->isFromExternalReference();
}

// Computes the bounding box of everything that is drawn with it.
class Ruler : public ZqGiGeometry {
public:
    ZqGePoint3d min{far, far, far}, max{-far, -far, -far};
    bool countsImages = true;

    // Set while model space is measured for a 3D model. There, a block reference on a hidden layer hides its whole
    // block. The same holds for the model space of linked drawings.
    bool isModel = false;

    explicit Ruler(ZqGiWorldDraw& draw) : draw_(draw) {}

    void pushModelTransform(const ZqGeMatrix3d& matrix) override { matrices_.push_back(matrices_.back() * matrix); }
    void popModelTransform() override { matrices_.pop_back(); }

    bool circle(const ZqGePoint3d& center, double radius, const ZqGeVector3d& normal) override
    {
        return circularArc(center, radius, normal, normal.perpVector(), fullTurn);
    }

    bool circularArc(const ZqGePoint3d& center, double radius, const ZqGeVector3d& normal, const ZqGeVector3d& start,
        double sweep) override
    {
        const ZqGeVector3d x = start * radius, y = normal.crossProduct(x);
        const auto reachAt = [&](double angle) { reach(center + x * std::cos(angle) + y * std::sin(angle)); };
        reachAt(0);
        reachAt(sweep);

        // The arc reaches its limits along an axis of the world where it runs at right angles to that axis.
        const ZqGeVector3d a = ZqGeVector3d(x).transformBy(matrices_.back());
        const ZqGeVector3d b = ZqGeVector3d(y).transformBy(matrices_.back());
        for (double angle : {std::atan2(b.x, a.x), std::atan2(b.y, a.y), std::atan2(b.z, a.z)})
            for (const double turn : {0.0, fullTurn / 2, fullTurn})
                if (angle + turn > 0 && angle + turn < sweep) reachAt(angle + turn);
        return false;
    }

    bool polyline(int count, const ZqGePoint3d* points) override
    {
        std::for_each(points, points + count, [this](const ZqGePoint3d& point) { reach(point); });
        return false;
    }
    bool polygon(int count, const ZqGePoint3d* points) override { return polyline(count, points); }

    bool pline(const ZqDbPolyline& line) override
    {
        const host::Plane plane(line.normal, line.elevation);
        const size_t corners = line.vertices.size();
        double smallest = far, widest = 0;
        for (size_t i = 0; i < corners; ++i) {
            const ZqDbPolyline::Vertex& from = line.vertices[i];
            reach(plane.at(from.x, from.y));
            if (!line.closed && i + 1 == corners) break;
            widest = std::max({widest, from.startWidth, from.endWidth});
            if (from.bulge == 0) continue;
            const ZqGeCircArc3d arc = plane.arc(from, line.vertices[(i + 1) % corners]);
            circularArc(arc.center, arc.radius, arc.normal, arc.refVec, arc.endAng);
            smallest = std::min(smallest, arc.radius);
        }
        if (widest == 0) return false;

        // A line with a width reaches as far as its painted edges, including the tips of its corners.
        for (const auto& edge : host::edgesOf(host::cornersOf(line, smallest / 10'000), line.closed))
            for (const ZqGePoint2d& point : edge)
                reach(plane.at(point.x, point.y));
        return false;
    }

    bool textStyled(const ZqGePoint3d& position, const ZqGeVector3d& normal, const ZqGeVector3d& direction, ZqText text,
        const ZqGiTextStyle& style) override
    {
        ZqGePoint2d low, high;
        if (text.empty() || style.extents(text, low, high) != zqOk) return false;
        const ZqGeVector3d up = normal.crossProduct(direction);
        for (const double x : {low.x, high.x})
            for (const double y : {low.y, high.y})
                reach(position + direction * x + up * y);
        return false;
    }

    bool image(const ZqDbImage& image) override
    {
        if (!countsImages) return false;
        const ZqGePoint3d right = image.origin + image.u;
        const ZqGePoint3d corners[] = {image.origin, right, image.origin + image.v, right + image.v};
        return polyline(4, corners);
    }

    bool draw(const ZqGiDrawable* drawable) override
    {
        // An entity of another module may draw itself again inside itself, even several times.
        isTooDeep_ = nesting_ == maxNesting || (isTooDeep_ && nesting_ > 0);
        if (isTooDeep_) return true;
        const auto entity = zqrxCast<ZqDbEntity>(drawable);
        const QVXCore::ValueOverride layer(layer_, entity ? layerOf(*entity) : layer_);
        if (entity && (entity->visibility != 0 || ((nesting_ > 0 || isModel) && isHidden(*entity)))) return false;
        const QVXCore::ValueOverride model(isModel, isModel && entity && isLink(*entity));
        // A filled hatch is as large as its boundary, whose arcs can be measured exactly, without chords.
        if (const auto hatch = zqrxCast<ZqDbHatch>(drawable); hatch && hatch->spacing <= 0) {
            ZqDbPolyline boundary;
            boundary.normal = hatch->normal;
            boundary.vertices = hatch->boundary;
            boundary.closed = true;
            return pline(boundary);
        }
        const size_t outer = matrices_.size();
        ++nesting_;
        try {
            drawable->worldDraw(&draw_);
            if (const auto curve = zqrxCast<ZqDbCurve>(drawable); curve && curve->thickness != 0) {
                ZqGeMatrix3d up;
                pushModelTransform(up.setToTranslation(curve->normal * curve->thickness));
                drawable->worldDraw(&draw_);
            }
        } catch (...) {
            // An entity of another module failed to draw itself. It doesn't count, but the other entities do.
        }
        matrices_.resize(outer);
        --nesting_;
        return false;
    }

private:
    static constexpr double far = std::numeric_limits<double>::max();
    static constexpr double fullTurn = 2 * std::numbers::pi;
    static constexpr int maxNesting = 100; // more than the blocks of a drawing can have

    bool isHidden(const ZqDbEntity& entity) const
    {
        const auto layer = zqdbOpen<ZqDbLayerTableRecord>(layer_);
        return layer && !layer->isShown(!isModel && zqrxCast<ZqDbBlockReference>(&entity));
    }

    // Entities on layer 0 of a block are treated as if they were on the layer of the block reference.
    ZqDbObjectId layerOf(const ZqDbEntity& entity) const
    {
        const ZqDbDatabase* const drawing = entity.layerId.database();
        const bool isZero = !drawing || entity.layerId == drawing->layerZero;
        return isZero && nesting_ > 0 ? layer_ : entity.layerId;
    }

    void reach(ZqGePoint3d point)
    {
        point.transformBy(matrices_.back());
        if (!std::isfinite(float(point.x + point.y + point.z))) return; // from a faulty entity of another module
        min = {std::min(min.x, point.x), std::min(min.y, point.y), std::min(min.z, point.z)};
        max = {std::max(max.x, point.x), std::max(max.y, point.y), std::max(max.z, point.z)};
    }

    ZqGiWorldDraw& draw_;
    ZqArray<ZqGeMatrix3d> matrices_{ZqGeMatrix3d()};
    ZqDbObjectId layer_;     // the effective layer of the innermost entity
    int nesting_ = 0;        // number of drawables that are being drawn inside each other
    bool isTooDeep_ = false; // the rest of the measured entity is ignored
};

class Measuring : public ZqGiWorldDraw {
public:
    ZqGiGeometry& geometry() override { return ruler; }
    double deviation(const ZqGePoint3d&) const override { return 0.001; }

    Ruler ruler{*this};
};

}

bool ZqDbEntity::getGeomExtents(ZqGePoint3d& min, ZqGePoint3d& max) const
{
    return host::getExtents(*this, ZqGeMatrix3d(), min, max);
}

bool host::getExtents(const ZqDbEntity& entity, const ZqGeMatrix3d& view, ZqGePoint3d& min, ZqGePoint3d& max)
{
    Measuring draw;
    draw.ruler.pushModelTransform(view);
    draw.ruler.draw(&entity);
    if (!(draw.ruler.min.x <= draw.ruler.max.x)) return false;
    min = draw.ruler.min;
    max = draw.ruler.max;
    return true;
}

bool ZqDbDatabase::getExtents(ZqGePoint3d& min, ZqGePoint3d& max, bool withImages) const
{
    Measuring draw;
    draw.ruler.countsImages = withImages;
    draw.ruler.isModel = true;
    const auto model = zqdbOpen<ZqDbBlockTableRecord>(modelSpace);
    for (const ZqDbObjectId id : model->entities)
        if (const auto entity = zqdbOpen<ZqDbEntity>(id)) draw.ruler.draw(entity.get());
    if (!(draw.ruler.min.x <= draw.ruler.max.x)) return false;
    min = draw.ruler.min;
    max = draw.ruler.max;
    return true;
}
