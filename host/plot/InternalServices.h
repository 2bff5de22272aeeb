// Shared by plot commands.
#pragma once

#include "host/api/PlotServices.h"

namespace host {

class InternalServices : public BrixPlotInternalServices {
public:
    static void initSettings(ZqDbPlotSettings& settings); // likewise, without a layout
    ZqStatus initLayout(ZqDbObjectId layout) override;
    ZqString getPlotFileName(const ZqPlPlotConfig* config, ZqText name, ZqText layout) override;
    bool promptPlotFileName(ZqString& name) override;
    int getWindow(bool hasDefault, double& x0, double& y0, double& x1, double& y1) override;
};

}
