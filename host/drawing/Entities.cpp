#include "host/drawing/Contents.h"
#include "host/drawing/Plane.h"
#include "host/runtime/RxClass.h"

#include <algorithm>

ZQRX_CLASS(ZqDbEntity, ZqDbObject);
ZQRX_CLASS(ZqDbCurve, ZqDbEntity);
ZQRX_CLASS(ZqDbLine, ZqDbCurve);
ZQRX_CLASS(ZqDbCircle, ZqDbCurve);
ZQRX_CLASS(ZqDbArc, ZqDbCurve);
ZQRX_CLASS(ZqDbPolyline, ZqDbCurve);
ZQRX_CLASS(ZqDbText, ZqDbEntity);
ZQRX_CLASS(ZqDbAttributeDefinition, ZqDbText);
ZQRX_CLASS(ZqDbAttribute, ZqDbText);
ZQRX_CLASS(ZqDbHatch, ZqDbEntity);
ZQRX_CLASS(ZqDbBlockReference, ZqDbEntity);
ZQRX_CLASS(ZqDbViewport, ZqDbEntity);
ZQRX_CLASS(ZqDbImage, ZqDbEntity);
ZQRX_CLASS(ZqDbPolygonMesh, ZqDbEntity);
ZQRX_CLASS(ZqDb3dSolid, ZqDbEntity);
ZQRX_CLASS(ZqDbXline, ZqDbCurve);
ZQRX_CLASS(ZqDbRay, ZqDbCurve);
ZQRX_CLASS(ZqDbFrame, ZqDbEntity);

using host::Plane;

bool ZqDbLine::worldDraw(ZqGiWorldDraw* draw) const
{
    const ZqGePoint3d ends[] = {start, end};
    draw->geometry().polyline(2, ends);
    return true;
}

bool ZqDbCircle::worldDraw(ZqGiWorldDraw* draw) const
{
    draw->geometry().circle(center, radius, normal);
    return true;
}

bool ZqDbArc::worldDraw(ZqGiWorldDraw* draw) const
{
    constexpr double fullTurn = 2 * std::numbers::pi;
    // Because of rounding, a full turn from 212 to 572 degrees, or from 462 to 102, leaves a little more than 0.
    constexpr double rounding = 1e-12;
    double sweep = std::fmod(endAngle - startAngle, fullTurn);
    if (sweep < 0) sweep += fullTurn;
    if (sweep <= rounding) sweep += fullTurn;
    draw->geometry().circularArc(center, radius, normal, Plane(normal).direction(startAngle), sweep);
    return true;
}

ZqGePoint3d ZqDbPolyline::getPointAt(int index) const
{
    const Vertex& vertex = vertices.at(index);
    return Plane(normal, elevation).at(vertex.x, vertex.y);
}

ZqGeCircArc3d ZqDbPolyline::getArcSegAt(int index) const
{
    return Plane(normal, elevation).arc(vertices.at(index), vertices[(index + 1) % vertices.size()]);
}

void ZqDbPolyline::transformBy(const ZqGeMatrix3d& matrix)
{
    const Plane before(normal, elevation);
    const ZqGePoint3d origin = ZqGePoint3d(before.origin).transformBy(matrix);
    const ZqGeVector3d x = ZqGeVector3d(before.x).transformBy(matrix), y = ZqGeVector3d(before.y).transformBy(matrix);
    const double size = x.length();
    const bool mirrors = x.crossProduct(y).dotProduct(ZqGeVector3d(normal).transformBy(matrix)) < 0;
    normal = x.crossProduct(y).normalize();
    elevation = normal.dotProduct(origin - ZqGePoint3d());
    thickness *= mirrors ? -size : size;
    const Plane after(normal, elevation);
    for (Vertex& vertex : vertices) {
        const ZqGeVector3d from = origin + x * vertex.x + y * vertex.y - after.origin;
        vertex = {from.dotProduct(after.x), from.dotProduct(after.y), vertex.bulge, vertex.startWidth * size,
            vertex.endWidth * size};
    }
}

bool ZqDbPolyline::worldDraw(ZqGiWorldDraw* draw) const
{
    draw->geometry().pline(*this);
    return true;
}

ZqGiTextStyle ZqDbText::style() const
{
    constexpr double defaultHeight = 2.5; // used if neither the text nor its style has a height
    const ZqDbDatabase* const drawing = objectId().database();
    ZqDbObjectId used = styleId;
    if (used.isNull() && drawing) used = drawing->contents().tables[host::Contents::textStyles].front();

    ZqGiTextStyle result;
    if (const auto named = zqdbOpen<ZqDbTextStyleTableRecord>(used))
        result = {named->fileName, named->textSize, named->xScale, named->obliquingAngle};
    if (height > 0) result.textSize = height;
    if (result.textSize <= 0) result.textSize = defaultHeight;
    if (widthFactor > 0) result.widthFactor = widthFactor;
    if (oblique != 0) result.obliquingAngle = oblique;
    return result;
}

bool ZqDbText::worldDraw(ZqGiWorldDraw* draw) const
{
    const ZqGeVector3d direction = Plane(normal).direction(rotation);
    const ZqGiTextStyle look = style();
    ZqGePoint3d start = position;
    // Texts are aligned by their width without the slant: slanted letters extend beyond the end of the baseline.
    ZqGiTextStyle upright = look;
    upright.obliquingAngle = 0;
    if (ZqGePoint2d min, max; horizontalMode != 0 && upright.extents(text, min, max) == zqOk)
        start = start - direction * (max.x * horizontalMode / 2);
    draw->geometry().textStyled(start, normal, direction, text, look);
    return true;
}

bool ZqDbImage::worldDraw(ZqGiWorldDraw* draw) const
{
    draw->geometry().image(*this);
    return true;
}

ZqGeMatrix3d ZqDbBlockReference::blockTransform() const
{
    const auto block = zqdbOpen<ZqDbBlockTableRecord>(blockTableRecord);
    const Plane plane(normal);
    ZqGeMatrix3d toPlane, turn, size, fromBase;
    toPlane.setCoordSystem(position, plane.x, plane.y, normal);
    turn.setToRotation(rotation, {0, 0, 1});
    size.setToScaling(scale);
    fromBase.setToTranslation(ZqGePoint3d{} - (block ? block->origin : ZqGePoint3d{}));
    return toPlane * turn * size * fromBase;
}

namespace {

// Keeps track of the nested blocks that are being drawn, so that a block that contains itself is not drawn again inside
// itself.
class BlockBeingDrawn {
public:
    explicit BlockBeingDrawn(ZqDbObjectId id) : isNew(std::find(all().begin(), all().end(), id) == all().end())
    {
        all().push_back(id);
    }
    ~BlockBeingDrawn() { all().pop_back(); }
    BlockBeingDrawn(const BlockBeingDrawn&) = delete;
    BlockBeingDrawn& operator=(const BlockBeingDrawn&) = delete;

    const bool isNew;

private:
    static ZqArray<ZqDbObjectId>& all()
    {
        static ZqArray<ZqDbObjectId> blocks;
        return blocks;
    }
};

}

const ZqArray<ZqDbObjectId>& ZqDbBlockTableRecord::shownEntities() const
{
    if (!externalDatabase) return entities;
    return zqdbOpen<ZqDbBlockTableRecord>(externalDatabase->modelSpace)->entities;
}

ZqArray<ZqDbObjectId> ZqDbBlockReference::shownAttributes() const
{
    const ZqDbDatabase* drawing = objectId().database();
    if (drawing && drawing->contents().shownIn.database()) drawing = drawing->contents().shownIn.database();
    const int mode = drawing ? drawing->attmode : 1;
    ZqArray<ZqDbObjectId> shown;
    for (const ZqDbObjectId id : attributes)
        if (const auto attribute = zqdbOpen<ZqDbAttribute>(id);
            attribute && (mode == 2 || (mode == 1 && !attribute->isInvisible)))
            shown.push_back(id);
    return shown;
}

bool ZqDbBlockReference::worldDraw(ZqGiWorldDraw* draw) const
{
    ZqGiGeometry& geometry = draw->geometry();
    const auto block = zqdbOpen<ZqDbBlockTableRecord>(blockTableRecord);
    if (const BlockBeingDrawn now(blockTableRecord); block && now.isNew) {
        geometry.pushModelTransform(blockTransform());
        for (const ZqDbObjectId id : block->shownEntities()) {
            const auto entity = zqdbOpen<ZqDbEntity>(id);
            if (entity && !zqrxCast<ZqDbAttributeDefinition>(entity.get()) && geometry.draw(entity.get())) break;
        }
        geometry.popModelTransform();
    }

    for (const ZqDbObjectId id : shownAttributes())
        if (geometry.draw(zqdbOpen<ZqDbAttribute>(id).get())) break;
    return true;
}
