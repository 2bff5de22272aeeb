#include "host/drawing/Contents.h"

#include <algorithm>
#include <numeric>

namespace {

// All drawings, indexed by their number; null for those that were deleted. Numbers are never reused, so the ids of a
// deleted drawing's objects find nothing.
ZqArray<ZqDbDatabase*>& drawings()
{
    static ZqArray<ZqDbDatabase*> byNumber{nullptr};
    return byNumber;
}

}

ZqDbDatabase* ZqDbObjectId::database() const { return drawings()[value >> 32]; }

ZqDbDatabase::Contents::Contents(ZqDbDatabase& database) : database_(&database), number_(drawings().size())
{
    drawings().push_back(&database);

    database.byLayerLinetype = makeRecord<ZqDbLinetypeTableRecord>(linetypes, u"ByLayer").objectId();
    database.byBlockLinetype = makeRecord<ZqDbLinetypeTableRecord>(linetypes, u"ByBlock").objectId();
    database.continuousLinetype = makeRecord<ZqDbLinetypeTableRecord>(linetypes, u"Continuous").objectId();
    database.standardTextStyle = makeRecord<ZqDbTextStyleTableRecord>(textStyles, u"Standard").objectId();
    database.byLayerMaterial = makeRecord<ZqDbMaterial>(materials, u"ByLayer").objectId();
    database.layerZero = makeRecord<ZqDbLayerTableRecord>(layers, u"0").objectId();

    const auto makeDictionary = [this](ZqText name) -> ZqDbDictionary& {
        return make<ZqDbDictionary>(handleFor(kindCount, name));
    };
    database.layoutDictionary = makeDictionary(u"Layouts").objectId();
    database.plotSettingsDictionary = makeDictionary(u"PageSetups").objectId();
    auto& named = makeDictionary(u"NamedObjects");
    database.namedObjectsDictionary = named.objectId();
    for (const ZqText key : zqFileReferenceKeys)
        named.entries.emplace_back(key, makeDictionary(key).objectId());

    auto& model = makeLayout(u"Model", true);
    model.tabOrder = 0;
    database.currentLayout = model.objectId();
    database.modelSpace = model.blockTableRecordId;
}

ZqDbDatabase::Contents::~Contents() { drawings()[number_] = nullptr; }

void ZqDbDatabase::Contents::setDatabase(ZqDbDatabase& database) { drawings()[number_] = database_ = &database; }

ZqDbLayout& ZqDbDatabase::Contents::makeLayout(ZqText name, bool model)
{
    auto& dictionary = get<ZqDbDictionary>(database_->layoutDictionary);
    const uint64_t handle = handleFor(handleOf(dictionary.objectId()), name);
    auto& layout = make<ZqDbLayout>(handle);
    layout.modelType = model;
    layout.plotType = ZqDbPlotSettings(model).plotType;
    layout.layoutName = name;
    dictionary.entries.emplace_back(name, layout.objectId());

    auto& block = make<ZqDbBlockTableRecord>(handleFor(handle, u"Contents"));
    block.name = name;
    block.layoutId = layout.objectId();
    layout.blockTableRecordId = block.objectId();

    auto& viewport = make<ZqDbViewport>(handleFor(handle, u"Viewport"));
    viewport.number = model ? 2 : 1;
    layout.viewports.push_back(viewport.objectId());
    return layout;
}

ZqDbObjectId ZqDbDatabase::Contents::add(std::unique_ptr<ZqDbObject> object, uint64_t handle)
{
    object->id_ = idOf(places_.size());
    places_.push_back({std::move(object), handle});
    return places_.back().object->id_;
}

ZqDbObject* ZqDbDatabase::Contents::find(ZqDbObjectId id) const
{
    const size_t place = uint32_t(id.value);
    return id == idOf(place) && place < places_.size() ? places_[place].object.get() : nullptr;
}

void ZqDbDatabase::Contents::erase(ZqDbObjectId id)
{
    if (find(id)) places_[uint32_t(id.value)].object.reset();
}

uint64_t ZqDbDatabase::Contents::handleOf(ZqDbObjectId id)
{
    if (!find(id)) return 0;
    const Place& place = places_[uint32_t(id.value)];
    if (!place.handle) assignHandles();
    return place.handle;
}

ZqDbObjectId ZqDbDatabase::Contents::byHandle(uint64_t handle)
{
    if (byHandle_.size() < places_.size()) assignHandles();
    const auto found = std::lower_bound(byHandle_.begin(), byHandle_.end(), handle,
        [this](uint32_t place, uint64_t wanted) { return places_[place].handle < wanted; });
    const bool exists = found != byHandle_.end() && places_[*found].handle == handle && places_[*found].object;
    return exists ? idOf(*found) : ZqDbObjectId{};
}

ZqDbObjectId ZqDbDatabase::Contents::assignHandles()
{
    uint64_t next = 1;
    for (const Place& place : places_)
        if (place.handle < firstNamedHandle) next = std::max(next, place.handle + 1);
    ZqArray<uint64_t> taken;
    if (next + places_.size() > firstNamedHandle) { // too few are left above the highest one, so fill the gaps below it
        for (const Place& place : places_)
            taken.push_back(place.handle);
        std::sort(taken.begin(), taken.end());
        next = 1;
    }
    for (Place& place : places_) {
        if (place.handle) continue;
        while (std::binary_search(taken.begin(), taken.end(), next))
            ++next;
        place.handle = next++;
    }

    byHandle_.resize(places_.size());
    std::iota(byHandle_.begin(), byHandle_.end(), 0);
    std::stable_sort(byHandle_.begin(), byHandle_.end(),
        [this](uint32_t a, uint32_t b) { return places_[a].handle < places_[b].handle; });

    ZqDbObjectId duplicate;
    uint64_t before = 0;
    for (const uint32_t place : byHandle_) {
        uint64_t& handle = places_[place].handle;
        if (handle <= before && handle >= firstNamedHandle)
            handle = before + 1; // handleFor returned the same hash for two names
        else if (handle == before)
            duplicate = idOf(place);
        before = handle;
    }
    return duplicate;
}

uint64_t ZqDbDatabase::Contents::handleFor(uint64_t owner, ZqText name)
{
    uint64_t hash = 0xCBF29CE484222325 ^ owner;
    for (const char16_t c : zqLower(ZqString(name)))
        hash = (hash ^ c) * 0x100000001B3;
    return firstNamedHandle + (hash >> 20);
}
