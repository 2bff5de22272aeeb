#include "host/runtime/RxClass.h"
#include "host/runtime/Dictionary.h"
#include "host/runtime/SystemRegistry.h"

namespace {

struct RegisteredClass : ZqRxClass {
    ZqString parentName;
};

// Exists once in the process, not once in each host, because Class::desc() registers a class only once.
class ClassDictionary : public host::Dictionary {
public:
    std::unique_ptr<ZqRxObject> remove(ZqText name) override
    {
        auto removed = Dictionary::remove(name);
        for (const auto& [other, object] : objects_)
            if (auto* type = static_cast<RegisteredClass*>(object.get()); type->parent == removed.get())
                type->parent = nullptr;
        return removed;
    }

    RegisteredClass* find(ZqText name) const { return static_cast<RegisteredClass*>(at(name)); }

    void findParents()
    {
        for (const auto& [name, object] : objects_)
            if (auto* type = static_cast<RegisteredClass*>(object.get()); !type->parent)
                type->parent = find(type->parentName);
    }
};

ClassDictionary& classes()
{
    static ClassDictionary dictionary;
    return dictionary;
}

}

ZqRxDictionary& host::classDictionary() { return classes(); }

ZqRxClass* newZqRxClass(ZqText name, ZqText parent)
{
    if (RegisteredClass* known = classes().find(name)) return known;
    auto type = std::make_unique<RegisteredClass>();
    type->name = name;
    type->parentName = parent;
    type->parent = classes().find(parent);
    return classes().add(name, std::move(type));
}

void deleteZqRxClass(ZqRxClass* type)
{
    if (type) classes().remove(ZqString(type->name));
}

void zqrxBuildClassHierarchy() { classes().findParents(); }

ZqRxClass* ZqRxObject::desc()
{
    static ZqRxClass* const type = newZqRxClass(u"ZqRxObject", u"");
    return type;
}

ZqRxClass* ZqRxObject::isA() const { return desc(); }

ZqStatus ZqRxObject::copyFrom(const ZqRxObject*) { return zqNotApplicable; }

bool ZqRxClass::isDerivedFrom(const ZqRxClass* other) const
{
    for (const ZqRxClass* type = this; type; type = type->parent)
        if (type == other) return true;
    return false;
}

ZQRX_CLASS(ZqRxClass, ZqRxObject);
ZQRX_CLASS(ZqRxDictionary, ZqRxObject);
