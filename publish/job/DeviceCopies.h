// Sends plots to their devices, once for each copy that a list asks for.
#pragma once

#include "host/api/PlotEngine.h"
#include "publish/job/JobLog.h"

#include <set>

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

    std::set<ZqString> send() const; // the names of the devices that have got a plot

private:
    void giveUp(WaitingPlot& plot, unsigned reason, ZqText detail = {}) const;
};

}
