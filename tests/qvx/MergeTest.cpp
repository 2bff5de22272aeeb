#include "Packages.h"

#include "WriteLimit.h"
#include "qvx/package/Instance.h"
#include "qvx/presentation/PresentationResources.h"
#include "qvxcore/Utf.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

namespace {

// Creates a presentation with a node that refers to an element and to the thumbnail of the sheet.
QVXContentPresentation* presentationOf(const QVXContentElement* element, QVXSection& section)
{
    auto* const presentation = new QVXContentPresentation({}, element->id());
    auto* const view = new QVXContentPresentationView({}, u"all");
    presentation->addView(view);
    auto* const node = new QVXContentPresentationReferenceNode({}, element->id());
    view->addNode(node);
    node->setContentElement(element);
    node->setResource(section.findResourcesByRole(u"thumbnail").get(), &section);
    return presentation;
}

// Adds a presentation of the element to the sheet, and another one to the package.
void addPresentations(const QVXContentElement* element, QVXSection& section, QVXPackageWriter& writer)
{
    section.addResource(std::make_unique<QVXContentPresentationResource>(u"content presentation"))
        ->addPresentation(presentationOf(element, section), true);
    writer.addPresentation(presentationOf(element, section));
}

// Writes a package with one sheet, which contains a door from the library of the package.
void writeSheetPackage(bool xps, const std::string& path, int number, const char16_t* width)
{
    const auto writer = writerOf(xps, path);
    QVXContent* const library = writer->getContentManager()->getContent({});
    QVXEntity* const door = library->addEntity(u"door");
    door->addProperty(u"Width", width, {}, {}, {});
    const QVXObject* const object = library->addObject(door, nullptr, ("door-" + std::to_string(number)).c_str());
    auto section = sheet(number);
    addPresentations(object, *section, *writer);
    auto* const instances = new QVXResource({}, u"content definition", u"text/xml", {});
    instances->setObjectID(("doors-" + std::to_string(number)).c_str());
    instances->addContentID(library->id());
    addFile(*section, instances,
        "<SectionContent><Instances><Instance id=\"i\" renderableRef=\"door-" + std::to_string(number) +
            "\" nodes=\"1\"/></Instances></SectionContent>");
    writer->addSection(section.release());
    write(*writer);
}

std::string describe(const QVXContentElement* element)
{
    const auto* const object = dynamic_cast<const QVXObject*>(element);
    if (!object) return "none";
    return toUtf8(object->id().view()) + " " + toUtf8(object->entity()->findProperty(u"Width", {})->value().view());
}

// Returns the door that the presentation of each sheet refers to. Checks that the presentation of the package refers to
// the same door, and both to the thumbnail of the sheet.
std::vector<std::string> doorsShownIn(QVXManifest& manifest)
{
    std::vector<std::string> doors;
    for (QVXSection* const section : manifest.sections()) {
        section->readDescriptor(nullptr);
        section->readContentPresentations();
        auto& resource =
            dynamic_cast<QVXContentPresentationResource&>(*section->findResourcesByRole(u"content presentation").get());
        const std::unique_ptr<QVXConstIterator<QVXContentPresentationNode*>> nodes(resource.getNodes());
        const auto& node = dynamic_cast<const QVXContentPresentationReferenceNode&>(*nodes->get());
        const std::string picture = "section=" + toUtf8(section->name().view()) +
            "&resource=" + toUtf8(section->findResourcesByRole(u"thumbnail").get()->objectID().view());
        EXPECT_EQ(toUtf8(node.resourceURI().view()), picture);
        const auto* const ofPackage =
            dynamic_cast<const QVXContentPresentationReferenceNode*>(manifest.presentations()->getNode(node.id()));
        EXPECT_TRUE(ofPackage && ofPackage->contentElementRefs() == node.contentElementRefs());
        EXPECT_TRUE(ofPackage && ofPackage->resourceURI() == node.resourceURI());
        EXPECT_EQ(resource.contentIDs().size(), 1u);
        QVXContent* const library = manifest.contentManager()->getContent(resource.contentIDs().at(0));
        if (library) library->load(nullptr, QVXContentReader::allParts);
        doors.push_back(describe(library ? library->findElement(node.contentElementRefs().view()) : nullptr));
    }
    return doors;
}

// Returns the door that each sheet contains as an instance.
std::vector<std::string> doorsOf(QVXManifest& manifest)
{
    std::vector<std::string> doors;
    for (QVXSection* const section : manifest.sections()) {
        section->readDescriptor(nullptr);
        auto found = section->findResourcesByRole(u"content definition");
        QVXResource& resource = *found.get();
        QVXContent* const library = manifest.contentManager()->getContent(resource.contentIDs().at(0));
        library->load(nullptr, QVXContentReader::allParts);
        const std::unique_ptr<QVXInputStream> stream(resource.getInputStream());
        library->readInstances(*stream, resource.objectID());
        const QVXInstance* const instance = library->all<QVXInstance>().find(u"i");
        doors.push_back(describe(instance ? instance->renderable : nullptr));
    }
    return doors;
}

}

// Mode 0 keeps all libraries. Modes 1 and 2 merge them, and keep the first or the last value of a property.
TEST(Packages, combineSheetsAndLibrariesOfOtherPackages)
{
    const struct {
        int mode;
        std::size_t libraries;
        std::vector<std::string> doors;
    } cases[] = {
        {0, 2, {"door-1 80", "door-2 90"}},
        {1, 1, {"door-1 80", "door-2 80"}},
        {2, 1, {"door-1 90", "door-2 90"}},
    };
    for (const bool xps : {false, true}) {
        const TempFolder folder;
        writeSheetPackage(xps, folder / "1", 1, u"80");
        writeSheetPackage(!xps, folder / "2", 2, u"90");
        for (const auto& [mode, libraries, doors] : cases) {
            SCOPED_TRACE(formatName(xps) + ", merge mode " + std::to_string(mode));
            QVXPackageReader first(fileOf(folder / "1"), {}), second(fileOf(folder / "2"), {});
            for (QVXPackageReader* const reader : {&first, &second})
                reader->getManifest()->sections().at(0)->readDescriptor(nullptr);
            second.getManifest()->sections().at(0)->readContentPresentations(); // those of the first stay unread
            {
                const auto writer = writerOf(xps, folder / "all");
                writer->setContentMergeMode(mode);
                for (QVXPackageReader* const reader : {&first, &second}) {
                    writer->addSection(reader->getManifest()->sections().at(0));
                    for (auto* const presentation : reader->getManifest()->presentations()->presentations.all())
                        writer->addPresentation(presentation, false);
                }
                {
                    const WriteLimit fullDisk(1000);
                    EXPECT_THROW(write(*writer), QVXIOException);
                }
                write(*writer);
            }
            for (QVXPackageReader* const reader : {&first, &second}) // the borrowed libraries were returned
                EXPECT_EQ(reader->getManifest()->sections()[0]->contentManager()->contents().size(), 1u);
            EXPECT_EQ(outputOf("unzip -Z1 " + (folder / "all") + " | grep -c ^/"), "0\n");
            QVXPackageReader all(fileOf(folder / "all"), {});
            EXPECT_EQ(all.getManifest()->contentManager()->contents().size(), libraries);
            EXPECT_EQ(doorsOf(*all.getManifest()), doors);
            EXPECT_EQ(doorsShownIn(*all.getManifest()), doors);
        }
    }
}

// Each write starts again with the libraries of the sheets, whatever the writer did with them before.
TEST(Packages, canBeWrittenAgainInAnotherMergeMode)
{
    const struct {
        int mode;
        std::vector<std::string> doors;
    } cases[] = {
        {0, {"door-1 80", "door-2 90"}},
        {1, {"door-1 80", "door-2 80"}},
        {2, {"door-1 90", "door-2 90"}},
        {1, {"door-1 80", "door-2 80"}},
        {0, {"door-1 80", "door-2 90"}},
    };
    for (const bool xps : {false, true}) {
        const TempFolder folder;
        writeSheetPackage(xps, folder / "1", 1, u"80");
        writeSheetPackage(!xps, folder / "2", 2, u"90");
        QVXPackageReader first(fileOf(folder / "1"), {}), second(fileOf(folder / "2"), {});
        const auto writer = writerOf(xps, folder / "all");
        for (QVXPackageReader* const reader : {&first, &second})
            writer->addSection(reader->getManifest()->sections().at(0));
        for (const auto& [mode, doors] : cases) {
            SCOPED_TRACE(formatName(xps) + ", merge mode " + std::to_string(mode));
            writer->setContentMergeMode(mode);
            write(*writer);
            QVXPackageReader all(fileOf(folder / "all"), {});
            EXPECT_EQ(all.getManifest()->contentManager()->contents().size(), mode == 0 ? 2u : 1u);
            EXPECT_EQ(doorsOf(*all.getManifest()), doors);
        }
        EXPECT_EQ(first.getManifest()->contentManager()->getContent({})->findElement(u"door-2"), nullptr);
    }
}

// The writer uses the content manager of a package that was read and has no library.
TEST(Packages, canBeMergedIntoOneWithoutLibraries)
{
    const TempFolder folder;
    {
        const auto writer = writerOf(false, folder / "1");
        writer->addSection(sheet(1).release());
        write(*writer);
    }
    writeSheetPackage(false, folder / "2", 2, u"90");
    QVXPackageReader first(fileOf(folder / "1"), {}), second(fileOf(folder / "2"), {});
    const auto writer = writerOf(false, folder / "all");
    writer->attachContentManager(first.getManifest()->contentManager(), false);
    writer->addSection(second.getManifest()->sections().at(0));
    writer->setContentMergeMode(1);
    write(*writer);
    EXPECT_TRUE(first.getManifest()->contentManager()->contents().empty());
    QVXPackageReader all(fileOf(folder / "all"), {});
    EXPECT_EQ(doorsOf(*all.getManifest()), std::vector{"door-2 90"s});
}

// New libraries can be merged, too. They are deleted before the presentations are written that refer to their elements.
TEST(Packages, presentationsFindTheirElementsInMergedLibraries)
{
    const TempFolder folder;
    for (const bool xps : {false, true}) {
        SCOPED_TRACE(formatName(xps));
        const std::string path = folder / (xps ? "xps" : "6");
        {
            const auto writer = writerOf(xps, path);
            writer->getContentManager()->addContent(u"first");
            writer->setContentMergeMode(1);
            for (const int number : {1, 2}) {
                const std::string name = "door-" + std::to_string(number);
                QVXContent* const library = writer->getContentManager()->addContent(name.c_str());
                QVXEntity* const entity = library->addEntity(u"entity");
                entity->addProperty(u"Width", u"80", {}, {}, {});
                auto section = sheet(number);
                section->setContentManager(writer->getContentManager());
                const QVXObject* const door = library->addObject(entity, nullptr, name.c_str());
                addPresentations(door, *section, *writer);
                writer->addSection(section.release());
            }
            write(*writer);
        }
        QVXPackageReader reader(fileOf(path), {});
        EXPECT_EQ(reader.getManifest()->contentManager()->contents().size(), 1u);
        EXPECT_EQ(doorsShownIn(*reader.getManifest()), (std::vector{"door-1 80"s, "door-2 80"s}));
    }
}

TEST(Packages, sheetsCanBeCopiedBetweenBothFormats)
{
    const TempFolder folder;
    writeSheetPackage(true, folder / "1", 1, u"80");
    QVXPackageReader reader(fileOf(folder / "1"), {});
    QVXSection* const section = reader.getManifest()->sections().at(0);
    section->readDescriptor(nullptr);
    auto* const font = section->addResource(std::make_unique<QVXResource>(
        QVXString(), u"font", u"application/vnd.ms-package.obfuscated-opentype", QVXString()));
    font->setPinnedName(u"Letters.odttf"); // in XPS packages
    font->setPackagePath(u"mine");         // only in the first package
    for (const int round : {0, 1, 2, 3}) {
        const bool xps = round % 2;
        SCOPED_TRACE("round " + std::to_string(round) + ": " + formatName(xps));
        font->setInputStream(streamOf("letters"), 0);
        const auto writer = writerOf(xps, folder / "next");
        writer->setContentMergeMode(0);
        writer->addSection(section);
        write(*writer);
        QVXPackageReader next(fileOf(folder / "next"), {});
        EXPECT_EQ(doorsOf(*next.getManifest()), std::vector{"door-1 80"s});
        EXPECT_EQ(outputOf("unzip -Z1 " + (folder / "next") + " | grep -c ^/"), "0\n");
        EXPECT_EQ(readAll(next.getManifest()->sections()[0]->findResourcesByRole(u"thumbnail").get()->getInputStream()),
            pixel);
        EXPECT_EQ(readAll(next.getManifest()->sections()[0]->findResourcesByRole(u"font").get()->getInputStream()),
            "letters");
        EXPECT_EQ(outputOf("unzip -Z1 " + (folder / "next") + " | grep -c /Letters.odttf"), xps ? "1\n" : "0\n");
        EXPECT_EQ(outputOf("unzip -Z1 " + (folder / "next") + " | grep -cx mine"), round == 0 ? "1\n" : "0\n");
    }
}

// The instances of a section are read together with the section, also when it is read again.
TEST(Packages, containTheInstancesOfTheirSections)
{
    struct CountingResource : QVXSectionContentResource {
        CountingResource(QVXContent* content, int& documents) : QVXSectionContentResource(content), documents(documents)
        {
        }
        void serializeXML(QVXXMLSerializer& xml, unsigned flags) override
        {
            documents += (flags & instancesFormat) != 0;
            QVXSectionContentResource::serializeXML(xml, flags);
        }
        int& documents;
    };
    const TempFolder folder;
    for (const bool xps : {false, true}) {
        SCOPED_TRACE(formatName(xps));
        const std::string path = folder / (xps ? "xps" : "6");
        {
            const auto writer = writerOf(xps, path);
            QVXContent* const library = writer->getContentManager()->addContent(u"library");
            auto section = sheet(1);
            int documents = 0;
            auto* const definition = section->addResource(std::make_unique<CountingResource>(library, documents));
            QVXObject* const door = library->addObject(library->addEntity(u"door"), nullptr, u"front-door");
            library->addInstance(definition->objectID(), door, 7);
            writer->addSection(section.release());
            write(*writer);
            EXPECT_EQ(documents, 1) << "The instances must be written once, for the size and the entry together";
        }
        QVXPackageReader reader(fileOf(path), {});
        QVXSection* const section = reader.getManifest()->sections()[0];
        for (int i = 0; i < 2; ++i) {
            section->readDescriptor(nullptr);
            std::map<QVXString, QVXContent*> contents;
            section->getContentDefinition(contents, nullptr, true);
            ASSERT_EQ(contents.size(), 1u);
            const auto instances = contents.begin()->second->all<QVXInstance>().sorted();
            ASSERT_EQ(instances.size(), 1u);
            EXPECT_EQ(instances[0]->node, 7);
        }

        // A library may get new objects before it is read. They must not replace those in the file.
        QVXPackageReader again(fileOf(path), {});
        QVXSection* const same = again.getManifest()->sections()[0];
        same->readDescriptor(nullptr);
        QVXContent* const library = again.getManifest()->contentManager()->getContent(u"library");
        QVXObject* const window = library->addObject(library->addEntity(u"window"), nullptr, u"north-window");
        library->addInstance(same->findResourcesByRole(u"content definition").get()->objectID(), window, 8);
        {
            const auto writer = writerOf(xps, folder / "more");
            writer->setContentMergeMode(0);
            writer->addSection(same);
            write(*writer);
        }
        QVXPackageReader more(fileOf(folder / "more"), {});
        more.getManifest()->sections()[0]->readDescriptor(nullptr);
        for (QVXSection* const each : {same, more.getManifest()->sections()[0]}) {
            const std::unique_ptr<QVXIterator<QVXContent*>> contents(each->getContentDefinition(nullptr, true));
            ASSERT_NE(contents, nullptr);
            EXPECT_EQ(contents->get()->all<QVXInstance>().size(), 2u);
            EXPECT_EQ(contents->get()->all<QVXObject>().size(), 2u);
        }
    }
}
