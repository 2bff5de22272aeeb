// How a section reads its descriptor, which describes the resources from the manifest in detail. Changes that the
// caller has made before the first reading are kept.
#include "qvx/package/Section.h"

#include "qvx/package/SpecialResources.h"
#include "qvx/presentation/PresentationResources.h"
#include "qvxcore/Scope.h"
#include "qvxcore/Throw.h"

using namespace QVXCore;

namespace QVXToolkit {

QVXProperty* QVXSection::storeProperty(QVXProperty* property)
{
    if (!property) return nullptr;
    QVXProperty* const known = findProperty(property->name(), property->category());
    const bool wasRemoved =
        reading_.isFirst && removedProperties().contains({&property->category(), &property->name()});
    if (wasRemoved || reading_.setBefore.contains(known)) {
        delete property;
        return known;
    }
    QVXPropertyContainer::addProperty(property, true);
    return property;
}

QVXProperty* QVXSection::storeDisplayProperty(QVXProperty* property)
{
    property = storeProperty(property);
    if (!property) return nullptr;
    for (const auto& [name, text] :
        {std::pair(u"_Label", &label_), {u"_LabelIconResourceID", &labelIconId_}, {u"_InitialURI", &initialURI_}})
        if (property->name() == name && !reading_.setBefore.contains(text)) *text = property->value();
    return property;
}

void QVXSection::listResource(QVXResource* resource)
{
    if (!resource) return;
    listedEntries_.insert(keyOf(resource->entryName()));
    addResource(resource, true, true, true, nullptr);
}

QVXResource* QVXSection::readDescriptor(QVXSectionDescriptorReader* reader)
{
    if (!reader) QVX_THROW(QVXInvalidArgumentException, u"A section descriptor reader interface must be provided");
    ResourceIterator descriptors = findResourcesByRole(roles::descriptor);
    if (!descriptors.valid()) QVX_THROW(QVXDoesNotExistException, u"This section does not have a descriptor");
    return readDescriptor(reader, descriptors.get());
}

QVXResource* QVXSection::readDescriptor(QVXSectionDescriptorReader* reader, QVXResource* descriptor)
{
    if (!reader) QVX_THROW(QVXInvalidArgumentException, u"A section descriptor reader interface must be provided");
    if (!descriptor) QVX_THROW(QVXDoesNotExistException, u"This section does not have a descriptor");
    const bool isOwn = reader == dynamic_cast<QVXSectionDescriptorReader*>(this);
    if (isOwn && std::exchange(isReadAhead_, false)) return descriptor;
    const std::unique_ptr<QVXInputStream> stream(descriptor->getInputStream());
    if (!stream)
        QVX_THROW(
            QVXDoesNotExistException, u"The package does not hold the descriptor of this section", descriptor->cause());
    const ValueOverride<Reading> reading(reading_, {descriptor, isOwn && !hasReadDescriptor_});
    const ScopeExit back([this] {
        // After a failure, missing resources must not be mistaken for resources that the caller has removed.
        if (reading_.isFirst && !hasReadDescriptor_) listedEntries_.clear();
    });
    if (reading_.isFirst) {
        for (QVXResource* const resource : resourcesByRole())
            if (const std::u16string entry = keyOf(resource->entryName()); listedEntries_.contains(entry))
                reading_.known[entry] = resource;
        properties().each([&](const auto& entry) { reading_.setBefore.insert(entry.property); });
        for (const QVXString* const text : {&label_, &labelIconId_, &initialURI_})
            if (!text->empty()) reading_.setBefore.insert(text);
    }
    parseXMLStream(*reader, *stream);
    hasReadDescriptor_ |= isOwn;
    return descriptor;
}

void QVXSection::complete()
{
    if (hasReadDescriptor_ || reading_.descriptor || !dynamic_cast<QVXSectionDescriptorReader*>(this)) return;
    ResourceIterator descriptors = findResourcesByRole(roles::descriptor);
    if (!descriptors.valid() || !descriptors.get()->isStored()) return;
    try {
        readDescriptor(nullptr);
        isReadAhead_ = true;
    } catch (const QVXDoesNotExistException&) { // there is no descriptor, the manifest is enough
    }
}

bool QVXSection::copiesDescriptor() const
{
    if (dynamic_cast<const QVXSectionDescriptorReader*>(this)) return false;
    ResourceIterator descriptors = findResourcesByRole(roles::descriptor);
    return descriptors.valid() && descriptors.get()->isStored();
}

void QVXSection::completeBeforeLeaving(QVXResource* resource)
{
    const ValueOverride<QVXResource*> leaving(leaving_, resource);
    if (listedEntries_.contains(keyOf(resource->entryName()))) complete();
}

QVXResource* QVXSection::_removeResource(QVXResource* resource, bool deleteIt)
{
    if (!deleteIt) completeBeforeLeaving(resource);
    return QVXResourceContainer::_removeResource(resource, deleteIt && resource != leaving_); // its new owner needs it
}

// Whether the resource shares a file with another font. In XPS documents, fonts with the same name are stored only
// once. These resources have the same href, but different object ids.
bool QVXSection::sharesPart(const QVXResource& resource) const
{
    const QVXResource* const known = findResourceByHREF(resource.href());
    return known && known != &resource && known->role() == roles::font && resource.role() == roles::font &&
        !known->objectID().empty() && !(known->objectID() == resource.objectID());
}

// Called for each resource that was found in the descriptor, to match it with a known one. Usually, the new resource
// replaces the known one. When the section reads its descriptor for the first time, the object from the manifest is
// kept if possible, because the caller may have changed it.
template<class T> T* QVXSection::matchKnownResource(T* resource, const char** attributes)
{
    std::unique_ptr<T> read(resource);
    previous_ = {};
    if (!reading_.isFirst) {
        const bool isOneOfSeveral = sharesPart(*resource);
        QVXResource* const known =
            isOneOfSeveral ? findResourceByObjectID(resource->objectID()) : findResourceByHREF(resource->href());
        const bool isSame = known && (!isOneOfSeveral || keyOf(known->href()) == keyOf(resource->href()));
        if (isSame && known != reading_.descriptor) _removeResource(known, true);
        return read.release();
    }
    const std::u16string entry = keyOf(resource->entryName());
    const auto place = reading_.known.find(entry);
    if (place == reading_.known.end()) previous_.wasRemoved = listedEntries_.contains(entry);
    QVXResource* const known = place == reading_.known.end() ? nullptr : std::exchange(place->second, nullptr);
    // The resource is new, or the known one was already matched with another that shares its entry.
    if (!known || known == reading_.descriptor) return read.release();
    const std::unique_ptr<QVXIterator<QVXProperty*>> set(known->getPropertiesInOrder({}));
    for (; set->valid(); set->next())
        previous_.properties.push_back(*set->get());
    previous_.removed = known->removedProperties();
    const bool isSame = typeid(*known) == typeid(T), isNeeded = known == leaving_ || !owns(*known);
    if (isSame || isNeeded) known->parseDetails(attributes);
    if (isSame && owns(*known)) { // the reader owns it until it is complete
        QVXResourceContainer::_removeResource(known, false);
        return static_cast<T*>(known);
    }
    if (isNeeded) {
        previous_.original = known;
        return read.release();
    }
    read->replace(*known);
    if (labelIcon_.get() == known) labelIcon_.reset(read.get());
    QVXResourceContainer::_removeResource(known, true);
    return read.release();
}

// Adds a resource that was read completely. Returns false if the section does not take it: the caller has removed it
// before, another object has received its data, or it is the descriptor itself.
bool QVXSection::storeCompleted(QVXResource* resource)
{
    if (!resource) return false;
    std::unique_ptr<QVXResource> read(resource);
    const PreviousState previous = std::exchange(previous_, {});
    if (previous.original) {
        for (QVXResourceRelationship* const relationship : std::vector(read->relationships()))
            previous.original->addRelationship(relationship);
        previous.original->copyProperties(*read, true, false);
        auto *const from = dynamic_cast<QVXGraphicResource*>(resource),
                    *const to = dynamic_cast<QVXGraphicResource*>(previous.original);
        if (from && to)
            for (QVXCoordinateSystem* const system : std::vector(from->coordinateSystems.all()))
                to->addCoordinateSystem(system);
        read.reset();
        resource = previous.original;
    }
    for (const auto& [category, name] : previous.removed)
        if (QVXProperty* const property = resource->findProperty(*name, *category))
            resource->removeProperty(property, true);
    for (const QVXProperty& property : previous.properties)
        resource->QVXPropertyContainer::addProperty(new QVXProperty(property), true);
    const auto isDescriptor = [&, descriptor = reading_.descriptor] {
        return keyOf(descriptor->href()) == keyOf(read->href()) ||
            (descriptor->isStored() && keyOf(descriptor->entryName()) == keyOf(read->entryName()));
    };
    if (!read || previous.wasRemoved || (reading_.descriptor && isDescriptor())) return false;
    const bool isOneOfSeveral = sharesPart(*read);
    addResource(read.release(), true, !isOneOfSeveral, true, nullptr);
    return true;
}

QVXResource* QVXSection::buildResource(const char** attributes, QVXPackageReader* reader)
{
    return matchKnownResource(QVXXMLElementBuilder::buildResource(attributes, reader), attributes);
}

QVXFontResource* QVXSection::buildFontResource(const char** attributes, QVXPackageReader* reader)
{
    return matchKnownResource(QVXXMLElementBuilder::buildFontResource(attributes, reader), attributes);
}

QVXImageResource* QVXSection::buildImageResource(const char** attributes, QVXPackageReader* reader)
{
    return matchKnownResource(QVXXMLElementBuilder::buildImageResource(attributes, reader), attributes);
}

QVXGraphicResource* QVXSection::buildGraphicResource(const char** attributes, QVXPackageReader* reader)
{
    return matchKnownResource(QVXXMLElementBuilder::buildGraphicResource(attributes, reader), attributes);
}

QVXSectionContentResource* QVXSection::buildSectionContentResource(const char** attributes, QVXPackageReader* reader)
{
    return matchKnownResource(QVXXMLElementBuilder::buildSectionContentResource(attributes, reader), attributes);
}

QVXContentPresentationResource* QVXSection::buildContentPresentationResource(
    const char** attributes, QVXPackageReader* reader)
{
    return matchKnownResource(QVXXMLElementBuilder::buildContentPresentationResource(attributes, reader), attributes);
}

}
