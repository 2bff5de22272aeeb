#include "publish/job/PlotOptions.h"
#include "host/api/Entities.h"
#include "publish/list/FolioNames.h"
#include "publish/options/Precisions.h"

#include <algorithm>
#include <cmath>

namespace publish {
namespace {

constexpr int minResolution = 150, maxResolution = 40000;

// Returns how many drawing units one inch of paper shows.
double unitsPerInch(const ZqDbLayout& layout)
{
    const double unit = layout.plotPaperUnits == 1 ? millimetresPerInch : 1;
    return layout.scaleDenominator * unit / layout.scaleNumerator;
}

double inchesPerUnit(int unit)
{
    switch (unit) {
    case zqFeet:
        return 12;
    case zqMillimetres:
        return 1 / millimetresPerInch;
    case zqCentimetres:
        return 10 / millimetresPerInch;
    case zqMetres:
        return 1000 / millimetresPerInch;
    default:
        return 1;
    }
}

// Returns how many times the viewport with the smallest scale is reduced. The first viewport is the sheet itself.
double viewportScale(const ZqDbLayout& layout)
{
    if (layout.modelType) return 1;
    double smallest = 0;
    for (const ZqDbObjectId id : layout.viewports)
        if (const auto viewport = zqdbOpen<ZqDbViewport>(id))
            if (smallest < 1e-10 || viewport->customScale < smallest) smallest = viewport->customScale;
    return 1 / smallest;
}

}

Resolutions resolutionsFor(const ZqPlDSDData& list, const ZqDbLayout* layout, int unit)
{
    const ZqPlPrecisionEntry entry = currentPrecision(list);
    Resolutions result{minResolution, entry.gradientResolution, entry.colorResolution, entry.monoResolution};
    if (!layout) return result;
    // This is not finite if there is no scale or no precision. Then only the other resolutions count.
    const double smallest = entry.desiredPrecision / inchesPerUnit(unit);
    const double wanted = viewportScale(*layout) * unitsPerInch(*layout) * 2 / smallest + 0.5;
    const int vector = std::isfinite(wanted) ? int(std::clamp<double>(wanted, 0, maxResolution)) : 0;
    result.vector =
        std::clamp(std::max({vector, result.gradient, result.color, result.mono}), minResolution, maxResolution);
    return result;
}

PlotOptionOverrides::PlotOptionOverrides(std::shared_ptr<ZqPlPlotConfig> config) : config_(std::move(config))
{
    if (config_) old_ = *config_;
}

PlotOptionOverrides::~PlotOptionOverrides()
{
    if (config_) *config_ = std::move(old_);
}

ZqStatus PlotOptionOverrides::setOption(ZqText name, const ZqPlOption& value)
{
    ZqPlOption* const option = config_ ? config_->option(name) : nullptr;
    if (!option) return zqMissingPart;
    *option = value;
    return zqOk;
}

ZqStatus PlotOptionOverrides::setVectorResolution(int dpi)
{
    if (const ZqStatus status = setOption(u"Hardcopy_Resolution", dpi); status != zqOk) return status;
    config_->resolution[0] = config_->resolution[1] = static_cast<float>(dpi);
    return zqOk;
}

ZqStatus PlotOptionOverrides::setViewNewFile(bool view)
{
    return config_ && config_->name == zqplGetQvxConfigName(zqplPlotConfigManagerPtr(), ZqPlDSDData::PDF)
        ? setOption(u"View_New_File", view)
        : zqOk;
}

void PlotOptionOverrides::setLineMerge(bool merge)
{
    if (config_) config_->lineMerge = merge;
}

}
