// The input of a publish job. The caller owns the objects behind the plain pointers.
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
    zqPreviewNext, // this and the following: what the user chose in a preview
    zqPreviewPrevious,
    zqPreviewExport,
};

struct ZqPublishJobData {
    ZqPlDSDData* jobData = nullptr; // the list
    bool quietMode = true;
    CWnd* parent = nullptr;
    std::shared_ptr<ZqPlPlotConfig> overridePlotConfig;       // replaces the sheets' own devices
    ZqPublishKrtInfo* publishKrtInfo = nullptr;               // required
    ZqPublishSheetValidator* publishSheetValidator = nullptr; // required; must use publishKrtInfo

    // Result: the devices that received plots, or the new name of a file in which sheets are missing. Empty: everything
    // is where the list says.
    ZqString place;
};

namespace publish {

// A file in the temporary folder with the device settings that the user has changed for one job.
inline constexpr ZqText oneOffDeviceFile = u"OneOffPlotCfg.KPC";

// A job for a publish list, with the objects that its data points to.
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
