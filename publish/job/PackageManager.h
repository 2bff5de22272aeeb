// The packages of a job, and the one file that takes all its sheets until it is moved to its place.
#pragma once

#include "host/api/FolioPackages.h"
#include "publish/base/Scope.h"
#include "publish/list/FolioNames.h"

class ZqPlPackageManager {
public:
    // As long as it lives, layouts that name no device are plotted with that of the list's format.
    explicit ZqPlPackageManager(const ZqPlDSDData& list);

    ~ZqPlPackageManager();

    ZqString packagePath; // empty until the first sheet is plotted

    bool makesPackages() const { return packages_ != nullptr; }
    // Each when all its sheets are there. Throws what the toolkit does.
    void write(std::span<QVXGlobalSectionMetadata> metadata);

private:
    std::shared_ptr<ZqFolioPackages> packages_; // null when the job makes none
    std::optional<publish::ValueOverride<ZqString>> defaultConfigName_;
};
