// Selects the entities to export. An entity inside blocks is identified by the block references that lead to it.
#pragma once

#include "host/api/Database.h"
#include "host/api/Editor.h"
#include "host/api/Entities.h"
#include "host/api/PublishList.h"

#include <optional>

struct ObjectIdRefPath {
    ZqDbObjectId id;
    int pathIndex = 0; // index into Zq3dQvxConfig::refPaths
};

// What to export, and how. The module keeps one instance, so options persist from one export to the next.
class Zq3dQvxConfig {
public:
    using Path = ZqArray<ZqDbObjectId>; // outermost first

    ZqArray<ObjectIdRefPath> entityRefs;
    ZqArray<Path> refPaths;
    bool allObjects = true;    // in model space; false: those in entityRefs
    bool layerGrouping = true; // in the navigation tree; else by class
    ZqPlDSDData dsdData;       // has the destination file and the 3D options
    ZqString title;

    bool CleanupRefPathArray();
};

namespace publish {

// Selects everything in model space that can be exported. External references are replaced by the entities in them.
void selectAll(Zq3dQvxConfig& config, const ZqDbDatabase& drawing);

// Replaces the selection by the picked entities, which may be inside blocks.
void selectPicked(Zq3dQvxConfig& config, const ZqArray<ZqPicked>& picked);

// Asks the user to pick entities, and returns their number. If it is 0, the selection is unchanged.
int selectNestedEntity(Zq3dQvxConfig& config);

// Removes picked entities that can't be exported any more, and replaces external references by the entities in them.
void refreshSelection(Zq3dQvxConfig& config);

// The transform from an entity's coordinates to those outside the block reference, or outside all references of the
// path. It is the identity for the attributes of a reference, which are not part of the block.
ZqGeMatrix3d transformToOutside(const ZqDbEntity& entity, const ZqDbBlockReference& reference);
ZqGeMatrix3d transformToOutside(const ZqDbEntity& entity, const Zq3dQvxConfig::Path& path);

struct Box {
    ZqGePoint3d min, max;
};
// The extents of the selected entities, except images, which models can't show. None if no other entity has extents.
std::optional<Box> selectionExtents(const Zq3dQvxConfig& config);

// For an external reference, the block of its drawing, even if that drawing is missing. Null for other entities.
ZqDbPtr<ZqDbBlockTableRecord> linkedBlockOf(const ZqDbEntity* entity);

bool hasXref(ZqDbDatabase& drawing);
bool isXrefReference(ZqDbObjectId id);

}
