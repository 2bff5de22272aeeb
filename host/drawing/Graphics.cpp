#include "host/api/Graphics.h"
#include "host/api/ModelGraphics.h"
#include "host/runtime/RxClass.h"

#include <algorithm>
#include <span>

ZQRX_CLASS(ZqGiGeometry, ZqRxObject);
ZQRX_CLASS(ZqGiWorldDraw, ZqRxObject);
ZQRX_CLASS(ZqGiDrawable, ZqRxObject);
ZQRX_CLASS(ZqGiDrawableTraits, ZqRxObject);
ZQRX_CLASS(ZqGiContext, ZqRxObject);
ZQRX_CLASS(ZqGiViewport, ZqRxObject);
ZQRX_CLASS(ZqGiWorldGeometry, ZqGiGeometry);
ZQRX_CLASS(ZqGiViewportGeometry, ZqGiWorldGeometry);
ZQRX_CLASS(ZqGiViewportDraw, ZqGiWorldDraw);

bool ZqGiDrawable::worldDraw(ZqGiWorldDraw*) const { return true; }

double ZqCmTransparency::alphaPercent() const { return value >> 24 == 2 ? (value & 0xFF) / 255.0 : 1; }

uint32_t zqedGetRGB(int index)
{
    static constexpr uint32_t plain[] = {0, 0x0000FF, 0x00FF00, 0xFF0000, 0xFFFF00, 0xFF00FF, 0x00FFFF, 0};
    if (index < 8 || index > 255) return plain[index > 0 && index < 8 ? index : 0];

    // The hues go once round the colour circle: from red through green and blue back to red.
    const double hue = (index - 8) * 6 / 248.0;
    const auto part = [hue](double peak) {
        const double away = std::min(std::abs(hue - peak), 6 - std::abs(hue - peak));
        return uint32_t(std::lround(255 * std::clamp(2 - away, 0.0, 1.0)));
    };
    return part(0) | part(2) << 8 | part(4) << 16;
}

bool ZqGiGeometry::shell(int count, const ZqGePoint3d* points, int listSize, const int* list, const ZqGeVector3d*)
{
    ZqArray<std::pair<int, int>> edges;
    for (std::span<const int> rest(list, listSize); !rest.empty();) {
        const int64_t corners = std::abs(int64_t(rest.front()));
        if (corners >= int64_t(rest.size())) break;
        const auto face = rest.subspan(1, corners);
        rest = rest.subspan(corners + 1);
        if (std::ranges::any_of(face, [count](int point) { return point < 0 || point >= count; })) continue;
        for (size_t i = 0; i < face.size(); ++i)
            edges.push_back(std::minmax({face[i], face[(i + 1) % face.size()]}));
    }
    std::sort(edges.begin(), edges.end());
    edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
    for (const auto& [from, to] : edges)
        if (const ZqGePoint3d ends[] = {points[from], points[to]}; polyline(2, ends)) return true;
    return false;
}
