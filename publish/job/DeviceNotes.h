// Notes for a device on the sheet that it is about to plot.
#pragma once

#include "publish/job/JobPlotter.h"

namespace publish {

// Before the plot begins, so that whoever follows it knows this too, and may change it.
void tellDevice(ZqPlPlotConfig& device, const ZqPublishJobPlotter& job);

}
