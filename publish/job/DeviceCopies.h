// Sends plots to their devices, once for each copy that a list asks for.
#pragma once

#include "host/api/PlotEngine.h"
#include "publish/job/JobLog.h"

#include <set>

namespace publish {

// A finished plot file that is sent to its device after all sheets have been plotted. Its creator deletes the file.
struct WaitingPlot {
    ZqPlDSDEntry* sheet; // the first sheet in the file
    ZqString file;
    std::shared_ptr<const ZqPlPlotConfig> device; // null after an error, so that no further copies are sent
};

ZqString nameOf(const ZqPlPlotConfig& device); // for messages; includes the folder that receives the plots, if any

struct DeviceCopies {
    const ZqPlDSDData& list;
    ZqArray<WaitingPlot>& plots;
    bool stopsAtCancelledSheet; // true: a cancelled sheet cancels the job
    JobLog& log;
    PlotProgressHelper& progress;

    std::set<ZqString> send() const; // returns the names of the devices that received a plot

private:
    void fail(WaitingPlot& plot, unsigned reason, ZqText detail = {}) const;
};

}
