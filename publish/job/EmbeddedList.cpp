#include "publish/job/EmbeddedList.h"
#include "host/api/Paths.h"
#include "qvxcore/Utf.h"

namespace publish {

EmbeddedList::EmbeddedList(JobLog& log, ZqPlDSDData list, ZqText name)
    : folder_(zqNativePath(zqTempFileName(u"list", {})))
{
    for (ZqPlDSDEntry& entry : list.entries)
        if (!entry.orgSheetPath.empty()) entry.krtName = entry.orgSheetPath;
    list.jobID = 0;
    list.logFilePath.clear();
    list.brixProfile.clear();
    list.tempQVXKPCPath.clear();
    std::error_code failed;
    std::filesystem::create_directory(folder_, failed);
    const ZqString file = QVXCore::toUtf16((folder_ / zqNativePath(name)).native());
    if (!failed && list.writeDSD(file) == zqOk) path = file;
    if (path.empty()) log.error(zqMsg::unreadableResource, name);
}

EmbeddedList::~EmbeddedList()
{
    std::error_code none;
    remove_all(folder_, none);
}

}
