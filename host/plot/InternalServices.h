// What plot commands share: the default paper, file names and questions to the user.
#pragma once

#include "host/api/PlotServices.h"

namespace host {

class InternalServices : public BrixPlotInternalServices {
public:
    static void initSettings(ZqDbPlotSettings& settings); // sets the paper to A4 if there is none
    ZqStatus initLayout(ZqDbObjectId layout) override;
    ZqString getPlotFileName(const ZqPlPlotConfig* config, ZqText name, ZqText layout) override;
    bool promptPlotFileName(ZqString& name) override;
    int getWindow(bool hasDefault, double& x0, double& y0, double& x1, double& y1) override;
};

}
