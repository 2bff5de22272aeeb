// The packages of a job, and the one file that takes all its sheets until it is moved to its place.
#pragma once

#include "host/api/FolioPackages.h"
#include "publish/base/Scope.h"
#include "publish/list/FolioNames.h"
#include "qvx/package/reader/PackageReader.h"

class ZqPlPackageManager {
public:
    ZqPlPackageManager() = default;
    ~ZqPlPackageManager();

    // From then on, layouts that name no device are plotted with that of the list's format.
    void open(const ZqPlDSDData& list);

    ZqString packagePath; // empty until the first sheet is plotted

    bool makesPackages() const { return packages_ != nullptr; }
    void protectWith(const ZqString& password); // before the first sheet; empty: not at all
    bool isProtected() const { return packages_ && !packages_->password.empty(); }
    // Takes the model of a sheet over from the package that was written of it alone, into the one with that name or
    // that of all sheets. Throws what the toolkit does.
    void addSheetPackage(const ZqPlDSDEntry& entry, const ZqString& model, const ZqString& package);
    // Each when all its sheets are there. Throws what the toolkit does.
    void write(std::span<QVXGlobalSectionMetadata> metadata);

private:
    std::vector<std::unique_ptr<QVXToolkit::QVXPackageReader>> models_; // the packages read them when they are written
    std::shared_ptr<ZqFolioPackages> packages_;                         // null when the job makes none
    std::optional<publish::ValueOverride<ZqString>> defaultConfigName_;
};
