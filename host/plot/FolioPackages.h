// The plot drivers for packages. They turn finished pages into sections of a package.
#pragma once

#include "host/api/FolioPackages.h"
#include "host/plot/NodeLibrary.h"
#include "host/plot/PageSink.h"
#include "qvxcore/SharedFile.h"

#include <fstream>

namespace host {

enum class PackageFormat { qvx6, qvxx };

// Keeps the contents of sheets in a temporary file until the packages are written, to save memory. The file is deleted
// as soon as it is open, so nothing is left of it even if the host crashes.
class Spool {
public:
    Spool();
    Spool(const Spool&) = delete;
    Spool& operator=(const Spool&) = delete;

    QVXCore::QVXInputStream* keep(const std::string& bytes); // returns a stream to read them back; the caller owns it

private:
    std::ofstream out_;
    std::shared_ptr<const QVXCore::SharedFile> file_;
    std::uint64_t size_ = 0;
};

class FolioPackages : public ZqFolioPackages {
public:
    explicit FolioPackages(PackageFormat format) : format(format) {}

    const PackageFormat format;

    void clear() override;
    void prepare() override {}
    Package& addPackage(
        const QVXCore::QVXFile& file, const ZqString& password, const QVXToolkit::QVXSource& source) override;
    void write(const ZqHostProduct& creator, std::span<QVXGlobalSectionMetadata> metadata) override;

    // Returns false if isCancelled returned true in the meantime.
    bool addSheet(Package& package, const DisplayList& page, const std::function<bool()>& isCancelled);
    void setOrigin(const Package& package, std::shared_ptr<const CRepublishData> origin);

private:
    void write(Package& package, const ZqHostProduct& creator, QVXGlobalSectionMetadata* metadata);

    struct Sheets { // of one package
        NodeLibrary nodes;
        std::shared_ptr<const CRepublishData> origin; // may be null
    };

    // The user's last chance to cancel: a package writer calls this just before the new package replaces the old file.
    struct CancelCheck : QVXToolkit::QVXPackageWriter::UndeclaredResource::Provider {
        void provide(QVXToolkit::QVXPackageWriter::UndeclaredResource::Receiver&) override;
    };

    CancelCheck cancelCheck_;
    std::unique_ptr<Spool> spool_; // while there are packages
    std::map<const Package*, Sheets> sheets_;
};

// Adds pages as sections to a package for this file. When publishing, the publish job writes the package, which it
// finds among the packages of the configuration. For any other plot, finish() writes it.
std::unique_ptr<PageSink> newPackageSink(const ZqPlPlotConfig& config, const std::string& path, bool publishing);

}
