// Sends plots to their devices, once for each copy that a list asks for.
#pragma once

#include "host/api/PlotEngine.h"
#include "publish/job/JobLog.h"

namespace publish {

// A file that waits for the whole job to be plotted. Whoever made it removes it.
struct WaitingPlot {
    ZqPlDSDEntry* sheet; // the first one in it
    ZqString file;
    std::shared_ptr<const ZqPlPlotConfig> device; // null once it was given up: no copy that follows tries it again
};

ZqString nameOf(const ZqPlPlotConfig& device); // for messages, with the folder that takes its jobs

struct DeviceCopies {
    const ZqPlDSDData& list;
    ZqArray<WaitingPlot>& plots;
    bool allOrNothing; // a cancelled sheet cancels the job
    JobLog& log;
    PlotProgressHelper& progress;

    bool send() const; // false: the job is to end as cancelled

private:
    void giveUp(WaitingPlot& plot, unsigned reason, ZqText detail = {}) const;
};

}
