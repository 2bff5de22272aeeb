// Runs a publish job, from the list to the finished files. Use a new object for each job, and call plotIt in the
// application context.
#pragma once

#include "host/api/FolioPackages.h"
#include "publish/job/JobLog.h"
#include "publish/job/ProxyPlotter.h"

namespace publish {
struct JobRun;
}

class ZqPublishJobPlotter {
public:
    using jobResult = ZqPublishJobResult;

    struct SheetInfo {
        ZqString title;
        ZqString layout;
        ZqString drawing;
        bool isModelSpace = false;
    };

    explicit ZqPublishJobPlotter(ZqPlPlotProgressDialog* progress = nullptr);
    virtual ~ZqPublishJobPlotter();
    ZqPublishJobPlotter(const ZqPublishJobPlotter&) = delete;
    ZqPublishJobPlotter& operator=(const ZqPublishJobPlotter&) = delete;

    // A preview only shows the sheet with the given index.
    jobResult plotIt(ZqPublishJobData* data, bool preview, int previewIndex);

    ZqPlDSDData* jobData = nullptr;
    bool isRepublishing = false;
    ZqString sheetName;                     // of the sheet that is being plotted
    ZqArray<SheetInfo> sheetInfo;           // of all that will be plotted
    std::shared_ptr<CRepublishData> origin; // of the current sheet, if a package is published again

    // The XML file for the errors of the following jobs; empty: none. Clear it after the job.
    static ZqString msRequiredCloudLogFileName;

private:
    jobResult run(publish::JobRun& job, int previewIndex);
    jobResult refuse(unsigned reason, ZqText detail = {});
    jobResult endFailedJob();
    bool notifyBegin(publish::JobRun& job);
    void plotSheets(publish::JobRun& job, std::unique_ptr<ZqPlPlotEngine> engine, int previewIndex);

    ZqPlPlotProgressDialog* const progress_;
    publish::JobLog log_;
    ZqPublishGlobalMetadata globalMetadata_;
};
