// Adapts the options of a device to a sheet, such as the resolution and the contents of the file.
#pragma once

#include "host/api/Layouts.h"
#include "host/api/PlotConfig.h"
#include "host/api/PublishList.h"

namespace publish {

// The resolutions in dots per inch that the list's current precision requires for a layout. `unit` is the value of
// ZqDbDatabase::insunits.
struct Resolutions {
    int vector, gradient, color, mono;
};
Resolutions resolutionsFor(const ZqPlDSDData& list, const ZqDbLayout* layout, int unit);

// Changes the options of a device until the end of the scope. Then the whole device is restored, including anything
// that others have changed. The setters return zqMissingPart and change nothing if the device has no such option.
class PlotOptionOverrides {
public:
    explicit PlotOptionOverrides(std::shared_ptr<ZqPlPlotConfig> config);
    ~PlotOptionOverrides();
    PlotOptionOverrides(const PlotOptionOverrides&) = delete;
    PlotOptionOverrides& operator=(const PlotOptionOverrides&) = delete;

    ZqStatus setOption(ZqText name, const ZqPlOption& value);
    ZqStatus setVectorResolution(int dpi); // the option, and the device's own resolution
    ZqStatus setViewNewFile(bool view);    // does nothing for devices other than PDF files
    void setLineMerge(bool merge);

private:
    const std::shared_ptr<ZqPlPlotConfig> config_;
    ZqPlPlotConfig old_;
};

}
