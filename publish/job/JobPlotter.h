// Runs one publish job, from its list to the finished files. Made for a single call of plotIt, which has to come from
// the application context.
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

    // A preview shows the sheet with that number only.
    jobResult plotIt(ZqPublishJobData* data, bool preview, int previewIndex);

    ZqPlDSDData* jobData = nullptr;
    bool isRepublishing = false;
    ZqString sheetName;                     // of the sheet that is being plotted
    ZqArray<SheetInfo> sheetInfo;           // of all that will be plotted
    std::shared_ptr<CRepublishData> origin; // of the sheet, when a package is published anew

    // Where the next jobs write their errors as XML; empty: nowhere. Whoever sets it clears it.
    static ZqString msRequiredCloudLogFileName;

private:
    jobResult run(publish::JobRun& job, int previewIndex);
    jobResult refuse(unsigned reason, ZqText detail = {});
    jobResult giveUp();
    bool tellOfBegin(publish::JobRun& job);
    void plotSheets(publish::JobRun& job, std::unique_ptr<ZqPlPlotEngine> engine, int previewIndex);

    ZqPlPlotProgressDialog* const progress_;
    publish::JobLog log_;
    ZqPublishGlobalMetadata globalMetadata_;
};
