#include "publish/job/EmbeddedList.h"
#include "host/api/Paths.h"
#include "qvxcore/Utf.h"

namespace publish {

EmbeddedList::EmbeddedList(JobLog& log, ZqPlDSDData list, ZqText name)
    : folder_(zqNativePath(zqTempFileName(u"list", {})))
{
    // writeDSD also replaces temporary copies, but only those of this process. In a background job, another process has
    // made them.
    for (ZqPlDSDEntry& entry : list.entries)
        if (!entry.orgSheetPath.empty()) entry.krtName = entry.orgSheetPath;
    ZqString& output = list.destinationName; // list files must name a folder here
    if (!output.empty() && output.find(u'/') == output.npos) output = u"./" + output;
    list.jobID = 0;
    list.logFilePath.clear();
    list.brixProfile.clear();
    list.tempQVXKPCPath.clear();
    std::error_code ignored;
    isFolderCreated_ = std::filesystem::create_directory(folder_, ignored);
    const ZqString file = QVXCore::toUtf16((folder_ / zqNativePath(name)).native());
    if (isFolderCreated_ && list.writeDSD(file) == zqOk) path = file;
    if (path.empty()) log.error(zqMsg::unreadableResource, name);
}

EmbeddedList::~EmbeddedList()
{
    std::error_code ignored;
    if (isFolderCreated_) remove_all(folder_, ignored);
}

}
