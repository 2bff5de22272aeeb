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
const R::Element R::properties[] = {
    {.name = "Property", .start = &R::setProperty},
    {.name = "Properties", .start = &R::startSet, .end = &R::endSet, .inside = properties},
    {},
};
const R::Element R::objects[] = {
    {.name = "Object", .start = &R::startObject, .end = &R::endObject, .inside = inObject},
    {},
};
const R::Element R::instances[] = {
    {.name = "Instance", .start = &R::startInstance, .end = &R::endInstance, .inside = inObject},
    {},
};
const R::Element R::inObject[] = {
    {.name = "Properties", .part = propertiesPart, .start = &R::startSet, .end = &R::endSet, .inside = properties},
    {.name = "*", .inside = details},
    {},
};
const R::Element R::details[] = {{.name = "Property", .start = &R::property}, {}};

void R::startDocument()
{
    PlannedReader::startDocument();
    object_.reset();
    sets_.clear();
}

void R::root(const char** attributes)
{
    const char* const version = AttributeReader(attributes, widePrefixes).find("version"_x);
    if (!version || !(parts_ & versionPart)) return;
    double number = QVXString::StringToDouble(version);
    if (filter_) number = filter_->provideVersion(number);
    provideVersion(number);
}

// After an unknown root element, the reader ignores this document and all later ones.
void R::foreignRoot(const char**) { parts_ = 0; }

void R::startSet(const char** attributes)
{
    Set& set = sets_.emplace_back();
    AttributeReader in(attributes, widePrefixes);
    in.text("id"_x, set.id);
    in.words("refs"_x, set.references);
}

void R::setProperty(const char** attributes)
{
    sets_.back().properties.emplace_back(builder_->buildProperty(attributes));
}

// Inner sets end first, so their properties are replaced by equal ones from the sets around them.
void R::endSet()
{
    Set set = std::move(sets_.back());
    sets_.pop_back();
    if (object_) {
        std::ranges::move(set.references, std::back_inserter(object_->propertySetReferences));
        for (std::unique_ptr<QVXProperty>& property : set.properties)
            object_->addProperty(property.release(), true);
        return;
    }
    if (!sets_.empty() && !set.id.empty()) sets_.back().references.push_back(set.id);
    if (filter_) filter_->providePropertySet(set.id, set.references, set.properties);
    providePropertySet(set.id, set.references, set.properties);
}

void R::startObject(const char** attributes)
{
    object_.reset(builder_->buildDefinedObject(attributes));
    if (!object_) skipElement();
}

void R::endObject() { provide(&R::provideObject, object_); }

void R::startInstance(const char** attributes)
{
    object_.reset(builder_->buildDefinedObjectInstance(attributes, ++instanceCount_));
    if (!object_) skipElement();
}

void R::endInstance()
{
    std::unique_ptr<QVXDefinedObjectInstance> instance(static_cast<QVXDefinedObjectInstance*>(object_.release()));
    provide(&R::provideInstance, instance);
}

void R::property(const char** attributes) { object_->addProperty(builder_->buildProperty(attributes), true); }

}
