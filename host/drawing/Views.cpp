#include "host/api/Document.h"
#include "host/api/Entities.h"

#include <algorithm>

ZqGsView ZqDbViewport::view() const
{
    ZqGsView view;
    view.target = viewTarget;
    view.fieldHeight = customScale > 0 ? height / customScale : height;
    const ZqDbDatabase* const drawing = objectId().database();
    if (ZqGePoint3d min, max; view.fieldHeight <= 0 && drawing && drawing->getExtents(min, max)) {
        view.target = min + (max - min) * 0.5;
        view.fieldHeight = (max - min).length();
    }
    view.fieldWidth = view.fieldHeight;
    view.isPerspective = viewDistance > 0;
    view.twist = twist;
    const ZqGeVector3d z = ZqGeVector3d(viewDirection).normalize(), x = z.perpVector();
    ZqGeMatrix3d turn;
    turn.setToRotation(-twist, z);
    view.up = z.crossProduct(x).transformBy(turn);
    view.position = view.target + z * (viewDistance > 0 ? viewDistance : std::max(view.fieldHeight, 1.0));
    return view;
}

ZqGeMatrix3d ZqGsView::worldToEye() const
{
    const ZqGeVector3d z = (position - target).normalize();
    ZqGeMatrix3d axes;
    return axes.setCoordSystem(target, up.crossProduct(z), up, z).inverse();
}

ZqGeMatrix3d ZqGsView::worldToDevice() const
{
    const double size = std::min(widthInPixels / fieldWidth, heightInPixels / fieldHeight);
    ZqGeMatrix3d pixels, middle;
    pixels.setToScaling({size, size, size});
    middle.setToTranslation({widthInPixels / 2.0, heightInPixels / 2.0, 0});
    return middle * pixels * worldToEye();
}

ZqGePoint2d ZqGsView::pixelsInUnitSquare(const ZqGePoint3d& point) const
{
    double size = std::min(widthInPixels / fieldWidth, heightInPixels / fieldHeight);
    if (isPerspective) size *= position.distanceTo(target) / std::max(position.distanceTo(point), zqGeTolerance);
    return {size, size};
}

std::optional<ZqGsView> zqgsGetGsView(int number)
{
    const ZqDbDatabase* const drawing = zqdbHostApplicationServices()->workingDatabase();
    const auto layout = zqdbOpen<ZqDbLayout>(drawing ? drawing->currentLayout : ZqDbObjectId());
    if (!layout) return {};
    for (const ZqDbObjectId id : layout->viewports)
        if (const auto viewport = zqdbOpen<ZqDbViewport>(id); layout->modelType || viewport->number == number)
            return viewport->view();
    return {};
}
