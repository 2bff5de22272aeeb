// Sends plot files to their devices, once for each copy that a list asks for.
#pragma once

#include "host/api/PlotEngine.h"
#include "publish/job/JobLog.h"

namespace publish {

struct DeviceCopies {
    const ZqPlDSDData& list;
    ZqArray<ZqPlDSDEntry>& entries; // those marked for copies name their plot file and their device
    const PlottableTest& isPlottable;
    bool oneDocument;  // the first file holds all sheets
    bool allOrNothing; // a cancelled sheet cancels the job
    JobLog& log;
    PlotProgressHelper& progress;

    bool send() const; // false: the job is to end as cancelled. The plot files are gone either way

private:
    void giveUp(ZqPlDSDEntry& entry, unsigned reason) const; // no copy that follows tries it again
};

}
