// Writes the metadata nodes of sheets to the content library of their package. Each node becomes an object with its
// properties, and gets an instance on each sheet that shows it.
#pragma once

#include "host/metadata/ReactorMgr.h"
#include "host/plot/DisplayList.h"
#include "qvxcore/TextHash.h"

namespace QVXToolkit {
class QVXContent;
class QVXEntity;
class QVXObject;
class QVXPackageWriter;
class QVXResource;
class QVXSection;
}

namespace host {

class Spool;

class NodeLibrary {
public:
    // Adds the nodes of a page. The graphics are the resource with the drawn page. `found` is the metadata that was
    // collected while it was drawn. The instances are kept in the spool.
    void add(QVXToolkit::QVXPackageWriter& writer, QVXToolkit::QVXSection& section, QVXToolkit::QVXResource& graphics,
        const DisplayList& page, const EntityInfo& found, Spool& spool);

private:
    class Sheet;

    QVXCore::TextMap<QVXToolkit::QVXObject*> objects_; // by drawing, place, name and properties
    QVXToolkit::QVXEntity* entity_ = nullptr;          // shared by all objects; has no properties of its own
};

}
