#include "qvx/package/DefinedObject.h"

#include "qvx/xml/Attributes.h"
#include "qvxcore/Throw.h"

#include <atomic>
#include <string>

using namespace QVXCore;

namespace QVXToolkit {
namespace {

QVXString prefixOf(const QVXXMLSerializable& object, unsigned flags)
{
    return flags & descriptorFormat ? object.namespaceXML(flags) : QVXString();
}

const QVXString& writtenId(QVXDefinedObject& object, QVXXMLSerializer& xml)
{
    if (object.id().empty()) object.setId(xml.nextUUID(true));
    return object.id();
}

template<class T>
void addTo(std::multimap<std::uint32_t, T*>& children, QVXOwner* parent, T* child, std::uint32_t sequence)
{
    if (!child) return;
    child->observe(parent);
    children.emplace(sequence, child);
}

template<class T> void forget(std::multimap<std::uint32_t, T*>& children, QVXOwner* parent)
{
    for (const auto& [sequence, child] : std::exchange(children, {}))
        child->unobserve(parent);
}

// Compares addresses only, since the object is being deleted.
auto isObject(const IQVXOwnable* object)
{
    return [object](const auto& entry) { return static_cast<const IQVXOwnable*>(&*entry.second) == object; };
}

template<class T> QVXString idsOf(const std::multimap<std::uint32_t, T*>& children, QVXXMLSerializer& xml)
{
    std::u16string ids;
    for (const auto& [sequence, child] : children)
        ids.append(writtenId(*child, xml).view()).append(u" ");
    return QVXString(ids);
}

}

QVXDefinedObject::~QVXDefinedObject()
{
    _notifyDelete();
    forget(children, this);
    for (const auto& [node, instance] : instances_)
        instance->unobserve(this);
}

void QVXDefinedObject::addChild(QVXDefinedObject* child, std::uint32_t sequence)
{
    addTo(children, this, child, sequence);
}

void QVXDefinedObject::forgetChildren() { forget(children, this); }

void QVXDefinedObject::ownedObjectDeleted(IQVXOwnable* object)
{
    std::erase_if(children, isObject(object));
    if (const auto* const instance = dynamic_cast<QVXDefinedObjectInstance*>(object)) {
        const auto known = instances_.find(instance->node);
        if (known != instances_.end() && known->second == instance)
            instances_.erase(known);
        else
            std::erase_if(instances_, isObject(object));
    }
    QVXPropertyContainer::ownedObjectDeleted(object);
}

QVXDefinedObjectInstance* QVXDefinedObject::instance(const QVXString& node)
{
    if (node.empty()) QVX_THROW(QVXInvalidArgumentException, u"Instance node must be specified");
    try {
        auto made = std::make_unique<QVXDefinedObjectInstance>(this, node);
        made->observe(this);
        QVXDefinedObjectInstance*& known = instances_[node];
        if (known) known->unobserve(this);
        return known = made.release();
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate instance")
}

QVXDefinedObjectInstance* QVXDefinedObject::getInstance(const QVXString& node) const
{
    if (node.empty()) QVX_THROW(QVXInvalidArgumentException, u"Instance node must be specified");
    const auto found = instances_.find(node);
    return found == instances_.end() ? nullptr : found->second;
}

void QVXDefinedObject::parseAttributeList(const char** attributes)
{
    if (!attributes) QVX_THROW(QVXInvalidArgumentException, u"No attributes provided");
    AttributeReader(attributes, widePrefixes).text("id"_x, id_);
}

void QVXDefinedObject::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    xml.startElement("Object"_x.text, prefixOf(*this, flags));
    xml.addAttribute("id"_x.text, id_);
    xml.addAttribute("children"_x.text, idsOf(children, xml));
    serializer().serializeXML(xml, flags);
    xml.endElement();
}

QVXDefinedObjectInstance::~QVXDefinedObjectInstance()
{
    _notifyDelete();
    forget(children, this);
    if (object) object->unobserve(this);
}

void QVXDefinedObjectInstance::addChild(QVXDefinedObjectInstance* child, std::uint32_t number)
{
    addTo(children, this, child, number);
}

void QVXDefinedObjectInstance::forgetChildren()
{
    QVXDefinedObject::forgetChildren();
    forget(children, this);
}

void QVXDefinedObjectInstance::ownedObjectDeleted(IQVXOwnable* gone)
{
    if (object && static_cast<IQVXOwnable*>(object) == gone) {
        if (objectId.empty()) objectId = object->id();
        object = nullptr;
    }
    std::erase_if(children, isObject(gone));
    QVXDefinedObject::ownedObjectDeleted(gone);
}

void QVXDefinedObjectInstance::parseAttributeList(const char** attributes)
{
    QVXDefinedObject::parseAttributeList(attributes);
    AttributeReader in(attributes, widePrefixes);
    in.text("object"_x, objectId);
    in.text("nodes"_x, node);
    in.words("children"_x, childIds);
    static std::atomic<int> lastGeneratedId = 0;
    if (id().empty()) setId(std::to_string(--lastGeneratedId).c_str());
}

void QVXDefinedObjectInstance::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (objectId.empty() && object) objectId = object->id();
    xml.startElement("Instance"_x.text, prefixOf(*this, flags));
    xml.addAttribute("id"_x.text, writtenId(*this, xml));
    xml.addAttribute("object"_x.text, objectId);
    xml.addAttribute("nodes"_x.text, node);
    xml.addAttribute("children"_x.text, idsOf(children, xml));
    serializer().serializeXML(xml, flags);
    xml.endElement();
}

QVXDefinedObjectContainer::~QVXDefinedObjectContainer()
{
    for (const auto& [sequence, object] : objects)
        object->forgetChildren();
}

void QVXDefinedObjectContainer::addObject(QVXDefinedObject* object, std::uint32_t sequence)
{
    if (!object || object->isKnownTo(this)) return;
    object->own(this);
    objects.emplace(sequence, std::unique_ptr<QVXDefinedObject, OwnableDeleter>(object, OwnableDeleter{this}));
    if (!object->id().empty()) objectsById[object->id()] = object;
}

void QVXDefinedObjectContainer::ownedObjectDeleted(IQVXOwnable* object)
{
    std::erase_if(objectsById, isObject(object));
    const auto gone = std::ranges::find_if(objects, isObject(object));
    if (gone == objects.end()) return;
    gone->second.release();
    objects.erase(gone);
}

void QVXDefinedObjectContainer::writeObjects(QVXXMLSerializer& xml, unsigned flags)
{
    if (objects.empty()) return;
    sharedProperties.serializer().serializeXML(xml, flags);
    xml.startElement("Objects"_x.text, prefixOf(*objects.begin()->second, flags));
    for (const auto& [sequence, object] : objects) {
        writtenId(*object, xml);
        object->serializeXML(xml, flags);
    }
    xml.endElement();
}

QVXDefinedObjectInstanceContainer::~QVXDefinedObjectInstanceContainer()
{
    for (const auto& [sequence, instance] : instances)
        instance->forgetChildren();
}

void QVXDefinedObjectInstanceContainer::addInstance(QVXDefinedObjectInstance* instance, std::uint32_t sequence)
{
    if (!instance || instance->isKnownTo(this)) return;
    instance->own(this);
    instances.emplace(
        sequence, std::unique_ptr<QVXDefinedObjectInstance, OwnableDeleter>(instance, OwnableDeleter{this}));
}

void QVXDefinedObjectInstanceContainer::ownedObjectDeleted(IQVXOwnable* object)
{
    const auto gone = std::ranges::find_if(instances, isObject(object));
    if (gone == instances.end()) return;
    gone->second.release();
    instances.erase(gone);
}

void QVXDefinedObjectInstanceContainer::writeInstances(QVXXMLSerializer& xml, unsigned flags)
{
    if (instances.empty()) return;
    xml.startElement("Instances"_x.text, prefixOf(*instances.begin()->second, flags));
    for (const auto& [sequence, instance] : instances)
        instance->serializeXML(xml, flags);
    xml.endElement();
}

}
