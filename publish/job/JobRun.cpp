#include "publish/job/JobRun.h"
#include "host/api/Paths.h"

namespace publish {

TemporaryFiles::~TemporaryFiles()
{
    std::error_code ignored;
    for (const ZqString& path : files_)
        std::filesystem::remove(zqNativePath(path), ignored);
}

ZqString TemporaryFiles::add(ZqText name, ZqText extension)
{
    files_.push_back(zqTempFileName(name, {}) + ZqString(extension));
    return files_.back();
}

JobRun::JobRun(
    ZqPublishJobPlotter& plotter, ZqPublishJobData& data, JobLog& log, ZqPlPlotProgressDialog* dialog, bool preview)
    : plotter(plotter),
      data(data),
      list(*data.jobData),
      log(log),
      dialog(dialog),
      isPreview(preview),
      toDevices(plotsToDevices(list)),
      isPlottable{*data.publishSheetValidator, list.acceptUninitialized},
      device(data.overridePlotConfig),
      entries(list.entries)
{
    for (size_t i = 0; i < entries.size(); ++i) {
        ZqPlDSDEntry& entry = entries[i];
        entry.number = i;
        entry.finalFilePath.clear();                         // may be left from an earlier job
        if (entry.title.empty()) entry.title = entry.layout; // bookmarks, progress and log use it
    }
}

void JobRun::logProblems(const ZqPlDSDEntry& entry) const
{
    const auto status = data.publishSheetValidator->validateEntry(&entry, false);
    if (status != ZqPublishSheetValidator::valid) log.invalidEntry(status);
}

}
