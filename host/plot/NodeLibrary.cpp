#include "host/plot/NodeLibrary.h"
#include "host/plot/FolioPackages.h"
#include "qvx/package/Content.h"
#include "qvx/package/SpecialResources.h"
#include "qvx/package/writer/PackageWriter.h"

using namespace QVXCore;
using namespace QVXToolkit;

namespace host {

class NodeLibrary::Sheet {
public:
    Sheet(NodeLibrary& library, QVXContent& content, const ZqString& drawing, const EntityInfo& found)
        : library_(library),
          content_(content),
          drawing_(drawing),
          found_(found)
    {
        for (const auto& [place, node] : found.nodeOf)
            places_.try_emplace(node, &place); // outer places come first
    }

    QVXObject* object(int node);

private:
    using Place = std::pair<EntityInfo::Path, ZqDbObjectId>;

    QVXObject* parent(const Place& place);
    ZqArray<const ZqQXRPropertySet*> setsOf(int node, ZqString& text) const;

    NodeLibrary& library_;
    QVXContent& content_;
    const ZqString& drawing_;
    const EntityInfo& found_;
    std::map<int, const Place*> places_; // the outermost of each node
};

// The object of the nearest block reference around the place that has a node of its own.
QVXObject* NodeLibrary::Sheet::parent(const Place& place)
{
    Place around = place;
    while (!around.first.empty()) {
        around.second = around.first.back();
        around.first.pop_back();
        if (const auto node = found_.nodeOf.find(around); node != found_.nodeOf.end()) return object(node->second);
    }
    return nullptr;
}

// Returns the property sets of a node, without duplicates, and appends their contents to the text.
ZqArray<const ZqQXRPropertySet*> NodeLibrary::Sheet::setsOf(int node, ZqString& text) const
{
    ZqArray<const ZqQXRPropertySet*> sets;
    const auto attached = found_.attached.find(node);
    if (attached == found_.attached.end()) return sets;
    std::set<ZqString> knownContents;
    for (const ZqString& id : attached->second) {
        const auto set = found_.sets.find(id);
        if (set == found_.sets.end()) continue;
        ZqString contents;
        const auto append = [&contents](auto&... texts) { ((contents += texts, contents += u'\n'), ...); };
        for (const ZqQXRProperty& property : set->second.properties) {
            append(property.name, property.value, property.category, property.units, property.mark);
            for (const ZqQXRAttribute& attribute : property.attributes)
                append(attribute.prefix, attribute.uri, attribute.name, attribute.value);
        }
        if (!knownContents.insert(contents).second) continue;
        sets.push_back(&set->second);
        text += contents;
    }
    return sets;
}

QVXObject* NodeLibrary::Sheet::object(int node)
{
    const auto found = places_.find(node);
    if (found == places_.end()) return nullptr;
    const Place& place = *found->second;
    const auto named = found_.nodes.find(node);
    const ZqString name = named == found_.nodes.end() ? ZqString() : named->second.name;

    ZqString key = drawing_ + u'\n';
    for (const ZqDbObjectId reference : place.first)
        key += reference.handle() + u'-';
    key += place.second.handle() + u'\n' + name + u'\n';
    const auto sets = setsOf(node, key);
    const auto [known, isNew] = library_.objects_.try_emplace(key);
    if (!isNew) return known->second;

    QVXObject*& object = known->second;
    if (!library_.entity_) library_.entity_ = content_.addEntity({});
    object = content_.addObject(library_.entity_, parent(place), {});
    object->setLabel(QVXString(name));
    for (const ZqQXRPropertySet* const set : sets) {
        QVXPropertySet* const own = object->addPropertySet(QVXString());
        own->setSetID(QVXString(set->id));
        for (const ZqQXRProperty& property : set->properties)
            own->addProperty(reactorMgr().makeProperty(property).release(), true);
    }
    return object;
}

void NodeLibrary::add(QVXPackageWriter& writer, QVXSection& section, QVXResource& graphics, const DisplayList& page,
    const EntityInfo& found, Spool& spool)
{
    std::set<int> nodes;
    for (const DisplayList::Item& item : page.items)
        if (item.node != 0) nodes.insert(item.node);
    if (nodes.empty()) return;

    QVXContent& content = *writer.getContentManager()->getContent({});
    auto instances = std::make_unique<QVXSectionContentResource>(&content);
    Sheet sheet(*this, content, page.drawing, found);
    for (const int node : nodes)
        if (QVXObject* const object = sheet.object(node)) content.addInstance(instances->objectID(), object, node);

    // The instances are not needed any more. To save memory, only their document is kept, in the spool.
    const std::unique_ptr<QVXInputStream> document(instances->getInputStream());
    std::string text(document->available(), ' ');
    document->read(text.data(), text.size());
    instances->setInputStream(spool.keep(text), text.size());
    content.unloadResourceInstances(instances->objectID(), false);
    section.addResource(std::move(instances), &graphics);
}

}
