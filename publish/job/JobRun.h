// Shared by the steps of a running job.
#pragma once

#include "publish/job/DeviceCopies.h"
#include "publish/job/EmbeddedList.h"
#include "publish/job/JobPlotter.h"
#include "publish/job/PackageManager.h"
#include "publish/list/SheetFiles.h"

namespace publish {

// Names temporary files, and removes them when it goes.
class TemporaryFiles {
public:
    TemporaryFiles() = default;
    ~TemporaryFiles();
    TemporaryFiles(const TemporaryFiles&) = delete;
    TemporaryFiles& operator=(const TemporaryFiles&) = delete;

    ZqString add(ZqText name, ZqText ending);

private:
    ZqArray<ZqString> files_;
};

struct JobRun {
    JobRun(ZqPublishJobPlotter& plotter, ZqPublishJobData& data, JobLog& log, ZqPlPlotProgressDialog* dialog,
        bool preview);

    ZqPublishJobPlotter& plotter;
    ZqPublishJobData& data;
    ZqPlDSDData& list;
    JobLog& log;
    ZqPlPlotProgressDialog* const dialog; // may be null
    const bool isPreview;
    const bool toDevices; // else to files of the list's format
    const PlottableTest isPlottable;

    std::shared_ptr<ZqPlPlotConfig> device; // for all sheets; null: each has its own
    ZqArray<ZqPlDSDEntry> entries;          // a copy, to take notes on
    bool allOrNothing = false;              // a sheet that fails ends the job
    bool oneDocument = false;
    int pages = 0;          // in the one file of all sheets
    bool embedsList = true; // in packages, unless they hold models or are published anew
    bool isStopped = false; // by the user
    ZqArray<WaitingPlot> plots;

    bool hasFile = false;       // something lies where the list wants it
    std::set<ZqString> devices; // the names of all that have got a plot

    std::optional<EmbeddedList> republishList; // of a package that is published anew; it goes there again
    ZqPlPackageManager package;
    TemporaryFiles temporaryFiles;
    SheetFiles sheetFiles{list};

    bool isWhole() const { return pages == int(entries.size()); }
    bool lacksPassword() const { return list.pwdProtectPublishedQVX && list.password.empty(); }
    void logProblems(const ZqPlDSDEntry& entry) const; // for an entry that cannot be plotted
};

}
