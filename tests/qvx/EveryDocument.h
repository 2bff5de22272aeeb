// An example of each kind of document that packages contain, and a function that reads and writes such documents. If a
// document is damaged, the function may only throw exceptions of the toolkit.
#pragma once

#include "qvx/package/Content.h"
#include "qvx/package/ContentManager.h"
#include "qvx/package/Manifest.h"
#include "qvx/package/ObjectDefinition.h"
#include "qvx/presentation/PresentationDocument.h"

#include "Documents.h"

template<class Section> void readDescriptor(const std::string& text)
{
    Section section({}, {}, nullptr);
    read(static_cast<QVXSectionDescriptorReader&>(section), text);
    written(section, descriptorFormat);
}

inline const struct {
    std::string example;
    void (*readAndWrite)(const std::string& text);
} everyDocument[] = {
    {"<Manifest version=\"6.0\"><Interfaces><Interface objectId=\"1\"/></Interfaces><Properties><Property name=\"n\"/>"
     "</Properties><Sections><Section type=\"org.example.qvx.Folio\" name=\"s\"><Source href=\"h\"/><Toc><Resource "
     "href=\"a\" role=\"font\"/><Resource href=\"b\"/></Toc></Section></Sections></Manifest>",
        [](const std::string& text) {
            QVXManifest manifest(static_cast<QVXPackageReader*>(nullptr));
            read(static_cast<QVXManifestReader&>(manifest), text);
            written(manifest, manifestFormat);
        }},
    {"<Page version=\"1.2\" color=\"1 2 3\"><Paper units=\"mm\" clip=\"1 2 3 4\"/><Properties><Property "
     "name=\"_Label\" "
     "value=\"l\"/></Properties><Resources><GraphicResource href=\"g\" zOrder=\"1\" clip=\"1 2 3 4\"><Properties>"
     "<Property name=\"n\"/></Properties><CoordinateSystems><CoordinateSystem rotation=\"1 2 3\"><Properties><Property "
     "name=\"m\"/></Properties></CoordinateSystem></CoordinateSystems><Relationships><Relationship objectId=\"f\"/>"
     "</Relationships></GraphicResource><Resource href=\"f\" contentIds=\"a b\"/></Resources></Page>",
        readDescriptor<QVXFolioSection>},
    {"<Global name=\"n\"><Bookmark><Bookmark name=\"a\"><Bookmark/></Bookmark><x><Bookmark/></x></Bookmark><Resources>"
     "<FontResource href=\"f\" privilege=\"editable\"/></Resources></Global>",
        readDescriptor<QVXFolioGlobalSection>},
    {"<Content><SharedProperties><Properties id=\"s\" label=\"l\" refs=\"s\"/></SharedProperties><Classes><Class "
     "id=\"c\" classRefs=\"c \"/></Classes><Entities><Entity id=\"e\" entityRefs=\"e\" classRefs=\"c\"/></Entities>"
     "<Objects><Object id=\"o\" entityRef=\"e\"><Object id=\"p\" entityRef=\"e\"><Property name=\"n\" a:b=\"c\"/>"
     "</Object></Object></Objects><Groups><Group id=\"g\" contentElementRefs=\"o g\"/></Groups></Content>",
        [](const std::string& text) {
            Package package;
            package.entries["a.content.xml"] = text;
            QVXContent content(&package, u"a");
            content.load(nullptr, QVXContentReader::allParts);
            written(content, contentFormat);
        }},
    {"<SectionContent version=\"1.0\"><Instances><Instance id=\"i\" renderableRef=\"o\" node=\"7\" visible=\"false\"/>"
     "<Instance renderableRef=\"o\" geometricVariation=\"1\"/></Instances></SectionContent>",
        [](const std::string& text) {
            QVXContentManager manager;
            QVXContent content(&manager, u"a");
            content.addObject(content.addEntity(u"e"), nullptr, u"o");
            QVXBufferInputStream stream(text.data(), text.size());
            content.readInstances(stream, u"r");
            content.setCurrentResource(u"r");
            written(content, instancesFormat);
        }},
    {"<ObjectDefinition version=\"1\"><Properties id=\"s\" refs=\"s t\"><Property name=\"n\"/></Properties><Objects>"
     "<Object id=\"1\"><Properties refs=\"s\"><Property name=\"n\"/></Properties></Object></Objects><Instances>"
     "<Instance object=\"1\" children=\"2 3\"/></Instances></ObjectDefinition>",
        [](const std::string& text) {
            QVXObjectDefinition definition(nullptr);
            read(definition, text);
        }},
    {"<ContentPresentation><Presentations><Presentation id=\"p\"><Views><View id=\"v\"><PropertyReferences>"
     "<PropertyReference id=\"r\" name=\"n\"/></PropertyReferences><Nodes><Node id=\"a\"><Nodes><ReferenceNode "
     "contentElementRefs=\"o\" id=\"b\"/></Nodes></Node><ModelViewNode id=\"c\"><ModelScene><Camera positionX=\"1\"/>"
     "<CuttingPlane count=\"1\"><Planes><Plane a=\"1\"/></Planes></CuttingPlane><InstanceAttributes id=\"i\"><Color "
     "mask=\"384\"><Channels><Channel type=\"diffuse\" red=\"1\"/></Channels></Color><Visibility mask=\"3\"/>"
     "</InstanceAttributes></ModelScene></ModelViewNode></Nodes></View></Views></Presentation></Presentations>"
     "</ContentPresentation>",
        [](const std::string& text) {
            QVXContentPresentationDocument document;
            read(document, text);
            written(document.documentSerializer(), presentationsFormat);
        }},
};
