// The nodes of a package's sheets as its content library: an object for each node, with the properties of what the node
// stands for, and an instance on each sheet that shows it.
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
    // The graphics are those of the page, and found is what was collected while it was drawn. The spool takes the
    // instances.
    void add(QVXToolkit::QVXPackageWriter& writer, QVXToolkit::QVXSection& section, QVXToolkit::QVXResource& graphics,
        const DisplayList& page, const EntityInfo& found, Spool& spool);

private:
    class Sheet;

    QVXCore::TextMap<QVXToolkit::QVXObject*> objects_; // by all that they say, and of what
    QVXToolkit::QVXEntity* entity_ = nullptr;          // the one of all objects; it says nothing itself
};

}
