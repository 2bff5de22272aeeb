// Tells a device about the job and the sheet that it is going to plot.
#pragma once

#include "publish/job/JobPlotter.h"

namespace publish {

// Sets the options of the device that describe the job and its current sheet. Call this before the plot begins, so that
// plot reactors can read and change them.
void setJobOptions(ZqPlPlotConfig& device, const ZqPublishJobPlotter& job);

}
