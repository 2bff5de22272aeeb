#include "qvx/publisher/DefaultPresentations.h"

#include "qvx/package/ContentElement.h"
#include "qvx/package/Instance.h"
#include "qvx/presentation/ContentPresentationModelViewNode.h"
#include "qvx/presentation/PresentationResources.h"
#include "qvx/publisher/Model.h"
#include "qvxcore/Throw.h"

#include <unordered_map>

using namespace QVXCore;

namespace QVXToolkit {

namespace {

// Adds a presentation with one unnamed view. Its id is the same in all packages, so that viewers recognise it.
QVXContentPresentationView& addView(
    QVXContentPresentationResource& resource, const char16_t* id, const QVXString& label)
{
    auto presentation = std::make_unique<QVXContentPresentation>();
    presentation->setID(id);
    presentation->setLabel(label);
    QVXContentPresentationView& view = *presentation->views.add(std::make_unique<QVXContentPresentationView>());
    resource.addPresentation(presentation.get(), true); // throws if the resource has an invalid file
    presentation.release();
    return view;
}

// Null when the model has none.
QVXContentPresentationResource* presentationsOf(const QVXOperation& by, QVXModel& model)
{
    auto found = model.findResourcesByRole(roles::contentPresentation);
    if (!found.valid()) return nullptr;
    auto* const resource = dynamic_cast<QVXContentPresentationResource*>(found.get());
    if (!resource) QVX_THROW_FOR(by, QVXMemoryException, u"The ContentPresentationResource could not be allocated.");
    return resource;
}

QVXContentPresentationResource& makePresentations(QVXModel& model)
{
    return *model.addResource(std::make_unique<QVXContentPresentationResource>(roles::contentPresentation));
}

}

void addViewsPresentation(QVXModel& model, const QVXString& label)
{
    QVXContentPresentationResource* resource = presentationsOf(QVX_OPERATION, model);
    const std::optional<QVXModel::NamedView>& home = model.appearance().home;
    if (!home && !resource) return;
    if (!resource) resource = &makePresentations(model);
    QVXContentPresentationView& view = addView(*resource, u"m3bIKdssFUOrLj3K7vZWHg", label);
    if (!home) return;
    auto node = std::make_unique<QVXContentPresentationModelViewNode>();
    node->setLabel(home->name);
    node->setCamera(home->camera, true);
    view.nodes.add(std::move(node));
}

void addNavigationPresentation(QVXModel& model, const QVXString& label, const std::vector<QVXInstance*>& instances,
    const std::unordered_set<const QVXInstance*>& excluded)
{
    QVXContentPresentationResource* resource = presentationsOf(QVX_OPERATION, model);
    if (!resource) resource = &makePresentations(model);
    QVXContentPresentationView& view = addView(*resource, u"mnbIKdssFUOrLj3K7vZWHg", label);

    std::unordered_map<const QVXObject*, QVXContentPresentationNode*> nodes(instances.size());
    for (const QVXInstance* const instance : instances) {
        if (excluded.contains(instance)) continue;
        QVXRenderable* const shown = instance->renderable;
        const auto* const object = dynamic_cast<const QVXObject*>(shown);
        auto* siblings = &view.nodes;
        for (const QVXObject* above = object ? object->parent() : nullptr; above; above = above->parent())
            if (const auto found = nodes.find(above); found != nodes.end()) {
                siblings = &found->second->nodes;
                break;
            }
        auto node = std::make_unique<QVXContentPresentationReferenceNode>();
        node->setContentElement(shown);
        node->setLabel(shown->label());
        QVXContentPresentationNode* const added = siblings->add(std::move(node));
        if (object) nodes.emplace(object, added);
    }
}

}
