// The packages that sheets are being plotted into. The plotter drivers for packages add a section for each page. When
// all sheets are plotted, whoever runs the job calls write() and clear(). The object is an option of the plot
// configuration, and all copies of that configuration share it.
#pragma once

#include "host/api/Document.h"
#include "host/api/PlotConfig.h"
#include "qvx/package/Elements.h"
#include "qvx/package/Resource.h"
#include "qvx/package/writer/PackageWriter.h"

#include <memory>
#include <span>
#include <vector>

// The role of the resource that contains the publish list from which the package was made.
inline constexpr const char16_t* publishListRole = u"Brixel Drawing Set Data";

// The contents of a package besides its sheets.
struct QVXGlobalSectionMetadata {
    std::vector<std::unique_ptr<QVXToolkit::QVXProperty>> properties;
    std::vector<std::unique_ptr<QVXToolkit::QVXResource>> resources;
    std::unique_ptr<QVXToolkit::QVXBookmark> bookmarks; // the root; may be null
};

// When a package is published again with its markup, this describes the package that a sheet comes from. The plotter
// driver finds it in the option "Republish Data".
struct CRepublishData : ZqPlSharedObject {
    ZqString parentPackagePath;
    ZqString markupPropertiesPath;
    ZqString originalPackageName;
    ZqString sheetIdentifier;
    ZqString listPath; // the publish list for the new package; the file must exist until the package is written
};

class ZqFolioPackages : public ZqPlSharedObject {
public:
    static constexpr ZqText option = u"Folio Extension Object";

    struct Package {
        std::unique_ptr<QVXToolkit::QVXPackageWriter> writer;
        QVXToolkit::QVXSource source;
        QVXToolkit::QVXSection* section = nullptr; // the last one that was added; the writer owns it
    };

    bool isMultiSheet = false; // all sheets go into the first package
    ZqString password;         // for packages that are added from now on
    std::vector<std::unique_ptr<Package>> packages;

    virtual void clear() = 0;
    virtual void prepare() = 0; // call this before write() if somebody else has added to the packages
    virtual Package& addPackage(
        const QVXCore::QVXFile& file, const ZqString& password, const QVXToolkit::QVXSource& source) = 0;

    // Writes all packages that have sections, and closes them. metadata[i] belongs to packages[i]; there may be fewer
    // entries. If a package cannot be written, the others are written all the same, and then the toolkit's exception is
    // thrown.
    virtual void write(const ZqHostProduct& creator, std::span<QVXGlobalSectionMetadata> metadata) = 0;
};
