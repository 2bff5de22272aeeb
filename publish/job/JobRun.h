// What the steps of a running job share.
#pragma once

#include "publish/job/DeviceCopies.h"
#include "publish/job/EmbeddedList.h"
#include "publish/job/JobPlotter.h"
#include "publish/job/PackageManager.h"

#include <map>

namespace publish {

// Names the files of a job, so that no sheet takes the place of another.
class JobFiles {
public:
    JobFiles() = default;
    ~JobFiles(); // removes the temporary ones
    JobFiles(const JobFiles&) = delete;
    JobFiles& operator=(const JobFiles&) = delete;

    ZqString temporary(ZqText name, ZqText ending);
    ZqString unused(const ZqString& path);      // numbered when another sheet has the path
    void release(const ZqString& path);         // its sheet goes elsewhere
    static ZqString free(const ZqString& path); // numbered when there is such a file

private:
    ZqArray<ZqString> temporary_;
    std::map<ZqString, int> used_; // the files, with the highest number that was tried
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
    int pages = 0;          // that the one file of all sheets has
    bool embedsList = true; // in packages, unless they hold models or are published anew
    bool isStopped = false; // by the user
    ZqArray<WaitingPlot> plots;

    bool hasFile = false;       // one lies where the list wants it
    std::set<ZqString> devices; // those that have got a plot, by the names that users know

    std::optional<EmbeddedList> republishList; // of a package that is published anew; it goes there again
    ZqPlPackageManager package;
    JobFiles files;

    bool isWhole() const { return pages == int(entries.size()); }
    bool lacksPassword() const { return list.pwdProtectPublishedQVX && list.password.empty(); }
    void logProblems(const ZqPlDSDEntry& entry) const; // of one that cannot be plotted
};

}
