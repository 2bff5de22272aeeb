// The state of a running job, shared by the steps that plot and finish it.
#pragma once

#include "publish/job/DeviceCopies.h"
#include "publish/job/EmbeddedList.h"
#include "publish/job/JobPlotter.h"
#include "publish/job/PackageManager.h"
#include "publish/list/SheetFiles.h"

namespace publish {

// Creates names for temporary files, and deletes the files in its destructor.
class TemporaryFiles {
public:
    TemporaryFiles() = default;
    ~TemporaryFiles();
    TemporaryFiles(const TemporaryFiles&) = delete;
    TemporaryFiles& operator=(const TemporaryFiles&) = delete;

    ZqString add(ZqText name, ZqText extension);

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
    bool toDevices; // false: to files in the list's format
    const PlottableTest isPlottable;

    std::shared_ptr<ZqPlPlotConfig> device; // for all sheets; null: each has its own
    ZqArray<ZqPlDSDEntry> entries;          // a copy of the list's entries, with the state of each sheet
    bool stopsAtFailure = false;            // no more sheets are plotted after one has failed
    bool oneDocument = false;               // all sheets are plotted as one document
    int pages = 0;                          // finished so far
    bool isStopped = false;                 // by the user, or because the host is ending
    ZqArray<WaitingPlot> plots;

    bool hasFile = false;              // at least one file has been delivered
    std::set<ZqString> plottedDevices; // the names of the devices that received a plot

    // False if packages do not contain the list of the job, because it has exported a 3D model or publishes a package
    // again. In the second case, packages with plotted sheets contain republishList instead.
    bool embedsList = true;
    std::optional<EmbeddedList> republishList;

    ZqPlPackageManager package;
    TemporaryFiles temporaryFiles;
    SheetFiles sheetFiles{list};

    bool isComplete() const { return pages == int(entries.size()); }
    bool lacksPassword() const { return list.pwdProtectPublishedQVX && list.password.empty(); }
    void logProblems(const ZqPlDSDEntry& entry) const; // for an entry that cannot be plotted
};

}
