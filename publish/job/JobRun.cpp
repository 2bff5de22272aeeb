#include "publish/job/JobRun.h"
#include "host/api/Paths.h"
#include "publish/base/Files.h"
#include "qvxcore/Utf.h"

namespace publish {
namespace {

// One file can be called by many names, and on some disks letter case does not count.
ZqString fileNamed(ZqText name)
{
    std::error_code none;
    const std::filesystem::path file = absolute(zqNativePath(name), none), plain = weakly_canonical(file, none);
    const auto& known = plain.empty() ? file : plain; // it may be too long, or in a folder that nobody may enter
    return zqLower(QVXCore::toUtf16(known.native()));
}

// Before the ending, if there is one.
ZqString numbered(const ZqString& path, int number)
{
    const size_t dot = path.rfind(u'.');
    const size_t end = dot == path.npos || path.find(u'/', dot) != path.npos ? path.size() : dot;
    return path.substr(0, end) + u'-' + QVXCore::toUtf16(std::to_string(number)) + path.substr(end);
}

}

JobFiles::~JobFiles()
{
    std::error_code none;
    for (const ZqString& path : temporary_)
        std::filesystem::remove(zqNativePath(path), none);
}

ZqString JobFiles::temporary(ZqText name, ZqText ending)
{
    temporary_.push_back(zqTempFileName(name, {}) + ZqString(ending));
    return temporary_.back();
}

ZqString JobFiles::unused(const ZqString& path)
{
    std::error_code none;
    if (is_other(zqNativePath(path), none)) return path; // a device or a pipe takes all
    ZqString name = path;
    for (int& number = used_[fileNamed(path)]; number++ > 0;) {
        name = numbered(path, number);
        if (used_.try_emplace(fileNamed(name), 1).second) break;
    }
    return name;
}

void JobFiles::release(const ZqString& path) { used_.erase(fileNamed(path)); }

ZqString JobFiles::free(const ZqString& path)
{
    ZqString name = path;
    for (int number = 2; isThere(name); ++number)
        name = numbered(path, number);
    return name;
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
      entries(list.entries),
      package(list)
{
    for (ZqPlDSDEntry& entry : entries) {
        entry.finalFilePath.clear();                         // where an earlier job has put it
        if (entry.title.empty()) entry.title = entry.layout; // by which bookmarks, progress and log call it
    }
}

void JobRun::logProblems(const ZqPlDSDEntry& entry) const
{
    const auto status = data.publishSheetValidator->validateEntry(&entry, false);
    if (status != ZqPublishSheetValidator::valid) log.invalidEntry(status);
}

}
