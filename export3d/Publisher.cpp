#include "export3d/Publisher.h"
#include "export3d/ClassNames.h"
#include "export3d/Geometry.h"
#include "export3d/ModelOutput.h"
#include "export3d/NavTree.h"
#include "export3d/ObjectStream.h"
#include "export3d/PackageOutput.h"
#include "export3d/Selection.h"
#include "export3d/Stream3dQvx.h"
#include "publish/base/Texts.h"
#include "publish/reactors/Metadata.h"
#include "qvxcore/Utf.h"

using namespace publish;

namespace {

// The user's current view, and the extents. Without a viewport, only the extents are set.
Zq3dQvxInitialView viewOf(const ZqDbDatabase& drawing, const std::optional<Box>& picked)
{
    Zq3dQvxInitialView first;
    drawing.getExtents(first.min, first.max, false);
    if (picked) first.min = picked->min, first.max = picked->max;
    first.camera = currentView().value_or(first.camera);

    // If the user sees the whole drawing, show the whole model. The model may be smaller, since it has no images and
    // only the picked objects.
    ZqGsView& camera = first.camera;
    const ZqGeVector3d size = first.max - first.min;
    ZqGePoint3d min, max;
    if (!drawing.getExtents(min, max) || camera.fieldHeight != (max - min).length() || size.length() == 0) return first;
    const ZqGePoint3d target = first.min + size * 0.5;
    camera.position = target + (camera.position - camera.target);
    camera.target = target;
    camera.fieldWidth = camera.fieldHeight = size.length();
    return first;
}

// Notifies the metadata service of the beginning and end of the sheet with the model.
class SheetNotifier {
public:
    SheetNotifier()
    {
        service.currentSheetInfo().is3dSheet = true;
        service.notifyBeginSheet();
    }
    ~SheetNotifier() { service.notifyEndSheet(); }
    SheetNotifier(const SheetNotifier&) = delete;
    SheetNotifier& operator=(const SheetNotifier&) = delete;

    ZqQXRReactorMgr& service = *publish::folioReactorMgr();
};

// Adds the properties that reactors have attached to the entity, except hidden ones.
void addAttached(
    const ZqQXREntityInfo& info, ZqDbObjectId entity, const Zq3dQvxConfig::Path& path, Zq3dQvxPropsSink& sink)
{
    int node = 0;
    if (!info.findNode(entity, path, node)) return;
    for (const ZqQXRPropertySet& set : info.attachedTo(node))
        for (const ZqQXRProperty& property : set.properties) {
            if (property.mark == u"hidden") continue;
            sink.addProperty(property.category, property.name, property.value);
            for (const auto& [prefix, uri, name, value] : property.attributes)
                sink.addPropertyAttribute(property.name, property.category, {prefix, uri, name, value});
        }
}

}

struct Zq3dQvxPublisher::Output {
    Output(ZqDbDatabase& drawing, const ZqString& file, const ZqString& title, const std::optional<Box>& picked)
        : package(file, title, drawing, viewOf(drawing, picked)),
          model(package.model()),
          objects(model),
          entities(drawing, objects),
          sheet(std::in_place)
    {
    }

    PackageOutput package;
    ModelOutput model;
    Zq3dQvxObjectStream objects;
    ZqStream3dQvx entities;
    std::optional<SheetNotifier> sheet;
};

Zq3dQvxPublisher::Zq3dQvxPublisher() = default;
Zq3dQvxPublisher::~Zq3dQvxPublisher() = default;

void Zq3dQvxPublisher::begin(ZqDbDatabase* drawing, const ZqString& file)
{
    output_.reset();
    missing_.clear();
    isEmpty = true;
    if (cancelled) return;
    output_ = std::make_unique<Output>(*drawing, file, title, picked);
    output_->entities.publishMaterials = includeMaterials;
    output_->entities.onSkipped = [this](const ZqDbEntity& entity) { addMissing(entity); };
    output_->model.onUnusableImage = [this](const ZqString& image) {
        missing_.insert(image);
        zqedReportIncompleteResult();
    };
    output_->model.checkCancelled = [this] {
        if (isStopped()) throw NoModel(QVXCore::toUtf8(text(zqMsg::cancelled)));
    };
    ZqQXRReactorMgr& service = output_->sheet->service;
    for (const ZqQXRProperty& property : service.currentSheetInfo().pageProperties)
        output_->package.model().addProperty(service.makeProperty(property).release(), true);
}

// The metadata service may use another publisher, which has its own tree.
bool Zq3dQvxPublisher::isInTree() const
{
    return navigator_ && output_->sheet->service.currentSheetInfo().publisher3d == this;
}

// Linked drawings are listed by path, other entities by class and handle.
void Zq3dQvxPublisher::addMissing(const ZqDbEntity& entity)
{
    const auto link = linkedBlockOf(&entity);
    if (!zqrxCast<ZqDbImage>(&entity)) zqedReportIncompleteResult(); // models never have images
    missing_.insert(link
            ? link->activePathName
            : Zq3dPublishUtils::getClassDisplayName(entity.isA()) + u" [" + entity.objectId().handle() + u"]");
}

void Zq3dQvxPublisher::publishEntity(const ObjectIdRefPath& reference, const Zq3dQvxConfig::Path& path)
{
    const auto entity = output_ ? zqdbOpen<ZqDbEntity>(reference.id) : nullptr;
    if (!entity || entity->visibility != 0 || zqrxCast<ZqDbFrame>(entity.get())) return;
    if (linkedBlockOf(entity.get()))
        return addMissing(*entity); // missing; available drawings are replaced by their entities
    Zq3dQvxObjectStream& objects = output_->objects;
    ZqQXRReactorMgr& service = output_->sheet->service;
    ZqQXREntityInfo& info = service.currentEntityInfo();
    info.begin(*entity, path);
    service.notifyBeginEntity();
    if (isInTree() && properties_) properties_->publish(reference.id, objects);
    addAttached(info, reference.id, path, objects);

    objects.beginEntity(entity.get(), path);
    try {
        output_->entities.drawEntity(*entity, path);
        objects.endEntity();
    } catch (const NoModel&) {
        output_.reset();
        throw;
    } catch (...) { // entities of other modules may throw anything
        objects.dropEntity();
        addMissing(*entity);
    }
    isEmpty = isEmpty && objects.header().keys.empty();

    info.keys = objects.header().keys;
    service.notifyEndEntity();
    if (isInTree()) navigator_->addEntity(objects.header());
    if (cancelled) output_.reset();
}

bool Zq3dQvxPublisher::end()
{
    const auto output = std::move(output_);
    if (!output || cancelled) return false;
    if (navigator_) output->model.writeTree(*navigator_->rootNode());
    output->sheet.reset();
    return output->package.finish([this] { return !isStopped(); }, inMultiSheetJob);
}

void Zq3dQvxPublisher::setPropertiesPublisher(Zq3dQvxPropertiesPublisher* publisher) { properties_ = publisher; }
void Zq3dQvxPublisher::setNavigator(Zq3dQvxPropNav* navigator) { navigator_ = navigator; }
Zq3dQvxNavTreeNode* Zq3dQvxPublisher::navigationRoot() { return navigator_ ? navigator_->rootNode() : nullptr; }

bool Zq3dQvxPublisher::addProperty(ZqText category, ZqText name, ZqText value)
{
    if (output_) output_->objects.addProperty(category, name, value);
    return output_ != nullptr;
}

bool Zq3dQvxPublisher::addPropertyAttribute(ZqText category, ZqText name, const Zq3dQvxPropertyAttribute& attribute)
{
    if (output_) output_->objects.addPropertyAttribute(name, category, attribute);
    return output_ != nullptr;
}
