#include "qvx/package/reader/ObjectDefinitionReader.h"

#include "qvx/xml/Attributes.h"

using namespace QVXCore;

namespace QVXToolkit {

using R = QVXObjectDefinitionReader;

const R::Element R::document[] = {
    {.name = "PageObjectDefinition", .start = &R::root, .inside = lists},
    {.name = "SpaceObjectDefinition", .start = &R::root, .inside = lists},
    {.name = "ObjectDefinition", .start = &R::root, .inside = lists},
    {.name = "GlobalObjectDefinition", .start = &R::root, .inside = lists},
    {.name = "*", .start = &R::foreignRoot},
    {},
};
const R::Element R::lists[] = {
    {.name = "Properties", .part = propertiesPart, .start = &R::startSet, .end = &R::endSet, .inside = properties},
    {.name = "Objects", .part = objectsPart, .inside = objects},
    {.name = "Instances", .part = instancesPart, .inside = instances},
    {},
};
const R::Element R::properties[] = {{.name = "Property", .start = &R::setProperty}, {}};
const R::Element R::objects[] = {
    {.name = "Object", .start = &R::startObject, .end = &R::endObject, .inside = inObject},
    {},
};
const R::Element R::instances[] = {
    {.name = "Instance", .start = &R::startInstance, .end = &R::endInstance, .inside = inObject},
    {},
};
const R::Element R::inObject[] = {
    {.name = "Properties", .part = propertiesPart, .start = &R::references, .inside = details},
    {.name = "*", .inside = details},
    {},
};
const R::Element R::details[] = {{.name = "Property", .start = &R::property}, {}};

void R::startDocument()
{
    PlannedReader::startDocument();
    object_.reset();
    setId_ = QVXString();
    setReferences_.clear();
    setProperties_.clear();
}

void R::root(const char** attributes)
{
    const char* const version = AttributeReader(attributes, widePrefixes).find("version"_x);
    if (!version || !(parts_ & versionPart)) return;
    double number = QVXString::StringToDouble(version);
    if (filter_) number = filter_->provideVersion(number);
    provideVersion(number);
}

// Such a reader reads no other document either.
void R::foreignRoot(const char**) { parts_ = 0; }

void R::startSet(const char** attributes)
{
    AttributeReader in(attributes, widePrefixes);
    in.text("id"_x, setId_);
    in.words("refs"_x, setReferences_);
}

void R::setProperty(const char** attributes) { setProperties_.emplace_back(builder_->buildProperty(attributes)); }

void R::endSet()
{
    const QVXString id = std::exchange(setId_, {});
    const Ids references = std::exchange(setReferences_, {});
    Properties properties = std::exchange(setProperties_, {});
    if (filter_) filter_->providePropertySet(id, references, properties);
    providePropertySet(id, references, properties);
}

void R::startObject(const char** attributes)
{
    object_.reset(builder_->buildDefinedObject(attributes));
    if (!object_) passOver();
}

void R::endObject() { provide(&R::provideObject, object_); }

void R::startInstance(const char** attributes)
{
    object_.reset(builder_->buildDefinedObjectInstance(attributes, ++instanceCount_));
    if (!object_) passOver();
}

void R::endInstance()
{
    std::unique_ptr<QVXDefinedObjectInstance> instance(static_cast<QVXDefinedObjectInstance*>(object_.release()));
    provide(&R::provideInstance, instance);
}

void R::references(const char** attributes)
{
    AttributeReader(attributes, widePrefixes).words("refs"_x, object_->propertySetReferences);
}

void R::property(const char** attributes) { object_->addProperty(builder_->buildProperty(attributes), true); }

}
