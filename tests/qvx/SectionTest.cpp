#include "qvx/package/Content.h"
#include "qvx/package/EmbeddedFont.h"
#include "qvx/package/Manifest.h"
#include "qvx/package/ObjectDefinition.h"

#include "Documents.h"
#include "MessageOf.h"

#include <gtest/gtest.h>

#include <array>
#include <functional>

namespace {

std::string resource(const std::string& element, const std::string& more = {})
{
    return "<" + element + " role=\"r\" mime=\"m\" href=\"" + element + "\" size=\"7000000000\"" + more;
}

}

// Covers each kind of descriptor, with everything that it may contain.
TEST(Section, writesTheDescriptorThatItRead)
{
    const std::string matrix = " transform=\"1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1\"";
    const std::string inside = "<Properties><Property name=\"_Label\" value=\"l\" category=\"hidden\"/>"
                               "<Property name=\"_LabelIconResourceID\" value=\"i\" category=\"hidden\"/>"
                               "<Property name=\"_InitialURI\" value=\"u\" category=\"hidden\"/></Properties>";
    const std::string links = "><Relationships><Relationship objectId=\"f\" type=\"t\"/></Relationships></";
    const std::string font = resource("FontResource",
        " request=\"3\" privilege=\"editable\" characterCode=\"symbol\" logfontName=\"n\" canonicalName=\"c\"");
    const std::string graphic = resource("GraphicResource",
        " author=\"a\" orientation=\"decoupled\" show=\"false\" clip=\"1 2 3 4\"" + matrix +
            "><CoordinateSystems><CoordinateSystem type=\"markedup\" originX=\"1\" originY=\"2\" originZ=\"3\" "
            "rotation=\"1 0 0 0 1 0 0 0 1\" name=\"n\" id=\"i\"/></CoordinateSystems></GraphicResource>");
    const std::string image = resource("ImageResource",
        matrix +
            " scanned=\"true\" invertColors=\"true\" scannedResolution=\"300\" colorDepth=\"24\" "
            "originalExtents=\"0 0 1 2\"");
    const struct {
        QVXSection::Factory* factory;
        std::string kind, attributes, document;
    } cases[] = {
        {new QVXFolioSection::Factory, "Folio", "<Page @ version=\"1.2\" objectId=\"o\" name=\"n\" plotOrder=\"2\">",
            "<Paper units=\"mm\" width=\"1\" height=\"2\" color=\"1 2 3\" clip=\"1 2 3 4\"/>" + inside + "<Resources>" +
                font + links + "FontResource>" + graphic + image + links + "ImageResource>" + "</Resources></Page>"},
        {new QVXOrbisSection::Factory, "Orbis", "<Space @ version=\"1.0\" name=\"n\" plotOrder=\"2\">",
            "<Units type=\"ft\"/>" + inside + "<Resources>" + graphic + "</Resources></Space>"},
        {new QVXDataSection::Factory, "Data", "<Section @ version=\"1.0\" objectId=\"o\" name=\"n\" plotOrder=\"2\">",
            inside + "<Resources>" + font + links + "FontResource></Resources></Section>"},
        {new QVXSignatureSection::Factory, "Signatures", "<Section @ version=\"1.0\" objectId=\"o\" name=\"n\">",
            inside + "<Resources>" + resource("SignatureResource") + links +
                "SignatureResource></Resources></Section>"},
        {new QVXFolioGlobalSection::Factory, "Folio", "<Global @ version=\"1.2\" objectId=\"o\" name=\"n\">",
            inside + "<Resources>" + font + links + "FontResource>" + graphic +
                "</Resources><Bookmark><Bookmark name=\"a\" href=\"b\"><Bookmark "
                "name=\"c\"/></Bookmark><Bookmark name=\"d\"/></Bookmark></Global>"},
        {new QVXOrbisGlobalSection::Factory, "Orbis", "<Global @ version=\"1.0\" name=\"n\">", inside + "</Global>"},
    };
    for (const auto& [made, kind, root, rest] : cases) {
        const std::unique_ptr<QVXSection::Factory> factory(made);
        const std::string version = root.substr(root.find("version=\"") + 9, 3);
        std::string document =
            std::regex_replace(root, std::regex("@"), "xmlns:" + kind + "=\"QVX-" + kind + ":" + version + "\"") + rest;
        document = std::regex_replace(document, std::regex("<(/?)(?=[A-Z])"), "<$1" + kind + ":");
        const std::unique_ptr<QVXSection> section(factory->build(u"name", u"title", nullptr));
        read(dynamic_cast<QVXSectionDescriptorReader&>(*section), document);
        EXPECT_EQ(withoutNewIds(written(*section, descriptorFormat)), document);
        EXPECT_EQ(section->label().empty(), kind == "Signatures" || document.find(":Global") != std::string::npos);

        section->setLabel(u"");
        section->setLabelIconResource(nullptr);
        EXPECT_EQ(written(*section, descriptorFormat).find("\"_Label"), std::string::npos);

        read(dynamic_cast<QVXSectionDescriptorReader&>(*section), "<Foreign/>");
        read(dynamic_cast<QVXSectionDescriptorReader&>(*section),
            std::regex_replace(document, std::regex("name=\"n\""), "name=\"x\""));
        EXPECT_EQ(section->title(), u"n")
            << "A descriptor of an unknown format makes the section ignore later ones, too";
    }
}

// The descriptor lists a font with its own href, which must not replace it.
TEST(Section, keepsItsDescriptorWhenReadingResources)
{
    Package package;
    package.entries["d"] = "<Page name=\"New\"><Resources><Resource role=\"font\" href=\"d\"/><Resource role=\"font\" "
                           "href=\"f\"/></Resources></Page>";
    QVXFolioSection section(u"name", u"Old", &package);
    EXPECT_EQ(messageOf<QVXDoesNotExistException>([&] { section.readDescriptor(nullptr); }),
        u"This section does not have a descriptor");
    auto* const descriptor = section.addResource(std::make_unique<QVXResource>(&package));
    descriptor->parseAttributeList(std::array{"role", "descriptor", "qvx:href", "d", (const char*)nullptr}.data());
    EXPECT_EQ(section.readDescriptor(nullptr), descriptor);
    EXPECT_EQ(section.readDescriptor(nullptr), descriptor);
    EXPECT_EQ(section.title(), u"New");
    EXPECT_EQ(section.resourcesByRole().size(), 2u);
}

// A property may occur in an inner set, too. The outer one counts, unless the caller has set the property before.
TEST(Section, readsTheOuterOneOfEqualProperties)
{
    const std::string document = "<Page><Properties><Property name=\"_Label\" value=\"outer\" category=\"hidden\"/>"
                                 "<Property name=\"Scale\" value=\"outer\"/>"
                                 "<Properties><Property name=\"_Label\" value=\"inner\" category=\"hidden\"/>"
                                 "<Property name=\"Scale\" value=\"inner\"/></Properties></Properties></Page>";
    for (const bool isSet : {false, true}) {
        QVXFolioSection section(u"name", u"title", nullptr);
        QVXResource* const descriptor =
            section.addResource(std::make_unique<QVXResource>(QVXString(), roles::descriptor, mimes::xml, u"d"));
        if (isSet) {
            section.setLabel(u"set");
            section.QVXPropertyContainer::addProperty(u"Scale", u"set", {}, {}, {});
        }
        for (const bool isFirst : {true, false}) {
            descriptor->setInputStream(new QVXBufferInputStream(document.data(), document.size()), 0);
            section.readDescriptor(nullptr);
            const QVXString expected(isSet && isFirst ? u"set" : u"outer");
            EXPECT_EQ(section.label(), expected);
            EXPECT_EQ(section.findProperty(u"Scale", {})->value(), expected);
        }
    }
}

TEST(Section, resourcesCanBeWrittenToAnElementOfTheCaller)
{
    QVXResource resource(u"Mine", roles::note, u"text/plain", u"n");
    QVXUUID ids;
    const auto stream = streamOf(documentOf(ids,
                                     [&](QVXXMLSerializer& xml) {
                                         xml.startElement(u"Note");
                                         resource.serializeXML(xml, descriptorFormat | elementOpen);
                                         xml.endElement();
                                     }),
        false);
    std::string text(stream->available(), 0);
    stream->read(text.data(), text.size());
    EXPECT_EQ(text, "<Note role=\"note\" mime=\"text/plain\" href=\"n\" title=\"Mine\"/>");
}

TEST(Section, throwsIfSomethingIsMissing)
{
    QVXSection section(u"type", u"name", u"title", nullptr);
    QVXResource plain(u"", u"font", u"", u"f"), definition(u"", u"content definition", u"", u"c");
    const struct {
        std::function<void()> call;
        const char16_t* message;
    } cases[] = {
        {[&] { section.readDescriptor(nullptr); }, u"A section descriptor reader interface must be provided"},
        {[&] { section.updateResourceContentMapping(u"none", {}, u"c"); },
            u"A resource with the given object ID was not found."},
        {[&] { section.getContentDefinition(&definition, nullptr, true); },
            u"Could not determine the content ID associated with resource."},
        {[&] { section.readContentPresentations(static_cast<QVXContentPresentationReader*>(nullptr), &plain); },
            u"The resource must be a content presentation resource"},
        {[] { QVXEmbeddedFont().getFaceName(); }, u"No implementation provided"},
        {[] { QVXSectionBuilder().addFactory(nullptr); }, u"No factory provided"},
    };
    for (const auto& [call, message] : cases)
        EXPECT_EQ(messageOf<QVXException>(call), message);
    EXPECT_EQ(section.getContentDefinition(static_cast<QVXContentResourceReader*>(nullptr), true), nullptr);
}

TEST(SectionBuilder, usesTheLastFactoryOfAType)
{
    QVXSectionBuilder builder;
    auto* const first = new QVXSection::Factory(QVXDataSection::sectionType);
    EXPECT_EQ(builder.addFactory(first), nullptr);
    EXPECT_EQ(builder.addFactory(new QVXDataSection::Factory), first);
    delete first;
    const std::string type = toUtf8(QVXDataSection::sectionType.view());
    const auto build = [&](const char* name) {
        return std::unique_ptr<QVXSection>(builder.buildSection(
            std::array{"qvx:type", name, "type", "second", "title", "t", (const char*)nullptr}.data(), nullptr));
    };
    EXPECT_TRUE(dynamic_cast<QVXDataSection*>(build(type.c_str()).get()));
    EXPECT_EQ(build("of somebody else")->type(), u"of somebody else");
}

// Several sections can share a library, so it outlives the resources that refer to it.
TEST(SectionContent, doesNotDeleteItsLibrary)
{
    QVXContentManager manager;
    QVXContent* const library = manager.addContent(u"library");
    auto definition = std::make_unique<QVXSectionContentResource>(library);
    QVXEntity* const entity = library->addEntity(u"e");
    library->addInstance(definition->objectID(), library->addObject(entity, nullptr, u"o"), 7);
    definition->setObjectID(u"moved");
    const auto document = [&] {
        const std::unique_ptr<QVXInputStream> stream(definition->getInputStream());
        std::string text(stream->available(), 0);
        stream->read(text.data(), text.size());
        return text;
    };
    const std::string before = document();
    EXPECT_NE(before.find("<qvx:SectionContent xmlns:qvx=\"QVX-ContentResource:1.0\" xmlns:schemaLocation=\""
                          "QVX-ContentResource:1.0 http://schemas.example.org/global/qvx/sectioncontent.xsd\" "
                          "version=\"1.0\"><qvx:Instances><qvx:Instance "),
        std::string::npos);
    EXPECT_NE(written(*definition, descriptorFormat).find("size=\"" + std::to_string(before.size()) + "\""),
        std::string::npos);
    library->addInstance(u"moved", library->all<QVXObject>().find(u"o"), 8);
    EXPECT_GT(document().size(), before.size());
    definition.reset();
    EXPECT_EQ(manager.getContent(u"library"), library);
    EXPECT_EQ(library->all<QVXInstance>().sorted().size(), 2u);
}

TEST(ObjectDefinition, readsWhatItsResourceWrote)
{
    QVXObjectDefinitionResource resource(u"SpaceObjectDefinition", u"object definition");
    resource.addNamespace(u"ui:", u"urn:ui");
    auto* const house = new QVXDefinedObject(u"1");
    auto* const door = new QVXDefinedObject(u"2");
    house->addProperty(u"Name", u"House", {}, {}, {});
    house->addChild(door, 2);
    resource.addObject(door, 2);
    resource.addObject(house, 1);
    QVXDefinedObjectInstance *const outer = house->instance(u"10"), *const inner = door->instance(u"11");
    outer->setId(u"A"), inner->setId(u"B");
    outer->addChild(inner, 11);
    resource.addInstance(inner, 11);
    resource.addInstance(outer, 10);
    const std::string document = withoutNewIds(written(resource, definitionsFormat));
    EXPECT_EQ(document,
        "<SpaceObjectDefinition xmlns:ui=\"urn:ui\"><Objects><Object id=\"1\" children=\"2 \"><Properties><Property "
        "name=\"Name\" value=\"House\"/></Properties></Object><Object id=\"2\"/></Objects><Instances><Instance "
        "id=\"A\" object=\"1\" nodes=\"10\" children=\"B \"/><Instance id=\"B\" object=\"2\" nodes=\"11\"/></Instances>"
        "</SpaceObjectDefinition>");

    Package package;
    package.entries["d"] = document;
    package.entries["e"] = "<ObjectDefinition version=\"1.5\"><Properties id=\"s\" refs=\"t  u\"><Property name=\"p\"/>"
                           "</Properties><Properties id=\"t\"><Property name=\"q\"/></Properties><Objects><Object "
                           "id=\"1\"/></Objects><Instances><Instance nodes=\"1\"/><Instance/></Instances>"
                           "</ObjectDefinition>";
    QVXSection section(u"type", u"name", u"title", &package);
    for (const char* const href : {"d", "e"}) {
        section.addResource(std::make_unique<QVXResource>(&package))
            ->parseAttributeList(std::array{"role", "object definition", "href", href, (const char*)nullptr}.data());
    }
    const std::unique_ptr<QVXObjectDefinition> definition(section.getObjectDefinition());
    EXPECT_EQ(definition->version(), 1.5);
    EXPECT_EQ(definition->objects().size(), 2u);
    EXPECT_TRUE(definition->objects().at(u"1")->findProperty(u"Name", {}))
        << "The first of two objects with the same id must be kept";
    EXPECT_EQ(definition->instances().size(), 4u) << "Each instance without an id must get a new one";
    EXPECT_EQ(definition->instances().at(u"A")->childIds, std::vector<QVXString>{u"B"});
    const auto& sets = definition->propertySets();
    ASSERT_EQ(sets.at(u"s").references.size(), 2u);
    EXPECT_EQ(sets.at(u"s").references[0], &sets.at(u"t"));
    EXPECT_EQ(sets.at(u"t").properties.size(), 1u);
    EXPECT_TRUE(sets.at(u"u").properties.empty());
}

TEST(ResourceContainer, findsResourcesByTheirCurrentNamesAndIds)
{
    QVXResourceContainer container;
    const auto add = [&](const char16_t* role, const char16_t* href, bool replace) {
        auto* const resource = new QVXResource(u"", role, u"", href);
        return std::pair(resource, container.addResource(resource, true, replace, false, nullptr));
    };
    QVXResource* const first = add(u"font", u"a", true).first;
    const auto [second, displaced] = add(u"icon", u"a", true);
    EXPECT_EQ(displaced, first);
    delete displaced;
    EXPECT_FALSE(add(u"font", u"", true).first->href().empty());
    second->setHRef(u"b");
    EXPECT_EQ(container.findResourceByHREF(u"a"), nullptr);
    EXPECT_EQ(container.findResourceByHREF(u"b"), second);
    QVXResource* const namesake = add(u"font", u"b", false).first;
    EXPECT_EQ(container.findResourceByHREF(u"b"), second);
    EXPECT_EQ(messageOf<QVXTypeMismatchException>([&] { container.removeResource(namesake, true); }),
        u"Resource with matching HREF was found but was not the same object");

    second->setObjectID(u"x");
    namesake->setObjectID(u"y");
    second->setObjectID(u"z");
    EXPECT_EQ(container.findResourceByObjectID(u"x"), nullptr);
    EXPECT_EQ(container.findResourceByObjectID(u"y"), namesake);
    EXPECT_EQ(container.findResourceByObjectID(u"z"), second);
    const QVXResourceRelationship needed(namesake, u"needs");

    std::string roles;
    const std::unique_ptr<QVXKVIterator<const QVXString, QVXResource*>> all(container.getResourcesByRole());
    for (; all->valid(); all->next())
        roles += toUtf8(all->key().view()) + " ";
    EXPECT_EQ(roles, "font font icon ");
    EXPECT_EQ(container.removeResourcesByRole(u"font", true), nullptr);
    EXPECT_EQ(container.findResourceByObjectID(u"y"), nullptr);
    EXPECT_EQ(needed.resourceID(), u"y") << "A relationship must keep the id of a deleted resource";
    const std::unique_ptr<QVXIterator<QVXResource*>> icons(container.removeResourcesByRole(u"icon", false));
    ASSERT_TRUE(icons->valid());
    const std::unique_ptr<QVXResource> icon(icons->get());
    EXPECT_EQ(icon->owner(), nullptr);
    EXPECT_TRUE(container.resourcesByRole().empty());
    EXPECT_EQ(container.removeResource(nullptr, true), nullptr);
    EXPECT_FALSE(HeldList<QVXResource>().add(nullptr, true));
}

TEST(Manifest, readsWhatItWrote)
{
    QVXManifest manifest(u"M");
    manifest.provideInterface(new QVXInterface(u"Folio", u"https://viewer.example", u"I"));
    manifest.addProperty(u"Author", u"A. \u00c9", u"General", {}, {});
    QVXPaper paper;
    paper.units = 0, paper.width = 420, paper.height = 297, paper.color = 0x102030;
    auto* const section = new QVXFolioSection(u"Ground floor", u"S", 1, {u"house", u"host", u"D"}, &paper);
    section->rename(u"1");
    section->setLabel(u"Plan");
    section->addProperty(u"Scale", u"1:100", {}, {}, {});
    auto* const font =
        section->addResource(std::make_unique<QVXResource>(u"", u"font", u"application/x-font", u"font"));
    font->setObjectID(u"F");
    auto* const graphic = section->addResource(
        std::make_unique<QVXGraphicResource>(u"Sheet", u"2d streaming graphics", u"application/x-q2d", u"sheet"));
    graphic->setObjectID(u"G");
    graphic->addContentID(u"library");
    graphic->zOrder = 3, graphic->orientation = 2, graphic->show = false, graphic->extents[2] = 0.1;
    graphic->addRelationship(new QVXResourceRelationship(font, u"needs"));
    graphic->addProperty(u"Layer", u"Walls", {}, {}, {});
    auto* const system = new QVXCoordinateSystem;
    system->systemId = u"W";
    system->addProperty(u"Origin", u"survey", {}, {}, {});
    graphic->addCoordinateSystem(system);
    section->addResource(std::make_unique<QVXResource>(u"", u"descriptor", u"text/xml", u"descriptor.xml"));
    manifest.provideSection(section);

    Package package;
    const std::string toc = written(manifest, manifestFormat);
    package.entries["descriptor.xml"] = written(*section, descriptorFormat);
    QVXManifest copy(&package);
    read(static_cast<QVXManifestReader&>(copy), toc);
    ASSERT_EQ(copy.sections().size(), 1u);
    auto* const readSection = dynamic_cast<QVXFolioSection*>(copy.sections()[0]);
    ASSERT_TRUE(readSection);
    readSection->readDescriptor(nullptr);

    EXPECT_EQ(withoutNewIds(written(*readSection, descriptorFormat)), withoutNewIds(package.entries["descriptor.xml"]));
    EXPECT_EQ(readSection->label(), u"Plan");
    EXPECT_EQ(readSection->resourcesByRole().size(), 3u);
    EXPECT_NE(
        toc.find("<qvx:Section type=\"org.example.qvx.Folio\" name=\"org.example.qvx.Folio_1\" title=\"Ground floor\">"
                 "<qvx:Source provider=\"host\" href=\"house\" objectId=\"D\"/><qvx:Toc>"),
        std::string::npos);
    EXPECT_NE(package.entries["descriptor.xml"].find(
                  "<Folio:Paper units=\"mm\" width=\"420\" height=\"297\" color=\"16 32 48\"/>"),
        std::string::npos);
}

// Includes sections of unknown kinds.
TEST(Manifest, isWrittenAsItWasRead)
{
    const std::string start =
        "<qvx:Manifest xmlns:qvx=\"QVX-Manifest:6.0\" version=\"6.0\" objectId=\"o\"><qvx:Interfaces>"
        "<qvx:Interface objectId=\"a\" name=\"n\" href=\"h\"/></qvx:Interfaces><qvx:Properties>"
        "<qvx:Property name=\"p\" value=\"v\"/></qvx:Properties>";
    std::string sections = "<qvx:Sections>";
    for (const char* const type : {"org.example.qvx.OrbisGlobal", "org.example.qvx.Data", "org.example.qvx.signatures",
             "of somebody else", "org.example.qvx.Orbis"})
        sections += "<qvx:Section type=\"" + std::string(type) +
            "\" name=\"s\" title=\"t\"><qvx:Source provider=\"p\" href=\"h\" objectId=\"i\"/><qvx:Toc><qvx:Resource "
            "role=\"descriptor\" mime=\"text/xml\" href=\"d\"/></qvx:Toc></qvx:Section>";
    sections += "</qvx:Sections></qvx:Manifest>";
    QVXManifest manifest(static_cast<QVXPackageReader*>(nullptr));
    read(static_cast<QVXManifestReader&>(manifest),
        start + "<Dependencies><Dependency name=\"d\"/></Dependencies><Unknown><Section/></Unknown>" + sections);
    EXPECT_EQ(written(manifest, manifestFormat), start + sections);
    EXPECT_EQ(manifest.sections().size(), 4u);
    const std::unique_ptr<QVXManifest::SectionIterator> shared(
        manifest.findSectionsByType(QVXOrbisGlobalSection::sectionType));
    ASSERT_TRUE(shared->valid());
    EXPECT_TRUE(dynamic_cast<QVXOrbisGlobalSection*>(shared->get()));

    QVXManifest empty(QVXString(u"o"));
    EXPECT_EQ(messageOf<QVXDoesNotExistException>([&] { written(empty, manifestFormat); }),
        u"There must be at least one document interface");
}

TEST(Manifest, usesTheElementBuilderAndFilterOfTheCaller)
{
    struct : QVXXMLElementBuilder {
        QVXSource* buildSource(const char**) override { return new QVXSource(u"mine", {}, {}); }
    } builder;
    struct Filter : QVXManifestReader {
        Filter() : QVXManifestReader(nullptr) {}
        double provideVersion(double version) override { return version + 1; }
        const char* provideObjectID(const char*) override { return "other"; }
        QVXInterface* provideInterface(QVXInterface* interface) override
        {
            delete interface;
            return nullptr;
        }
    } filter;
    QVXManifest manifest(static_cast<QVXPackageReader*>(nullptr));
    manifest.setElementBuilder(&builder);
    manifest.setFilter(&filter);
    read(manifest,
        "<Manifest version=\"6\" objectId=\"o\"><Interfaces><Interface/></Interfaces><Sections><Section name=\"s\">"
        "<Source/></Section></Sections></Manifest>");
    EXPECT_EQ(manifest.version(), 7);
    EXPECT_EQ(manifest.objectID(), u"other");
    EXPECT_TRUE(manifest.interfaces().empty());
    ASSERT_TRUE(manifest.findSection(u"s"));
    EXPECT_EQ(manifest.findSection(u"s")->source().href, u"mine");
}

TEST(Manifest, sharesItsLibrariesWithItsSections)
{
    QVXManifest manifest(u"M");
    auto* const section = new QVXSection(u"type", u"first", u"", nullptr);
    manifest.provideSection(section);
    EXPECT_EQ(manifest.provideSection(section), section);
    EXPECT_EQ(manifest.sections().size(), 1u) << "A section that is added twice must be listed once";
    section->rename(u"second");
    EXPECT_EQ(manifest.findSection(u"first"), nullptr);
    EXPECT_EQ(manifest.findSection(u"type_second"), section);

    auto* const manager = new QVXContentManager;
    manifest.attachContentManager(manager, false);
    manifest.attachContentManager(manager, true); // now the manifest owns it
    EXPECT_EQ(section->contentManager(), manager);
    manifest.attachContentManager(nullptr, false);
    EXPECT_EQ(section->contentManager(), nullptr);
}
