// Puts a layout on paper: the page as it is plotted.
#pragma once

#include "host/api/PlotEngine.h"
#include "host/plot/DisplayList.h"

namespace host {

struct PaperSize {
    double width, height; // millimetres
};
PaperSize paperSize(const ZqDbPlotSettings& settings);

// Makes the page anew. The progress may be missing. When the user cancels, or when there is more to draw than a page
// can hold, the answer is zqFailed.
ZqStatus drawSheet(ZqDbObjectId layout, const ZqDbPlotSettings& settings, const ZqPlPlotConfig& config,
    ZqPlPlotProgress* progress, DisplayList& page);

}
