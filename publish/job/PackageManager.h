// The one file that takes all sheets of a job, until it is moved to its place.
#pragma once

#include "publish/base/Scope.h"
#include "publish/list/FolioNames.h"

class ZqPlPackageManager {
public:
    // As long as it lives, layouts that name no device are plotted with that of the list's format.
    explicit ZqPlPackageManager(const ZqPlDSDData& list);

    ZqString packagePath; // empty until the first sheet is plotted

private:
    std::optional<publish::ValueOverride<ZqString>> defaultConfigName_;
};
