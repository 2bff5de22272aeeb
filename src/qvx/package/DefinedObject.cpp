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
    return flags & descriptorForm ? object.namespaceXML(flags) : QVXString();
}

const QVXString& writtenId(QVXDefinedObject& object, QVXXMLSerializer& xml)
{
    if (object.id().empty()) object.setId(xml.nextUUID(true));
    return object.id();
}

template<class T> QVXString idsOf(const std::multimap<std::uint32_t, T*>& children, QVXXMLSerializer& xml)
{
    std::u16string ids;
    for (const auto& [sequence, child] : children)
        ids.append(writtenId(*child, xml).view()).append(u" ");
    return QVXString(ids);
}

}

QVXDefinedObjectInstance* QVXDefinedObject::instance(const QVXString& node)
{
    if (node.empty()) QVX_THROW(QVXInvalidArgumentException, u"Instance node must be specified");
    try {
        auto made = std::make_unique<QVXDefinedObjectInstance>(this, node);
        instances_[node] = made.get();
        return made.release();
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

void QVXDefinedObjectInstance::parseAttributeList(const char** attributes)
{
    QVXDefinedObject::parseAttributeList(attributes);
    AttributeReader in(attributes, widePrefixes);
    in.text("object"_x, objectId);
    in.text("nodes"_x, node);
    in.words("children"_x, childIds);
    static std::atomic<int> lastMade = 0;
    if (id().empty()) setId(std::to_string(--lastMade).c_str());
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

void QVXDefinedObjectContainer::addObject(QVXDefinedObject* object, std::uint32_t sequence)
{
    if (!object) return;
    objects.emplace(sequence, object);
    if (!object->id().empty()) objectsById[object->id()] = object;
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

void QVXDefinedObjectInstanceContainer::writeInstances(QVXXMLSerializer& xml, unsigned flags)
{
    if (instances.empty()) return;
    xml.startElement("Instances"_x.text, prefixOf(*instances.begin()->second, flags));
    for (const auto& [sequence, instance] : instances)
        instance->serializeXML(xml, flags);
    xml.endElement();
}

}
