// The packages that sheets are being plotted into. The drivers of package configurations add a section for each page;
// whoever runs the plots lets the packages be written in the end, and clears them. All copies of a configuration share
// one object, as an option.
#pragma once

#include "host/api/Document.h"
#include "host/api/PlotConfig.h"
#include "qvx/package/Elements.h"
#include "qvx/package/Resource.h"
#include "qvx/package/writer/PackageWriter.h"

#include <memory>
#include <span>
#include <vector>

inline constexpr const char16_t* publishListRole = u"Brixel Drawing Set Data"; // of the list that made the package

// The contents of a package besides its sheets.
struct QVXGlobalSectionMetadata {
    std::vector<std::unique_ptr<QVXToolkit::QVXProperty>> properties;
    std::vector<std::unique_ptr<QVXToolkit::QVXResource>> resources;
    std::unique_ptr<QVXToolkit::QVXBookmark> bookmarks; // the root of all; may be null
};

// Where the sheet of a package comes from that is published anew with its remarks. The driver finds it as its option
// "Republish Data".
struct CRepublishData : ZqPlSharedObject {
    ZqString parentPackagePath;
    ZqString markupPropertiesPath;
    ZqString originalPackageName;
    ZqString sheetIdentifier;
    ZqString listPath; // goes into the package as its publish list, and must be there until that is written
};

class ZqFolioPackages : public ZqPlSharedObject {
public:
    static constexpr ZqText option = u"Folio Extension Object";

    struct Package {
        std::unique_ptr<QVXToolkit::QVXPackageWriter> writer;
        QVXToolkit::QVXSource source;
        QVXToolkit::QVXSection* section = nullptr; // the one that was added last; it is the writer's
    };

    bool isMultiSheet = false; // the first package takes all sheets
    ZqString password;         // of the next packages
    std::vector<std::unique_ptr<Package>> packages;

    virtual void clear() = 0;
    virtual void prepare() = 0; // before packages are written that others have added to
    virtual Package& addPackage(
        const QVXCore::QVXFile& file, const ZqString& password, const QVXToolkit::QVXSource& source) = 0;
    // Record i is for package i; there may be fewer. Packages without sections are left out. One that cannot be written
    // keeps no other from it; then the toolkit's exception comes at the end.
    virtual void write(const ZqHostProduct& creator, std::span<QVXGlobalSectionMetadata> metadata) = 0;
};
