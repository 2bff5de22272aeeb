#include "Packages.h"

#include "MessageOf.h"
#include "qvx/package/DefinedObject.h"
#include "qvx/presentation/PresentationResources.h"
#include "qvx/xps/Package.h"

#include <gtest/gtest.h>

#include <functional>

using namespace std::string_literals;

namespace {

// One sheet and a library with a door.
void writeHouse(bool xps, const std::string& path)
{
    const auto writer = writerOf(xps, path);
    QVXContent* const library = writer->getContentManager()->addContent(u"library");
    library->addObject(library->addEntity(u"door"), nullptr, u"front-door");
    writer->addSection(sheet(1, u"library").release());
    write(*writer);
}

QVXSection& firstSheetOf(QVXPackageReader& reader)
{
    QVXSection& section = *reader.getManifest()->sections().at(0);
    section.readDescriptor(nullptr);
    return section;
}

QVXResource* thumbnailOf(QVXSection& section) { return section.findResourcesByRole(roles::thumbnail).get(); }

}

TEST(Ownership, movedObjectsKeepTheirPackageOpen)
{
    const TempFolder folder;
    for (const int variant : {0, 1, 2, 3}) {
        const bool fromXps = variant & 1, toXps = variant & 2;
        SCOPED_TRACE("from " + formatName(fromXps) + " to " + formatName(toXps));
        writeHouse(fromXps, folder / "first");
        auto reader = std::make_unique<QVXPackageReader>(fileOf(folder / "first"), QVXString());
        QVXSection& old = firstSheetOf(*reader);
        QVXContent* const library = reader->getManifest()->contentManager()->getContent(u"library");
        const auto writer = writerOf(toXps, folder / "second");
        auto section = sheet(2);
        section->removeResource(thumbnailOf(*section), true);
        QVXResource* const thumbnail = old.removeResource(thumbnailOf(old), false);
        thumbnail->setHRef(u"renamed");
        section->addResource(thumbnail, true, true, true, nullptr);
        writer->addSection(section.release());
        writer->getContentManager()->insertContent(library);
        reader = nullptr;
        write(*writer);

        QVXPackageReader second(fileOf(folder / "second"), {});
        EXPECT_EQ(readAll(thumbnailOf(firstSheetOf(second))->getInputStream()), pixel);
        QVXContent* const copy = second.getManifest()->contentManager()->getContent(u"library");
        copy->load(nullptr, QVXContentReader::allParts);
        EXPECT_TRUE(copy->findElement(u"front-door"));
        library->unload(false);
        library->load(nullptr, QVXContentReader::allParts); // still from the first package
        EXPECT_TRUE(library->findElement(u"front-door"));
    }
}

// Objects that refer to each other may be deleted in any order. Sanitizers find double deletion and use after deletion.
TEST(Ownership, objectsCanBeDeletedInAnyOrder)
{
    const TempFolder folder;
    const auto path = folder / "package";
    writeHouse(false, folder / "first");
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"a section that is deleted before its package is written",
            [&] {
                auto reader = std::make_unique<QVXPackageReader>(fileOf(folder / "first"), QVXString());
                const auto writer = writerOf(false, path);
                writer->addSection(&firstSheetOf(*reader));
                reader = nullptr;
                EXPECT_EQ(messageOf<QVXIllegalStateException>([&] { write(*writer); }),
                    u"A section was deleted before the package was written");
            }},
        {"a content manager that is deleted while a writer and a section use it",
            [&] {
                const auto writer = writerOf(false, path);
                auto manager = std::make_unique<QVXContentManager>();
                writer->attachContentManager(manager.get(), false);
                const auto section = sheet(1);
                section->setContentManager(manager.get());
                manager = nullptr;
                EXPECT_EQ(writer->getContentManager(), nullptr);
                EXPECT_EQ(section->contentManager(), nullptr);
            }},
        {"a section in two writers",
            [&] {
                QVXPackageReader reader(fileOf(folder / "first"), {});
                QVXSection& section = firstSheetOf(reader);
                auto first = writerOf(false, path), second = writerOf(false, path);
                first->addSection(&section);
                second->addSection(&section);
                EXPECT_EQ(section.contentManager(), second->getContentManager());
                first = nullptr;
                EXPECT_EQ(section.contentManager(), second->getContentManager());
                second = nullptr;
                EXPECT_EQ(section.contentManager(), reader.getManifest()->contentManager());
            }},
        {"a sheet that is also the proxy for other sections",
            [&] {
                QVXXPackageWriter writer(fileOf(path), {});
                QVXSection* const both = sheet(1).release();
                writer.addSection(both);
                writer.addProxyGraphicsSection(both, 0, true);
                write(writer);
                EXPECT_EQ(QVXPackageReader(fileOf(path), {}).getManifest()->sections().size(), 1u);
            }},
        {"a property set in two sections",
            [] {
                auto first = sheet(1), second = sheet(2);
                auto* const set = new QVXPropertySet;
                for (QVXPropertyContainer* const section : {first.get(), first.get(), second.get()})
                    section->addPropertyContainer(set);
                EXPECT_EQ(set->owner(), static_cast<QVXPropertyContainer*>(second.get()));
                EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&] { set->copyProperties(*second, true, false); }),
                    u"A property set cannot be below itself");
                std::vector<QVXPropertyContainer*> referenced;
                first->getReferencedPropertyContainers(referenced);
                EXPECT_EQ(referenced, std::vector<QVXPropertyContainer*>{set});
                second = nullptr;
                referenced.clear();
                first->getReferencedPropertyContainers(referenced);
                EXPECT_TRUE(referenced.empty());
            }},
        {"a shared property set and an entity that belong to another library",
            [] {
                QVXContentManager manager;
                QVXContent &house = *manager.addContent(u"house"), &catalogue = *manager.addContent(u"catalogue");
                QVXPropertySet* const shared = house.addSharedPropertySet({}, {});
                QVXEntity* const door = catalogue.addEntity(u"door");
                EXPECT_THROW(house.addClass({})->addPropertySet(shared), QVXInvalidArgumentException);
                EXPECT_THROW(sheet(1)->addPropertyContainer(shared), QVXInvalidArgumentException);
                EXPECT_THROW(house.addObject(door, nullptr, u"front"), QVXInvalidArgumentException);
            }},
        {"objects that are added twice",
            [&] {
                QVXGraphicResource graphics({}, roles::graphics2d, mimes::fixedPage, {});
                auto* const system = new QVXCoordinateSystem;
                auto* const relationship = new QVXResourceRelationship(&graphics, u"type");
                QVXInputStream* const stream = streamOf("x");
                const auto writer = writerOf(true, path);
                auto* const interface = new QVXInterface(u"a", u"b", u"c");
                XPSPackage package;
                auto* const sequence = new XPSFixedDocumentSequence;
                for (int i = 0; i < 2; ++i) {
                    graphics.addCoordinateSystem(system);
                    graphics.addRelationship(relationship);
                    graphics.setInputStream(stream, 1);
                    writer->addInterface(interface);
                    EXPECT_EQ(package.setFixedDocumentSequence(sequence), nullptr);
                }
                EXPECT_EQ(graphics.coordinateSystems.size(), 1u);
                EXPECT_EQ(readAll(graphics.getInputStream()), "x");
            }},
        {"parts that own other parts, or are deleted",
            [] {
                struct Owner : OPCPart {
                    std::unique_ptr<OPCPart> other = std::make_unique<OPCPart>();
                    ~Owner() override { other = nullptr; }
                };
                OPCPackage package;
                auto* const part = new Owner;
                part->setName(u"a");
                part->other->setName(u"b");
                package.addPart(part->other.get(), u"text/plain", false);
                package.addPart(part, u"text/plain", false);
                package.addPart(part, u"text/plain", true);
                {
                    OPCPart gone;
                    package.setThumbnail(&gone);
                }
                EXPECT_EQ(package.relationshipCount(), 1u)
                    << "Only the relationship to the core properties must be left";
            }},
        {"an instance that is deleted",
            [] {
                QVXDefinedObject object(u"1");
                delete object.instance(u"7");
                EXPECT_EQ(object.getInstance(u"7"), nullptr);
            }},
    };
    for (const auto& [name, run] : cases) {
        SCOPED_TRACE(name);
        run();
    }
}

// Paths and merged libraries in one package must not affect the next package.
TEST(Ownership, aSectionCanBeWrittenToSeveralPackages)
{
    const TempFolder folder;
    writeHouse(false, folder / "first");
    QVXPackageReader reader(fileOf(folder / "first"), {});
    QVXSection& section = firstSheetOf(reader);
    for (const bool xps : {true, false, false, true}) {
        const auto writer = writerOf(xps, folder / "next");
        QVXSection* const second = sheet(2).release();
        second->removeResource(thumbnailOf(*second), true);
        second->addResource(thumbnailOf(section), false, true, true, nullptr);
        writer->addSection(&section);
        writer->addSection(second);
        writer->setContentMergeMode(1);
        write(*writer);
        QVXPackageReader next(fileOf(folder / "next"), {});
        for (QVXSection* const each : next.getManifest()->sections()) {
            each->readDescriptor(nullptr);
            EXPECT_EQ(readAll(thumbnailOf(*each)->getInputStream()), pixel);
            const std::vector<QVXString> contents = thumbnailOf(*each)->contentIDs();
            ASSERT_EQ(contents.size(), 1u);
            QVXContent* const library = next.getManifest()->contentManager()->getContent(contents[0]);
            ASSERT_TRUE(library);
            library->load(nullptr, QVXContentReader::allParts);
            EXPECT_TRUE(library->findElement(u"front-door"));
        }
        EXPECT_EQ(thumbnailOf(section)->contentIDs(), std::vector<QVXString>{u"library"});
    }
}

TEST(Ownership, readingPresentationsDoesNotUndoChanges)
{
    const TempFolder folder;
    const auto resourceOf = [](QVXSection& section) {
        return dynamic_cast<QVXContentPresentationResource*>(
            section.findResourcesByRole(roles::contentPresentation).get());
    };
    {
        const auto writer = writerOf(false, folder / "1");
        auto section = sheet(1);
        section->addResource(std::make_unique<QVXContentPresentationResource>(roles::contentPresentation))
            ->addPresentation(new QVXContentPresentation({}, u"old"), true);
        writer->addSection(section.release());
        write(*writer);
    }
    QVXPackageReader reader(fileOf(folder / "1"), {});
    QVXSection& section = firstSheetOf(reader);
    auto* const added = new QVXContentPresentation({}, u"old");
    resourceOf(section)->addPresentation(added, true);
    section.readContentPresentations();
    EXPECT_EQ(resourceOf(section)->presentations.all(), std::vector{added});
    section.readDescriptor(nullptr);
    section.readContentPresentations();
    ASSERT_EQ(resourceOf(section)->presentations.size(), 1u)
        << "Reading the descriptor again must restore the presentation";
    resourceOf(section)->removePresentation(resourceOf(section)->presentations.all()[0], true);
    const auto writer = writerOf(false, folder / "2");
    writer->addSection(&section);
    write(*writer);
    QVXPackageReader second(fileOf(folder / "2"), {});
    QVXSection& next = firstSheetOf(second);
    next.readContentPresentations();
    EXPECT_TRUE(resourceOf(next)->presentations.empty());

    // A new file replaces all presentations, and further ones are added to those of the file.
    const std::string file = "<ContentPresentation><Presentations><Presentation id=\"new\"/></Presentations>"
                             "</ContentPresentation>";
    for (int i = 0; i < 2; ++i) {
        resourceOf(next)->setInputStream(streamOf(file), file.size());
        EXPECT_EQ(readAll(resourceOf(next)->getInputStream()), file);
        resourceOf(next)->addPresentation(new QVXContentPresentation({}, u"more"), true);
        EXPECT_EQ(resourceOf(next)->presentations.size(), 2u);
    }
}

// A resource never returns to its old bytes, even if the new ones were written already and cannot be read again.
TEST(Ownership, replacedBytesNeverComeBack)
{
    const TempFolder folder;
    writeHouse(false, folder / "first");
    QVXPackageReader reader(fileOf(folder / "first"), {});
    QVXSection& section = firstSheetOf(reader);
    thumbnailOf(section)->setInputStream(streamOf("new"), 3);
    for (const bool again : {false, true}) {
        const auto writer = writerOf(false, folder / "second");
        writer->addSection(&section);
        if (again)
            EXPECT_THROW(write(*writer), QVXUnexpectedException);
        else
            write(*writer);
        QVXPackageReader second(fileOf(folder / "second"), {});
        EXPECT_EQ(readAll(thumbnailOf(firstSheetOf(second))->getInputStream()), "new");
    }
}
