// Fits a device to a sheet: how fine it must be, and what goes into the file.
#pragma once

#include "host/api/Layouts.h"
#include "host/api/PlotConfig.h"
#include "host/api/PublishList.h"

namespace publish {

// In dots per inch, from the list's current precision, the scales of the layout, and the unit of its drawing as
// insunits counts it.
struct Resolutions {
    int vector, gradient, color, mono;
};
Resolutions resolutionsFor(const ZqPlDSDData& list, const ZqDbLayout* layout, int unit);

// Changes a device until the end of the scope, when it is again as it was, whoever else has changed it. The answer is
// zqMissingPart when the device has no such option; nothing changes then.
class PlotOptionOverrides {
public:
    explicit PlotOptionOverrides(std::shared_ptr<ZqPlPlotConfig> config);
    ~PlotOptionOverrides();
    PlotOptionOverrides(const PlotOptionOverrides&) = delete;
    PlotOptionOverrides& operator=(const PlotOptionOverrides&) = delete;

    ZqStatus setOption(ZqText name, const ZqPlOption& value);
    ZqStatus setVectorResolution(int dpi); // the option, and the device's own resolution
    ZqStatus setViewNewFile(bool view);    // only a PDF file can do it; others are left alone
    void setLineMerge(bool merge);

private:
    const std::shared_ptr<ZqPlPlotConfig> config_;
    ZqPlPlotConfig old_;
};

}
