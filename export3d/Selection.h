// The entities that an export takes, and the block references through which each is reached.
#pragma once

#include "host/api/Database.h"
#include "host/api/Editor.h"
#include "host/api/Entities.h"
#include "host/api/PublishList.h"

#include <optional>

struct ObjectIdRefPath {
    ZqDbObjectId id;
    int pathIndex = 0; // among the configuration's paths
};

// What to export, and how. The module keeps one from each export to the next.
class Zq3dQvxConfig {
public:
    using Path = ZqArray<ZqDbObjectId>; // outermost first

    ZqArray<ObjectIdRefPath> entityRefs;
    ZqArray<Path> refPaths;
    bool allObjects = true;    // of model space, instead of entityRefs
    bool layerGrouping = true; // in the navigation tree; else by class
    ZqPlDSDData dsdData;       // its destination is the file; it also has the 3D options
    ZqString title;

    bool CleanupRefPathArray();
};

namespace publish {

// Selects all that can be exported of model space. External references are opened up, down to their entities.
void selectAll(Zq3dQvxConfig& config, const ZqDbDatabase& drawing);

// Takes what was picked, also inside blocks, in place of what was there.
void selectPicked(Zq3dQvxConfig& config, const ZqArray<ZqPicked>& picked);

// Lets the user pick. Answers how many entities were picked; with none, nothing changes.
int selectNestedEntity(Zq3dQvxConfig& config);

// Drops from an earlier pick what can't be exported any more.
void refreshSelection(Zq3dQvxConfig& config);

// From the entity to where a block reference of its path stands, or all of them. The attributes of the reference stand
// there already.
ZqGeMatrix3d transformAround(const ZqDbEntity& entity, const ZqDbBlockReference& reference);
ZqGeMatrix3d transformAround(const ZqDbEntity& entity, const Zq3dQvxConfig::Path& path);

struct Box {
    ZqGePoint3d min, max;
};
// Around all that the configuration has but images, which models lack. None where that is nothing.
std::optional<Box> boxAround(const Zq3dQvxConfig& config);

// The linked drawing that an entity shows, be it there or missing. Null for others.
ZqDbPtr<ZqDbBlockTableRecord> linkShownBy(const ZqDbEntity* entity);

bool hasXref(ZqDbDatabase& drawing);
bool isXrefReference(ZqDbObjectId id);

}
