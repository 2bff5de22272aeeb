#include "host/metadata/ReactorMgr.h"
#include "host/api/Entities.h"
#include "host/runtime/RxClass.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/SystemRegistry.h"
#include "qvx/package/Property.h"

namespace host {

bool EntityInfo::findNode(ZqDbObjectId id, const Path& at, int& node) const
{
    const auto found = nodeOf.find({at, id});
    if (found == nodeOf.end()) return false;
    node = found->second;
    return true;
}

ZqQXRNode* EntityInfo::node(int id)
{
    const auto found = nodes.find(id);
    return found == nodes.end() ? nullptr : &found->second;
}

void EntityInfo::addToNode(ZqDbObjectId id, const Path& at, int node)
{
    nodes.try_emplace(node, ZqQXRNode{node, {}});
    nodeOf[{at, id}] = node;
}

void EntityInfo::attach(const ZqArray<ZqString>& setIds, int node)
{
    attached[node].insert(setIds.begin(), setIds.end());
}

ZqArray<ZqQXRPropertySet> EntityInfo::attachedTo(int node) const
{
    ZqArray<ZqQXRPropertySet> found;
    const auto ids = attached.find(node);
    if (ids == attached.end()) return found;
    for (const ZqString& id : ids->second)
        if (const auto set = sets.find(id); set != sets.end()) found.push_back(set->second);
    return found;
}

void ReactorMgr::notifyBeginSheet()
{
    entity_ = {};
    sheet_.sheetIdentifier = sheetIdentifier;
    sheet_.pageProperties.clear();
    reactors.notify<ZqQXRReactor>([this](auto& reactor) { reactor.OnSheetMetadata(sheet_); });
}

void ReactorMgr::notifyBeginEntity()
{
    reactors.notify<ZqQXRReactor>([this](auto& reactor) { reactor.OnEntityMetadata(entity_); });
}

void ReactorMgr::notifyEndEntity() { entity_.entity = nullptr; }
void ReactorMgr::notifyEndSheet() { sheet_.isExcluded = sheet_.is3dSheet = false; }

std::unique_ptr<QVXToolkit::QVXProperty> ReactorMgr::makeProperty(const ZqQXRProperty& from) const
{
    using Text = QVXCore::QVXString;
    auto property = std::make_unique<QVXToolkit::QVXProperty>(
        Text(from.name), Text(from.value), Text(from.category), Text(from.mark), Text(from.units));
    for (const ZqQXRAttribute& attribute : from.attributes) {
        if (attribute.value.empty()) continue;
        const QVXCore::QVXXMLNamespaceBase space(Text(attribute.prefix), Text(attribute.uri));
        property->addXMLAttribute(space, Text(attribute.name), Text(attribute.value));
    }
    return property;
}

void ReactorMgr::clear()
{
    Zq3dQvxPublisher* const publisher = sheet_.publisher3d; // only Set3dQvxPublisher changes it
    sheet_ = {};
    sheet_.publisher3d = publisher;
    entity_ = {};
}

ReactorMgr& reactorMgr() { return singleton<ReactorMgr>(); }

void registerMetadataService()
{
    const auto add = [](ZqText name, auto* function) {
        zqrxRegisterFunction(u"ZqFolioExtService", name, reinterpret_cast<void*>(function));
    };
    add(u"GetQXRReactorMgr", &GetQXRReactorMgr);
    add(u"ZqGlobAddQXRReactor", &ZqGlobAddQXRReactor);
    add(u"ZqGlobRemoveQXRReactor", &ZqGlobRemoveQXRReactor);
    add(u"ZqGlobalClearCache", &ZqGlobalClearCache);
    add(u"Set3dQvxPublisher", &Set3dQvxPublisher);
}

}

ZQRX_CLASS(ZqQXRReactor, ZqRxObject);

void ZqQXREntityInfo::begin(const ZqDbEntity& next, const Path& around)
{
    entity = const_cast<ZqDbEntity*>(&next);
    path = around;
    keys.clear();
    uniqueId.clear();
    for (const ZqDbObjectId id : path)
        uniqueId += id.handle() + u'-';
    uniqueId += next.objectId().handle();
}

ZqQXRReactorMgr* GetQXRReactorMgr() { return &host::reactorMgr(); }
void ZqGlobAddQXRReactor(ZqQXRReactor* reactor) { host::reactorMgr().reactors.add(reactor); }
void ZqGlobRemoveQXRReactor(ZqQXRReactor* reactor) { host::reactorMgr().reactors.remove(reactor); }
void ZqGlobalClearCache() { host::reactorMgr().clear(); }
void Set3dQvxPublisher(Zq3dQvxPublisher* publisher) { host::reactorMgr().currentSheetInfo().publisher3d = publisher; }
