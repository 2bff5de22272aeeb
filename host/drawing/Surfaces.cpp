#include "host/api/Entities.h"

namespace {

// For each point, the average normal of the faces around it, weighted by their area.
ZqArray<ZqGeVector3d> normalsOf(const ZqArray<ZqGePoint3d>& points, const ZqArray<int>& faces)
{
    ZqArray<ZqGeVector3d> normals(points.size());
    for (size_t i = 0; i < faces.size(); i += faces[i] + 1) {
        const int* const corners = &faces[i + 1];
        ZqGeVector3d across;
        for (int j = 2; j < faces[i]; ++j)
            across = across +
                (points[corners[j - 1]] - points[corners[0]]).crossProduct(points[corners[j]] - points[corners[0]]);
        for (int j = 0; j < faces[i]; ++j)
            normals[corners[j]] = normals[corners[j]] + across;
    }
    for (ZqGeVector3d& normal : normals)
        normal.normalize();
    return normals;
}

bool drawFaces(ZqGiWorldDraw* draw, const ZqArray<ZqGePoint3d>& points, const ZqArray<int>& faces, bool smooth)
{
    const ZqArray<ZqGeVector3d> normals = smooth ? normalsOf(points, faces) : ZqArray<ZqGeVector3d>();
    draw->geometry().shell(
        int(points.size()), points.data(), int(faces.size()), faces.data(), smooth ? normals.data() : nullptr);
    return true;
}

}

bool ZqDb3dSolid::worldDraw(ZqGiWorldDraw* draw) const { return drawFaces(draw, points, faces, smooth); }

bool ZqDbPolygonMesh::worldDraw(ZqGiWorldDraw* draw) const
{
    const int rows = columns > 0 ? int(points.size()) / columns : 0;
    ZqArray<int> faces;
    for (int row = 0; row + 1 < rows; ++row)
        for (int column = 0; column < (closed ? columns : columns - 1); ++column) {
            const int here = row * columns + column, next = row * columns + (column + 1) % columns;
            faces.insert(faces.end(), {4, here, next, next + columns, here + columns});
        }
    return drawFaces(draw, points, faces, smooth);
}
