// Manages the packages of a job, and the path of the temporary file that collects all sheets.
#pragma once

#include "host/api/FolioPackages.h"
#include "publish/base/Scope.h"
#include "publish/list/FolioNames.h"
#include "qvx/package/reader/PackageReader.h"

class ZqPlPackageManager {
public:
    ZqPlPackageManager() = default;
    ~ZqPlPackageManager();

    // Prepares the packages for a list. Until this object is destroyed, layouts without a device of their own are
    // plotted with the standard device for the list's format.
    void open(const ZqPlDSDData& list);

    ZqString packagePath; // empty until the first sheet is plotted

    bool makesPackages() const { return packages_ != nullptr; }
    void protectWith(const ZqString& password); // call this before the first sheet; empty: no protection
    bool isProtected() const { return packages_ && !packages_->password.empty(); }

    // Adds the 3D model of a sheet, which the package file `model` contains. It is added to a new package with the name
    // `package`, or to the existing one if all sheets share a package. Throws QVXException.
    void addSheetPackage(const ZqPlDSDEntry& entry, const ZqString& model, const ZqString& package);

    // Writes all packages. Call this after all sheets have been plotted. Throws QVXException.
    void write(std::span<QVXGlobalSectionMetadata> metadata);

private:
    std::vector<std::unique_ptr<QVXToolkit::QVXPackageReader>> models_; // kept open, because write() reads them
    std::shared_ptr<ZqFolioPackages> packages_;                         // null when the job makes none
    std::optional<publish::ValueOverride<ZqString>> defaultConfigName_;
};
