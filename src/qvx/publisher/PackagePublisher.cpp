#include "qvx/publisher/PackagePublisher.h"

#include "qvx/package/Content.h"
#include "qvx/package/DefinedObject.h"
#include "qvx/package/EmbeddedFont.h"
#include "qvx/package/SectionKinds.h"
#include "qvx/package/SpecialResources.h"
#include "qvx/publisher/DefaultPresentations.h"
#include "qvx/publisher/Model.h"
#include "qvx/publisher/PlotAndData.h"
#include "qvx/publisher/ViewProperties.h"
#include "qvxcore/Throw.h"

using namespace QVXCore;

namespace QVXToolkit {

namespace {

// The role of an image in its section, by QVXImage::Kind, and whether it is attached to the section's graphics.
struct ImageUse {
    const char16_t* role;
    bool ofGraphics;
};
constexpr ImageUse imageUses[] = {
    {roles::preview, true},
    {roles::overlayPreview, false},
    {roles::markupPreview, false},
    {roles::texture, true},
    {roles::thumbnail, true},
    {roles::icon, false},
    {roles::rasterOverlay, false},
    {roles::rasterMarkup, false},
};

ImageUse useOf(const QVXImage& image)
{
    const bool known = image.kind >= 0 && std::size_t(image.kind) < std::size(imageUses);
    return known ? imageUses[image.kind] : ImageUse{roles::preview, false};
}

constexpr const char16_t* unfinished = u"A section of the package could not be finished";

QVXSource sourceOf(QVXPublishableSection& section)
{
    return {section.getSourceHRef(), section.getSourceProvider(), section.getSourceObjectID()};
}

}

struct QVXPackagePublisher::ContentElements : QVXPublishedContentElement::NotificationSink {
    void notifyInstance(std::int32_t, QVXInstance* instance) override { instances.push_back(instance); }

    QVXPublishedContentElement::Visitor visitor;
    QVXPropertyVisitor properties; // does nothing, since properties are copied with their elements
    std::unique_ptr<QVXSectionContentResource> resource;
    std::vector<QVXInstance*> instances;
};

struct QVXPackagePublisher::DefinedObjects {
    QVXPublishedDefinedObject::Visitor visitor;
    QVXDefinedObjectPropertyVisitor properties;
    std::unique_ptr<QVXObjectDefinitionResource> resource;
};

QVXPackagePublisher::QVXPackagePublisher(const QVXString& sourceProductVendor, const QVXString& sourceProductName,
    const QVXString& sourceProductVersion, const QVXString& qvxProductVendor, const QVXString& qvxProductVersion)
    : sourceVendor_(sourceProductVendor),
      sourceName_(sourceProductName),
      sourceVersion_(sourceProductVersion),
      qvxVendor_(qvxProductVendor),
      qvxVersion_(qvxProductVersion),
      elements_(std::make_unique<ContentElements>()),
      definitions_(std::make_unique<DefinedObjects>())
{
}

QVXPackagePublisher::~QVXPackagePublisher() = default;

void QVXPackagePublisher::setVersion(unsigned version)
{
    if (version > 1)
        QVX_THROW(QVXUnexpectedException, u"The provided metadata version is not recognized by the package publisher");
    metadataVersion_ = version;
}

QVXPublishedObject::Visitor* QVXPackagePublisher::getPublishedObjectVisitor()
{
    if (metadataVersion_ == 0) return &elements_->visitor;
    return &definitions_->visitor;
}

QVXPropertyVisitor* QVXPackagePublisher::getPropertyVisitor()
{
    if (metadataVersion_ == 0) return &elements_->properties;
    return &definitions_->properties;
}

void QVXPackagePublisher::expect(unsigned metadataVersion, QVXContent* content)
{
    setVersion(metadataVersion);
    QVXContentManager* const manager = content ? content->manager() : nullptr;
    QVXPackageWriter& writer = getPackageWriter();
    if (!manager || manager == writer.getContentManager()) return;
    if (writer.getContentManager()->contents().empty()) return writer.attachContentManager(manager, !manager->owner());
    // The models that were published before need the existing libraries, so the package collects all of them.
    if (!std::exchange(hasSeveralManagers_, true)) writer.setContentMergeMode(0);
    if (!manager->owner()) ownManagers_.try_emplace(manager, manager);
}

void QVXPackagePublisher::publish()
{
    if (section_) QVX_THROW(QVXUnexpectedException, unfinished);
    if (!std::ranges::all_of(resourceOwners_, &Held<QVXPublishableSection>::operator bool))
        QVX_THROW(QVXIllegalStateException, u"A model or sheet was deleted before the package was written");
    getPackageWriter().write(sourceVendor_, sourceName_, sourceVersion_, qvxVendor_, qvxVersion_, compressionLevel);
}

void QVXPackagePublisher::preprocess(QVXPublishable& publishable)
{
    auto* const from = dynamic_cast<QVXPublishableSection*>(&publishable);
    if (!from) return;
    if (section_) QVX_THROW(QVXUnexpectedException, unfinished);
    auto* const model = dynamic_cast<QVXModel*>(from);
    std::unique_ptr<QVXSection> section;
    if (model) {
        const QVXUnits units(model->appearance().units);
        section =
            std::make_unique<QVXOrbisSection>(from->getTitle(), QVXString(), nextPlotOrder(), sourceOf(*from), &units);
    } else if (auto* const plot = dynamic_cast<QVXPlot*>(from)) {
        section = makePlotSection(*plot);
    } else if (dynamic_cast<QVXData*>(from)) {
        section = std::make_unique<QVXDataSection>(from->getTitle(), QVXString(), nextPlotOrder(),
            QVXSource({}, from->getSourceProvider(), from->getSourceObjectID()));
    } else {
        section = std::make_unique<QVXCustomSection>(
            from->getType(), from->getTitle(), QVXString(), from->getVersion(), nextPlotOrder(), sourceOf(*from));
        section->setBehavior({true, false, true}); // no descriptor, so the manifest lists its resources
    }
    keepName(*from, *section);
    if (model && model->getContent()) section->setContentManager(model->getContent()->manager());
    section_ = section.get();
    getPackageWriter().addSection(section.release(), nullptr);
    if (model) beginMetadata(*model);
}

void QVXPackagePublisher::keepName(QVXPublishableSection& from, QVXSection& section)
{
    if (from.getObjectID().empty()) return;
    section.rename(from.getObjectID());
    QVXSection::Behavior behavior = section.behavior();
    behavior.renameOnPublish = false;
    section.setBehavior(behavior);
}

void QVXPackagePublisher::beginMetadata(QVXModel& model)
{
    try {
        if (metadataVersion_ == 0) {
            elements_->resource = std::make_unique<QVXSectionContentResource>(model.getContent());
            elements_->visitor.content = model.getContent();
            elements_->visitor.resource = elements_->resource.get();
            elements_->visitor.resourceObjectID = elements_->resource->objectID();
            elements_->visitor.addNotificationSink(elements_.get());
        } else {
            definitions_->resource =
                std::make_unique<QVXObjectDefinitionResource>(u"SpaceObjectDefinition", roles::objectDefinition);
            definitions_->visitor.definitionResource = definitions_->resource.get();
            definitions_->properties.definitionResource = definitions_->resource.get();
        }
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate object definition resource")
}

void QVXPackagePublisher::postprocess(QVXPublishable& publishable)
{
    auto* const from = dynamic_cast<QVXPublishableSection*>(&publishable);
    if (!from) return;
    if (!section_) QVX_THROW(QVXUnexpectedException, u"No current section");
    if (auto* const model = dynamic_cast<QVXModel*>(from))
        fillModelSection(*model, *section_);
    else if (auto* const plot = dynamic_cast<QVXPlot*>(from))
        fillPlotSection(*plot, *section_);
    else
        fillSection(*from, *section_, nullptr);
    section_ = nullptr;
}

QVXGraphicResource& QVXPackagePublisher::addGraphics(std::unique_ptr<QVXGraphicResource> graphics,
    QVXPublishableSection& from, QVXInputStream* stream, QVXSection& section)
{
    graphics->setInputStream(stream, 0);
    const std::unique_ptr<QVXIterator<QVXCoordinateSystem*>> systems(from.getCoordinateSystems());
    for (; systems->valid(); systems->next())
        graphics->addCoordinateSystem(systems->get()->copy().release()); // it may be published again
    graphics_ = section.addResource(std::move(graphics));
    return *graphics_;
}

void QVXPackagePublisher::fillModelSection(QVXModel& model, QVXSection& section)
{
    auto made =
        std::make_unique<QVXGraphicResource>(model.getTitle(), roles::graphics3d, model.getMIMEType(), QVXString());
    made->setObjectID(QVXUUID().next(true));
    addViewProperties(model, *made);
    QVXGraphicResource& graphics = addGraphics(std::move(made), model, model.getInputStream(), section);

    addViewsPresentation(model, viewsPresentationLabel);
    std::unique_ptr<QVXResource> metadata;
    if (metadataVersion_ == 0) {
        addNavigationPresentation(model, navigationPresentationLabel, std::exchange(elements_->instances, {}),
            elements_->visitor.excludedInstances);
        elements_->visitor.reset();
        elements_->visitor.resource = nullptr; // the section will own it
        metadata = std::move(elements_->resource);
    } else {
        definitions_->visitor.definitionResource = definitions_->properties.definitionResource = nullptr;
        metadata = std::move(definitions_->resource);
    }
    section.addResource(std::move(metadata), &graphics);
    fillSection(model, section, &graphics);
}

std::unique_ptr<QVXSection> QVXPackagePublisher::makePlotSection(QVXPlot& plot)
{
    return std::make_unique<QVXFolioSection>(
        plot.getTitle(), QVXString(), nextPlotOrder(), sourceOf(plot), &plot.paper);
}

QVXGraphicResource* QVXPackagePublisher::fillPlotSection(QVXPlot& plot, QVXSection& section)
{
    QVXGraphicResource* graphics = nullptr;
    if (QVXInputStream* const stream = plot.getInputStream()) {
        auto made = std::make_unique<QVXGraphicResource>(plot.getTitle(), roles::graphics2d, plotType(), QVXString());
        made->setObjectID(QVXUUID().next(true));
        std::ranges::copy(plot.transform, made->transform);
        if (plot.extents) std::ranges::copy(*plot.extents, made->extents);
        if (plot.clip) std::ranges::copy(*plot.clip, made->clip);
        graphics = &addGraphics(std::move(made), plot, stream, section);
    }
    fillSection(plot, section, graphics);
    if (graphics) finishPlot(*graphics, section);
    return graphics;
}

void QVXPackagePublisher::addImages(
    QVXPublishableSection& from, QVXSection& section, const QVXGraphicResource* graphics)
{
    const std::unique_ptr<QVXIterator<QVXPublishableResource*>> resources(from.getResources());
    for (; resources && resources->valid(); resources->next()) {
        auto* const image = dynamic_cast<QVXImage*>(resources->get());
        if (!image) continue;
        const auto* const texture = dynamic_cast<const QVXTexture*>(image);
        const ImageUse use = useOf(*image);
        auto made = std::make_unique<QVXImageResource>(
            texture ? texture->name : QVXString(), use.role, image->getMIMEType(), QVXString());
        made->extents[2] = image->width;
        made->extents[3] = image->height;
        if (image->clip) std::ranges::copy(*image->clip, made->clip);
        made->colorDepth = image->colorDepth;
        made->setInputStream(image->getInputStream(), 0);
        QVXImageResource* const added = section.addResource(std::move(made), use.ofGraphics ? graphics : nullptr);
        if (image->kind == QVXImage::icon) section.setLabelIconResource(added);
    }
}

void QVXPackagePublisher::fillSection(
    QVXPublishableSection& from, QVXSection& section, const QVXGraphicResource* graphics)
{
    section.setLabel(from.getLabel());
    section.setInitialURI(from.getInitialURI());
    addImages(from, section, graphics);

    for (QVXEmbeddedFont* const font : std::exchange(fonts_, {})) {
        font->embed();
        auto made = std::make_unique<QVXFontResource>(font->getRequest(), font->getPrivilege(),
            font->getCharacterCode(), font->getFaceName(), font->getLogfontName());
        made->setInputStream(font->getInputStream(), 0);
        section.addResource(std::move(made));
    }

    const std::vector<QVXResource*> resources = from.resourcesByRole();
    for (QVXResource* const resource : resources)
        section.addResource(resource, false, true, true, nullptr);
    const std::unique_ptr<QVXIterator<QVXPublishableResource*>> images(from.getResources());
    if (!resources.empty() || (images && images->valid())) resourceOwners_.emplace_back(&from);
    section.copyWithContainers(from);
}

}
