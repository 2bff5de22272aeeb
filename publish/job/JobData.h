// Describes a job to the job plotter. It owns nothing but shares the device.
#pragma once

#include "host/api/PlotConfig.h"
#include "publish/list/FolioNames.h"
#include "publish/list/SheetValidator.h"

enum ZqPublishJobResult {
    zqPublished,
    zqPublishedWithWarnings,
    zqPublishedWithErrors,
    zqPublishedWithErrorsAndWarnings,
    zqNothingPublished,
    zqPreviewNext, // these tell what the user wants after a preview
    zqPreviewPrevious,
    zqPreviewExport,
};

struct ZqPublishJobData {
    ZqPlDSDData* jobData = nullptr; // the list
    bool quietMode = true;
    CWnd* parent = nullptr;
    std::shared_ptr<ZqPlPlotConfig> overridePlotConfig;       // takes the place of the sheets' devices
    ZqPublishKrtInfo* publishKrtInfo = nullptr;               // a job needs one,
    ZqPublishSheetValidator* publishSheetValidator = nullptr; // and one of these over it
    ZqString place; // the answer: a device, or the file of a part of the sheets; empty: where the list says
};

namespace publish {

// The file with a user's changes to a device for one job, in the temporary folder.
inline constexpr ZqText oneOffDevice = u"OneOffPlotCfg.KPC";

// A job over a list, with all that it needs.
struct Job {
    explicit Job(ZqPlDSDData& list)
    {
        validator.jobType = plotsToDevices(list) ? validator.toDevices : validator.toFiles;
        data.jobData = &list;
        data.publishKrtInfo = &drawings;
        data.publishSheetValidator = &validator;
    }
    Job(const Job&) = delete;
    Job& operator=(const Job&) = delete;

    ZqPublishKrtInfo drawings;
    ZqPublishSheetValidator validator{drawings};
    ZqPublishJobData data;
};

}
