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

#include <algorithm>
#include <charconv>

using namespace publish;

namespace {

// The user's current view, and the extents. Without a viewport, only the extents are set.
Zq3dQvxInitialView viewOf(const ZqDbDatabase& drawing, const Box& extents)
{
    Zq3dQvxInitialView first;
    first.min = extents.min, first.max = extents.max;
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

// 3D streams store floats, which are less exact far from the origin. Returns the size below which details are lost, or
// an empty text if it is too small to be seen in a drawing with these extents.
ZqString lostDetails(const Box& extents)
{
    double farthest = 0;
    for (const ZqGePoint3d& corner : {extents.min, extents.max})
        farthest = std::max({farthest, std::abs(corner.x), std::abs(corner.y), std::abs(corner.z)});
    const float step = std::nextafter(float(farthest), INFINITY) - float(farthest);
    const double size = (extents.max - extents.min).length();
    if (size == 0 || step / 2 < size / 100'000) return {};
    char digits[50];
    const auto end = std::to_chars(digits, std::end(digits), step, std::chars_format::fixed).ptr;
    return QVXCore::toUtf16({digits, end});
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
    Output(ZqDbDatabase& drawing, const ZqString& file, const ZqString& title, const Box& extents)
        : package(file, title, drawing, viewOf(drawing, extents)),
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
    warnings_.clear();
    isEmpty = true;
    if (cancelled) return;
    Box extents = picked.value_or(Box());
    if (!picked) drawing->getExtents(extents.min, extents.max, false);
    if (const ZqString size = lostDetails(extents); !size.empty())
        warnings_.emplace(zqMsg::farFromOrigin, text(zqMsg::detailsAreLost, size));
    output_ = std::make_unique<Output>(*drawing, file, title, extents);
    output_->entities.publishMaterials = includeMaterials;
    output_->entities.onSkipped = [this](const ZqDbEntity& entity) { addMissing(entity); };
    output_->model.onUnusableImage = [this](const ZqString& image) {
        warnings_.emplace(zqMsg::entityLeftOut, image);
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
    warnings_.emplace(zqMsg::entityLeftOut,
        link ? link->activePathName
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
