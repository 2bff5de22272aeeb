// Draws a layout on a page, as it will be plotted.
#pragma once

#include "host/api/PlotEngine.h"
#include "host/plot/DisplayList.h"

namespace host {

struct PaperSize {
    double width, height; // millimetres
};
PaperSize paperSize(const ZqDbPlotSettings& settings);

// Replaces everything on the page. The progress may be null. Returns zqFailed if the user cancels, or if there is more
// to draw than a page can hold. Exceptions of metadata reactors are passed on.
ZqStatus drawSheet(ZqDbObjectId layout, const ZqDbPlotSettings& settings, const ZqPlPlotConfig& config,
    ZqPlPlotProgress* progress, DisplayList& page);

}
