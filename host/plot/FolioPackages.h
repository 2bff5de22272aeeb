// How the package drivers turn finished pages into sections.
#pragma once

#include "host/api/FolioPackages.h"
#include "host/plot/NodeLibrary.h"
#include "host/plot/PageSink.h"
#include "qvxcore/SharedFile.h"

#include <fstream>

namespace host {

enum class PackageForm { qvx6, qvxx };

// The contents of sheets lie in one private file until the packages are written, so that memory does not grow with
// them. The file has no name, so nothing of it is left, whatever ends the host.
class Spool {
public:
    Spool();
    Spool(const Spool&) = delete;
    Spool& operator=(const Spool&) = delete;

    QVXCore::QVXInputStream* keep(const std::string& bytes); // reads them again; the caller's

private:
    std::ofstream out_;
    std::shared_ptr<const QVXCore::SharedFile> file_;
    std::uint64_t size_ = 0;
};

class FolioPackages : public ZqFolioPackages {
public:
    explicit FolioPackages(PackageForm form) : form(form) {}

    const PackageForm form;

    void clear() override;
    void prepare() override {}
    Package& addPackage(
        const QVXCore::QVXFile& file, const ZqString& password, const QVXToolkit::QVXSource& source) override;
    void write(const ZqHostProduct& creator, std::span<QVXGlobalSectionMetadata> metadata) override;

    // False when it became unwanted on the way.
    bool addSheet(Package& package, const DisplayList& page, const std::function<bool()>& isUnwanted);
    void setOrigin(const Package& package, std::shared_ptr<const CRepublishData> origin);

private:
    void write(Package& package, const ZqHostProduct& creator, QVXGlobalSectionMetadata* metadata);

    struct Sheets { // of one package
        NodeLibrary nodes;
        std::shared_ptr<const CRepublishData> origin; // may be null
    };

    // Writers ask it last, before the package takes its place.
    struct LastLook : QVXToolkit::QVXPackageWriter::UndeclaredResource::Provider {
        void provide(QVXToolkit::QVXPackageWriter::UndeclaredResource::Receiver&) override;
    };

    LastLook lastLook_;
    std::unique_ptr<Spool> spool_; // while there are packages
    std::map<const Package*, Sheets> sheets_;
};

// Pages become sections of a package for this file. Whoever publishes finds it among the packages of the configuration
// and writes it; any other plot has a package of its own, which finish writes.
std::unique_ptr<PageSink> newPackageSink(const ZqPlPlotConfig& config, const std::string& path, bool publishing);

}
