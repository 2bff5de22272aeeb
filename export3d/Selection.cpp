#include "export3d/Selection.h"
#include "export3d/CurrentAttributes.h"
#include "publish/base/Texts.h"

#include <algorithm>
#include <map>

namespace {

// Returns the entity if it is an external reference, otherwise null.
const ZqDbBlockReference* asXref(const ZqDbEntity* entity)
{
    return publish::linkedBlockOf(entity) ? zqrxCast<ZqDbBlockReference>(entity) : nullptr;
}

// Decides which entities can be exported, and remembers which blocks are empty.
class Selector {
public:
    explicit Selector(Zq3dQvxConfig& config) : config_(config) {}

    // True for infinite lines, frames, and references to empty blocks.
    bool isUnpublishable(const ZqDbEntity& entity)
    {
        if (zqrxCast<ZqDbXline>(&entity) || zqrxCast<ZqDbRay>(&entity) || zqrxCast<ZqDbFrame>(&entity)) return true;
        const auto* const reference = zqrxCast<ZqDbBlockReference>(&entity);
        return reference && isEmpty(reference->blockTableRecord);
    }

    // Selects the entities of a linked drawing and of the drawings linked to it, and the attributes of the references.
    // `path` has the block references around this one.
    void expand(const ZqDbBlockReference& reference, Zq3dQvxConfig::Path path)
    {
        const auto block = zqdbOpen<ZqDbBlockTableRecord>(reference.blockTableRecord);
        const bool isInsideItself = std::ranges::count(path, reference.objectId());
        if (!block || reference.visibility == 1 || isInsideItself || block->isCyclicLink(path)) return;
        if (!block->externalDatabase) { // missing; the publisher reports this
            config_.refPaths.push_back(path);
            config_.entityRefs.push_back({reference.objectId(), int(config_.refPaths.size()) - 1});
            return;
        }
        path.push_back(reference.objectId());
        config_.refPaths.push_back(path);
        for (const ZqDbObjectId id : block->shownEntities()) {
            const auto entity = zqdbOpen<ZqDbEntity>(id);
            if (!entity || !publish::isShown(entity->layerId) || zqrxCast<ZqDbAttributeDefinition>(entity.get()))
                continue;
            if (const auto* const inner = asXref(entity.get())) {
                expand(*inner, path);
                config_.refPaths.push_back(path); // for the remaining entities
            } else if (entity->visibility != 1 && !isUnpublishable(*entity)) {
                config_.entityRefs.push_back({id, int(config_.refPaths.size()) - 1});
            }
        }
        for (const ZqDbObjectId id : reference.shownAttributes())
            if (const auto attribute = zqdbOpen<ZqDbEntity>(id);
                attribute->visibility != 1 && publish::isShown(attribute->layerId))
                config_.entityRefs.push_back({id, int(config_.refPaths.size()) - 1});
    }

private:
    bool isEmpty(ZqDbObjectId id)
    {
        const auto [place, isNew] = isEmpty_.try_emplace(id, false); // ends the recursion if a block contains itself
        if (!isNew) return place->second;
        const auto block = zqdbOpen<ZqDbBlockTableRecord>(id);
        if (block && block->isFromExternalReference()) return false; // if missing, it must be reported
        return place->second = !block || std::ranges::all_of(block->shownEntities(), [this](ZqDbObjectId inner) {
            const auto entity = zqdbOpen<ZqDbEntity>(inner);
            return !entity || isUnpublishable(*entity);
        });
    }

    Zq3dQvxConfig& config_;
    std::map<ZqDbObjectId, bool> isEmpty_;
};

}

bool Zq3dQvxConfig::CleanupRefPathArray()
{
    entityRefs.clear();
    refPaths.clear();
    return true;
}

namespace publish {

void selectAll(Zq3dQvxConfig& config, const ZqDbDatabase& drawing)
{
    selectPicked(config, {});
    const auto model = zqdbOpen<ZqDbBlockTableRecord>(drawing.modelSpace);
    if (!model) return;
    Selector selector(config);
    for (const ZqDbObjectId id : model->shownEntities()) {
        const auto entity = zqdbOpen<ZqDbEntity>(id);
        if (!entity || !isShown(entity->layerId)) continue;
        if (const auto* const linked = asXref(entity.get()))
            selector.expand(*linked, {});
        else if (!selector.isUnpublishable(*entity))
            config.entityRefs.push_back({id, 0});
    }
}

void selectPicked(Zq3dQvxConfig& config, const ZqArray<ZqPicked>& picked)
{
    config.CleanupRefPathArray();
    config.refPaths.emplace_back(); // path 0 is for entities outside of blocks
    for (const auto& [id, path] : picked) {
        if (!path.empty()) config.refPaths.push_back(path);
        config.entityRefs.push_back({id, path.empty() ? 0 : int(config.refPaths.size()) - 1});
    }
}

int selectNestedEntity(Zq3dQvxConfig& config)
{
    ZqArray<ZqPicked> picked;
    if (zqedGetNested(publish::text(zqMsg::whichEntities), picked) != zqNormal) return 0;
    selectPicked(config, picked);
    return int(picked.size());
}

void refreshSelection(Zq3dQvxConfig& config)
{
    Selector selector(config);
    ZqArray<ObjectIdRefPath> linked;
    std::erase_if(config.entityRefs, [&](const ObjectIdRefPath& picked) {
        const auto entity = zqdbOpen<ZqDbEntity>(picked.id);
        if (!entity || !isShown(entity->layerId)) return true;
        const bool isXref = asXref(entity.get());
        if (isXref) linked.push_back(picked);
        return isXref || selector.isUnpublishable(*entity);
    });
    for (const auto& [id, pathIndex] : linked)
        selector.expand(*zqdbOpen<ZqDbBlockReference>(id), config.refPaths[size_t(pathIndex)]);
}

ZqDbPtr<ZqDbBlockTableRecord> linkedBlockOf(const ZqDbEntity* entity)
{
    const auto* const reference = zqrxCast<ZqDbBlockReference>(entity);
    auto block = reference ? zqdbOpen<ZqDbBlockTableRecord>(reference->blockTableRecord) : nullptr;
    return block && block->isFromExternalReference() ? std::move(block) : nullptr;
}

bool hasXref(ZqDbDatabase& drawing) { return !zqdbGetHostKrtXrefGraph(&drawing).empty(); }

ZqGeMatrix3d transformToOutside(const ZqDbEntity& entity, const ZqDbBlockReference& reference)
{
    const bool isAttribute = std::ranges::count(reference.attributes, entity.objectId());
    return isAttribute ? ZqGeMatrix3d() : reference.blockTransform();
}

ZqGeMatrix3d transformToOutside(const ZqDbEntity& entity, const Zq3dQvxConfig::Path& path)
{
    ZqGeMatrix3d toDrawing;
    for (const ZqDbObjectId id : path)
        if (const auto reference = zqdbOpen<ZqDbBlockReference>(id))
            toDrawing = toDrawing * transformToOutside(entity, *reference);
    return toDrawing;
}

std::optional<Box> selectionExtents(const Zq3dQvxConfig& config)
{
    std::optional<Box> all;
    for (const auto& [id, pathIndex] : config.entityRefs) {
        const auto entity = zqdbOpen<ZqDbEntity>(id);
        Box own;
        if (!entity || zqrxCast<ZqDbImage>(entity.get()) || !entity->getGeomExtents(own.min, own.max)) continue;
        const ZqGeMatrix3d toDrawing = transformToOutside(*entity, config.refPaths[size_t(pathIndex)]);
        for (const double x : {own.min.x, own.max.x})
            for (const double y : {own.min.y, own.max.y})
                for (const double z : {own.min.z, own.max.z}) {
                    const ZqGePoint3d p = ZqGePoint3d{x, y, z}.transformBy(toDrawing);
                    if (!all) all = {p, p};
                    all->min = {std::min(all->min.x, p.x), std::min(all->min.y, p.y), std::min(all->min.z, p.z)};
                    all->max = {std::max(all->max.x, p.x), std::max(all->max.y, p.y), std::max(all->max.z, p.z)};
                }
    }
    return all;
}

bool isXrefReference(ZqDbObjectId id) { return linkedBlockOf(zqdbOpen<ZqDbEntity>(id).get()) != nullptr; }

}
