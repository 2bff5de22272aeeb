#include "qvx/package/ObjectDefinition.h"

using namespace QVXCore;

namespace QVXToolkit {
namespace {

template<class T> T* keepFirst(std::map<QVXString, std::unique_ptr<T>>& known, T* object)
{
    if (!object) return nullptr;
    std::unique_ptr<T> given(object);
    return known.try_emplace(object->id(), std::move(given)).first->second.get();
}

}

void QVXObjectDefinition::providePropertySet(const QVXString& id, const Ids& references, Properties& properties)
{
    if (properties.empty() && references.empty()) return;
    _tPropertySet& set = propertySets_[id];
    set.properties = std::move(properties);
    // Creates an empty set if the referenced one was not read yet.
    for (const QVXString& reference : references)
        set.references.push_back(&propertySets_[reference]);
}

QVXDefinedObject* QVXObjectDefinition::provideObject(QVXDefinedObject* object) { return keepFirst(objects_, object); }

QVXDefinedObjectInstance* QVXObjectDefinition::provideInstance(QVXDefinedObjectInstance* instance)
{
    return keepFirst(instances_, instance);
}

}
