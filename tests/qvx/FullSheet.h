#pragma once

#include "Packages.h"

#include "qvx/presentation/PresentationResources.h"
#include "qvxcore/Utf.h"

inline std::string utf8(const QVXString& text) { return toUtf8(text.view()); }

// Creates a sheet that uses every feature of sheets, and adds its door to the library of the package. This library has
// the same id in every package, so that copying sheets between packages leads to conflicts.
inline QVXFolioSection* fullSheet(QVXPackageWriter& writer, int number)
{
    const std::string mark = std::to_string(number);
    const auto named = [&](const char* name) { return QVXString((name + mark).c_str()); };
    QVXContent* const library = writer.getContentManager()->addContent(u"library");
    const QVXString id(number > 4 ? u"second" : u"first");
    QVXEntity* const entity = library->addEntity(id);
    entity->addProperty(u"Width", named("8"), {}, {}, {});
    QVXObject* const door = library->addObject(entity, nullptr, id);
    auto* const section = sheet(number).release();
    section->setLabel(named("label "));
    auto* const icon = addFile(*section, new QVXGraphicResource(u"icon", roles::icon, mimes::png, {}), "icon " + mark);
    section->setLabelIconResource(icon);
    auto* const image = section->findResourcesByRole(roles::rasterOverlay).get();
    image->addRelationship(icon, u"http://example.org/icon");
    image->addProperty(u"Scan", mark.c_str(), {}, {}, {});
    auto* const system = new QVXCoordinateSystem;
    system->name = named("system ");
    dynamic_cast<QVXGraphicResource&>(*image).addCoordinateSystem(system);
    addFile(*section, new QVXFontResource(1, 2, 3, named("font "), {}), "letters " + mark);
    auto* const definition = section->addResource(std::make_unique<QVXSectionContentResource>(library));
    for (const int node : {number, 100 + number})
        library->addInstance(definition->objectID(), door, node);
    auto* const presentations =
        section->addResource(std::make_unique<QVXContentPresentationResource>(roles::contentPresentation));
    auto* const presentation = new QVXContentPresentation(named("presentation "));
    auto* const view = new QVXContentPresentationView;
    auto* const node = new QVXContentPresentationReferenceNode(u"node");
    presentations->addPresentation(presentation, true);
    presentation->addView(view);
    view->addNode(node);
    node->setContentElement(door);
    node->setResource(icon, section);
    return section;
}
