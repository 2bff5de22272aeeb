#include "host/api/Layouts.h"
#include "host/api/Entities.h"
#include "host/drawing/Paper.h"
#include "host/runtime/RxClass.h"

#include <algorithm>
#include <array>
#include <tuple>

ZQRX_CLASS(ZqDbPlotSettings, ZqDbObject);
ZQRX_CLASS(ZqDbLayout, ZqDbPlotSettings);

ZqStatus ZqDbPlotSettings::copyFrom(const ZqRxObject* source)
{
    const auto settings = zqrxCast<ZqDbPlotSettings>(source);
    if (!settings) return zqNotApplicable;
    const bool model = zqrxCast<ZqDbLayout>(this) ? modelType : settings->modelType; // a layout never changes its type
    *this = *settings;
    modelType = model;
    return zqOk;
}

bool ZqDbPlotSettings::plotsLike(const ZqDbPlotSettings& other) const
{
    const auto all = [](const ZqDbPlotSettings& s) {
        return std::tuple(s.modelType, s.plotCfgName, s.canonicalMediaName, s.paperWidth, s.paperHeight,
            s.plotPaperUnits, s.plotRotation, s.plotType, std::to_array(s.window), s.plotScale(), s.originX, s.originY,
            s.centered, s.rasterDPI);
    };
    return all(*this) == all(other);
}

double ZqDbPlotSettings::plotScale() const
{
    if (!useStandardScale) return scaleDenominator == 0 ? 0 : scaleNumerator / scaleDenominator;
    const auto scales = host::standardScales();
    if (stdScaleType < 0 || size_t(stdScaleType) >= scales.size()) return 0;
    return scales[stdScaleType].paper / scales[stdScaleType].drawing;
}

ZqDbViewportExclusiveViewportPE* ZqDbViewportExclusiveViewportPE::current = nullptr;

bool zqedIsAnyViewPortOutOfDate_DB(const ZqDbDatabase* database)
{
    const auto* const judge = ZqDbViewportExclusiveViewportPE::current;
    const auto layouts = zqdbOpen<ZqDbDictionary>(database && judge ? database->layoutDictionary : ZqDbObjectId{});
    if (!layouts) return false;
    return std::any_of(layouts->entries.begin(), layouts->entries.end(), [judge](const auto& entry) {
        const auto layout = zqdbOpen<ZqDbLayout>(entry.second);
        return layout && std::any_of(layout->viewports.begin(), layout->viewports.end(), [judge](ZqDbObjectId id) {
            const auto viewport = zqdbOpen<ZqDbViewport>(id);
            return viewport && judge->isOutOfDate(*viewport, true);
        });
    });
}
