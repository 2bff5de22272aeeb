// Copies sheets between packages of both formats. Nothing may get lost, and all references must still lead to the same
// targets, no matter which parts of a sheet were read before.
#include "FullSheet.h"

#include "qvx/package/Instance.h"
#include "qvx/presentation/PresentationResources.h"
#include "qvxcore/PackageFileDescriptor.h"
#include "qvxcore/Utf.h"

#include <gtest/gtest.h>

#include <random>
#include <sstream>

namespace {

// Describes the sheet and the resource that an address in a package refers to.
std::string targetOf(const QVXString& address, const QVXManifest& manifest)
{
    const std::string text = utf8(address);
    const std::size_t middle = text.find("&resource=");
    if (!text.starts_with("section=") || middle == text.npos) return text;
    const QVXSection* const section = manifest.findSection(text.substr(8, middle - 8).c_str());
    if (!section) return "no section";
    const QVXResource* const resource = section->findResourceByObjectID(QVXString(text.substr(middle + 10).c_str()));
    return utf8(section->title()) + (resource ? ", " + utf8(resource->title()) : ", nothing");
}

std::string describe(QVXSection& section, QVXManifest& manifest)
{
    std::ostringstream all;
    all << utf8(section.type()) << ' ' << utf8(section.title()) << ' ' << utf8(section.label()) << '\n';
    if (const auto* const sheet = dynamic_cast<QVXFolioSection*>(&section))
        all << "paper " << (sheet->paper() ? sheet->paper()->width : 0) << '\n';
    const QVXResource* const icon = section.findResourceByObjectID(section.labelIconResourceID());
    all << (icon ? utf8(icon->title()) : "no icon") << '\n';
    if (const QVXProperty* const scale = section.findProperty(u"Scale", {})) all << utf8(scale->value()) << '\n';
    for (QVXResource* const resource : section.resourcesByRole()) {
        if (resource->role() == roles::descriptor) continue;
        const bool isDocument = resource->mime() == mimes::xml; // not compared, since its ids may change
        const std::string bytes = readAll(resource->getInputStream());
        all << utf8(resource->role()) << ", " << utf8(resource->title()) << ": " << (isDocument ? "" : bytes)
            << (resource->size() == bytes.size() ? "" : " of another size");
        if (const QVXProperty* const scan = resource->findProperty(u"Scan", {}))
            all << ", scan " << utf8(scan->value());
        for (const QVXResourceRelationship* const relationship : resource->relationships()) {
            const QVXResource* const target = section.findResourceByObjectID(relationship->resourceID());
            all << ", needs " << (target ? utf8(target->title()) : "nothing");
        }
        if (const auto* const graphic = dynamic_cast<QVXGraphicResource*>(resource)) {
            all << ", scaled by " << graphic->transform[0];
            for (const QVXCoordinateSystem* const system : graphic->coordinateSystems)
                all << ", in " << utf8(system->name);
        }
        if (const auto* const font = dynamic_cast<QVXFontResource*>(resource))
            all << ", font " << utf8(font->canonicalName);
        all << '\n';
        if (resource->role() == roles::contentDefinition) {
            const QVXContent* const library = section.getContentDefinition(resource, nullptr, true);
            library->all<QVXInstance>().each([&](const QVXInstance& instance) {
                // Skips the instances of other sheets.
                if (utf8(section.title()) != "Sheet " + std::to_string(instance.node % 100)) return;
                all << "shows " << utf8(instance.renderable->findProperty(u"Width", {}, false)->value()) << " at "
                    << instance.node << '\n';
            });
        }
    }
    section.readContentPresentations();
    for (QVXResource* const resource : section.resourcesByRole()) {
        const auto* const presentations = dynamic_cast<QVXContentPresentationResource*>(resource);
        if (!presentations) continue;
        presentations->eachNode([&](const QVXContentPresentationNode& node) {
            const auto& reference = dynamic_cast<const QVXContentPresentationReferenceNode&>(node);
            QVXContent* const library = manifest.contentManager()->getContent(presentations->contentIDs().at(0));
            if (library) library->load(nullptr, QVXContentReader::allParts);
            QVXContentElement* const shown =
                library ? library->findElement(reference.contentElementRefs().view()) : nullptr;
            all << utf8(presentations->presentations.all()[0]->label()) << " leads to "
                << (shown ? utf8(shown->findProperty(u"Width", {}, false)->value()) : "nothing") << " and "
                << targetOf(reference.resourceURI(), manifest) << '\n';
        });
    }
    return all.str();
}

QVXResource* definitionOf(QVXSection& section)
{
    section.readDescriptor(nullptr);
    return section.findResourcesByRole(roles::contentDefinition).get();
}

// Describes all sheets of a package, by title.
std::map<std::string, std::string> sheetsIn(const std::string& path)
{
    QVXPackageReader reader(fileOf(path), {});
    QVXManifest& manifest = *reader.getManifest();
    std::map<std::string, std::string> sheets;
    for (QVXSection* const section : manifest.sections())
        section->readDescriptor(nullptr);
    for (QVXSection* const section : manifest.sections())
        sheets[utf8(section->title())] = describe(*section, manifest);
    return sheets;
}

}

TEST(CopiedSheets, keepAllContentsAndReferences)
{
    struct : QVXContentResourceReader {
        QVXInstance* provideInstance(QVXInstance* instance, const QVXString&, const QVXString&) override
        {
            if (instance->node < 100) return instance;
            delete instance;
            return nullptr;
        }
    } someInstances;
    const TempFolder folder;
    std::map<std::string, std::string> expected;
    std::vector<std::string> packages;
    for (const int number : {1, 2, 3, 4}) {
        packages.push_back(folder / std::to_string(number));
        const auto writer = writerOf(number % 2, packages.back());
        auto* const shared = new QVXFolioGlobalSection(u"Shared", u"For all sheets", nullptr);
        auto* const root = new QVXBookmark;
        shared->provideBookmark(root);
        writer->addSection(shared);
        for (const int each : {number, number + 4}) {
            QVXSection* const section = fullSheet(*writer, each);
            QVXResource& presentations = *section->findResourcesByRole(roles::contentPresentation).get();
            if (each == 1) presentations.setInputStream(presentations.getInputStream(), 0); // a new file
            writer->addSection(section);
            QVXString address(u"section=");
            address.append(section->name());
            root->children.push_back(std::make_unique<QVXBookmark>(section->title(), address));
        }
        write(*writer);
        expected.merge(sheetsIn(packages.back()));
    }
    ASSERT_EQ(expected.size(), 8u);
    for (int seed = 0; seed < 20; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        const auto coin = [&] { return random() % 2 == 0; };
        std::vector<std::unique_ptr<QVXPackageReader>> readers;
        const auto writer = writerOf(coin(), folder / "next");
        if (coin()) writer->setContentMergeMode(0);
        std::set<std::string> titles;
        for (int i = 0; i < 3; ++i) {
            const std::string& path = packages[random() % packages.size()];
            readers.push_back(std::make_unique<QVXPackageReader>(fileOf(path), QVXString()));
            QVXManifest& manifest = *readers.back()->getManifest();
            for (QVXSection* const section : manifest.sections()) {
                if (titles.contains(utf8(section->title())) || random() % 3 == 0) continue;
                titles.insert(utf8(section->title()));
                if (coin()) section->readDescriptor(nullptr);
                if (coin()) section->readContentPresentations();
                QVXResource& presentations = *section->findResourcesByRole(roles::contentPresentation).get();
                if (coin()) presentations.setInputStream(presentations.getInputStream(), 0); // a new file
                if (coin()) manifest.contentManager()->getContent({})->load(nullptr, 1 << random() % 3);
                if (coin()) section->getContentDefinition(definitionOf(*section), &someInstances, true);
                if (random() % 4 == 0) definitionOf(*section)->setObjectID(QVXUUID().next(true));
                writer->addSection(section);
                if (random() % 4 == 0) section->readDescriptor(nullptr);
            }
        }
        if (titles.empty()) continue;
        write(*writer);
        const std::map<std::string, std::string> found = sheetsIn(folder / "next");
        EXPECT_EQ(found.size(), titles.size());
        for (const auto& [title, sheet] : found)
            EXPECT_EQ(sheet, expected[title]);
        if (HasFailure()) break;
        std::filesystem::rename(folder / "next", packages.emplace_back(folder / ("n" + std::to_string(seed))));
    }
}

namespace {

// Writes a section to a new package, and reads it back.
struct CopiedSection {
    CopiedSection(bool xps, const std::string& path, QVXSection* section, const char16_t* password = u"")
        : reader(fileOf(path), password)
    {
        const auto writer = writerOf(xps, path, password);
        writer->addInterface(new QVXInterface(u"viewer", {}, u"1"));
        writer->addSection(section);
        write(*writer);
        this->section = reader.getManifest()->sections().at(0);
        if (dynamic_cast<QVXSectionDescriptorReader*>(this->section)) this->section->readDescriptor(nullptr);
    }
    QVXResource* resource(const char16_t* role) { return section->findResourcesByRole(role).get(); }

    QVXPackageReader reader;
    QVXSection* section;
};

}

// Changes that are made before a sheet is read must survive, and its package must stay readable.
TEST(CopiedSheets, keepChangesMadeBeforeReading)
{
    const TempFolder folder;
    for (const int variant : {0, 1, 2, 3}) {
        const bool fromXps = variant & 1, toXps = variant & 2;
        SCOPED_TRACE("from " + formatName(fromXps) + " to " + formatName(toXps));
        {
            const auto writer = writerOf(fromXps, folder / "1");
            QVXSection* const full = fullSheet(*writer, 1);
            full->findResourcesByRole(roles::graphics2d).get()->setInputStream(streamOf("<Path Tag=\"m\u00B2\"/>"), 0);
            full->setLabelIconResource(nullptr);
            writer->addSection(full);
            write(*writer);
        }
        QVXPackageReader reader(fileOf(folder / "1"), {});
        QVXSection& section = *reader.getManifest()->sections().at(0);
        const auto first = [&](const char16_t* role) { return section.findResourcesByRole(role).get(); };
        section.setTitle(u"Mine");
        section.setLabelIconResource(first(roles::icon));
        section.QVXPropertyContainer::addProperty(u"Scale", u"1:50", {}, {}, {});
        QVXResource* const thumbnail = first(roles::thumbnail);
        thumbnail->setInputStream(streamOf("new"), 3);
        thumbnail->setTitle(u"New");
        section.removeResource(first(roles::font), true);
        auto* const moved = dynamic_cast<QVXContentPresentationResource*>(first(roles::contentPresentation));
        ASSERT_TRUE(moved);
        const bool isRemovedFirst = fromXps; // or after it was added to the other section
        if (isRemovedFirst) section.removeResource(moved, false);
        QVXSection* const other = sheet(2).release();
        other->addResource(moved, true, true, true, nullptr);
        ASSERT_EQ(moved->contentIDs().size(), 1u);
        if (!isRemovedFirst) section.removeResource(moved, false);
        const QVXString library = moved->contentIDs().at(0);
        CopiedSection second(toXps, folder / "2", other);
        second.section->readContentPresentations();
        EXPECT_TRUE(second.reader.getManifest()->contentManager()->getContent(library));

        CopiedSection next(toXps, folder / "3", &section);
        EXPECT_EQ(next.section->title(), u"Mine");
        EXPECT_EQ(next.section->labelIconResourceID(), next.resource(roles::icon)->objectID());
        EXPECT_EQ(next.section->findProperty(u"Scale", {})->value(), u"1:50");
        EXPECT_EQ(dynamic_cast<QVXFolioSection&>(*next.section).paper()->width, 4);
        EXPECT_EQ(readAll(next.resource(roles::thumbnail)->getInputStream()), "new");
        EXPECT_EQ(next.resource(roles::thumbnail)->title(), u"New");
        if (!toXps) {
            QVXResource* const graphics = next.resource(roles::graphics2d);
            const std::uint64_t size = graphics->size();
            EXPECT_EQ(size, readAll(graphics->getInputStream()).size());
        }
        EXPECT_FALSE(next.section->findResourcesByRole(roles::font).valid());
        EXPECT_FALSE(next.section->findResourcesByRole(roles::contentPresentation).valid());
        section.readDescriptor(nullptr); // must not undo the changes
        EXPECT_EQ(section.title(), u"Mine");
        section.setPlotOrder(7);
        section.readDescriptor(nullptr);
        EXPECT_EQ(section.plotOrder(), 7);
        EXPECT_EQ(readAll(first(roles::font)->getInputStream()), "letters 1")
            << "Reading the descriptor again must restore a removed resource";

        QVXPackageReader again(fileOf(folder / "1"), {});
        QVXSection& same = *again.getManifest()->sections().at(0);
        QVXResource* const definition =
            same.removeResource(same.findResourcesByRole(roles::contentDefinition).get(), false);
        auto* const model = new QVXOrbisSection(u"Model", {}, 0, {});
        model->addResource(definition, true, true, true, nullptr);
        QVXContent* const doors = model->getContentDefinition(definition, nullptr, true);
        doors->addInstance(definition->objectID(), doors->all<QVXObject>().find(u"first"), 7);
        CopiedSection shown(toXps, folder / "5", model);
        EXPECT_EQ(shown.section->getContentDefinition(shown.resource(roles::contentDefinition), nullptr, true)
                      ->all<QVXInstance>()
                      .size(),
            3u);
        QVXPackageReader last(fileOf(folder / "1"), {});
        auto& stripped = dynamic_cast<QVXFolioSection&>(*last.getManifest()->sections().at(0));
        QVXResource* const image = stripped.findResourcesByRole(roles::rasterOverlay).get();
        stripped.setLabel({});
        stripped.setPaper(nullptr);
        stripped.removeProperty(stripped.addProperty(u"Scale", u"1:50", {}, {}, {}), true);
        image->removeProperty(image->addProperty(u"Scan", u"2", {}, {}, {}), true);
        CopiedSection rest(toXps, folder / "4", &stripped);
        EXPECT_EQ(rest.section->label(), u"");
        EXPECT_FALSE(dynamic_cast<QVXFolioSection&>(*rest.section).paper());
        EXPECT_FALSE(rest.section->findProperty(u"Scale", {}));
        EXPECT_FALSE(rest.resource(roles::rasterOverlay)->findProperty(u"Scan", {}));
    }
}

TEST(CopiedSheets, referencesFollowChangedIds)
{
    const TempFolder folder;
    for (int variant = 0; variant < 8; ++variant) {
        const bool fromXps = variant & 1, toXps = variant & 2, keepsName = variant & 4;
        SCOPED_TRACE("variant " + std::to_string(variant));
        {
            const auto writer = writerOf(fromXps, folder / "1");
            writer->addSection(fullSheet(*writer, 1));
            write(*writer);
        }
        QVXPackageReader reader(fileOf(folder / "1"), {});
        QVXContent& library = *reader.getManifest()->contentManager()->getContent({});
        library.load(nullptr, QVXContentReader::entitiesPart);
        if (variant == 3)
            library.complete(); // the entity keeps the old id of the object
        else
            library.all<QVXEntity>().find(u"first")->setId(u"oak"); // the unread objects refer to the old id
        library.all<QVXObject>().find(u"first")->setId(u"front");
        QVXSection& sheet = *reader.getManifest()->sections().at(0);
        sheet.readDescriptor(nullptr);
        sheet.findResourcesByRole(roles::icon).get()->setObjectID(u"sign");
        sheet.setBehavior({.renameOnPublish = !keepsName});
        if (keepsName) sheet.getContentDefinition(definitionOf(sheet), nullptr, true);
        for (const char* const time : {"first", "second"})
            EXPECT_NE(readAll(sheet.findResourcesByRole(roles::contentDefinition).get()->getInputStream())
                          .find("renderableRef=\"front\""),
                std::string::npos)
                << time;
        CopiedSection next(toXps, folder / "2", reader.getManifest()->sections().at(0));
        const QVXContent& shown =
            *next.section->getContentDefinition(next.resource(roles::contentDefinition), nullptr, true);
        EXPECT_EQ(shown.all<QVXInstance>().totalSize(), 2u);
        shown.all<QVXInstance>().each([](const QVXInstance& instance) {
            EXPECT_EQ(instance.renderable->id(), u"front");
            EXPECT_TRUE(instance.renderable->findProperty(u"Width", {}, false));
        });
        const std::string all = describe(*next.section, *next.reader.getManifest());
        EXPECT_NE(all.find(", needs icon,"), std::string::npos) << all;
        EXPECT_NE(all.find(" leads to 81 and Sheet 1, icon\n"), std::string::npos) << all;
    }
}

TEST(CopiedSheets, presentationsOfThePackageFollowChangedIds)
{
    const TempFolder folder;
    for (const int variant : {0, 1, 2, 3}) {
        const bool fromXps = variant & 1, toXps = variant & 2;
        SCOPED_TRACE("from " + formatName(fromXps) + " to " + formatName(toXps));
        {
            const auto writer = writerOf(fromXps, folder / "1");
            writer->addSection(fullSheet(*writer, 1));
            writer->addSection(fullSheet(*writer, 5));
            auto* const presentation = new QVXContentPresentation;
            auto* const view = new QVXContentPresentationView;
            auto* const node = new QVXContentPresentationReferenceNode;
            writer->addPresentation(presentation);
            presentation->addView(view);
            view->addNode(node);
            node->parseAttributeList(std::array{"contentElementRefs", "second first", (const char*)nullptr}.data());
            write(*writer);
        }
        QVXPackageReader reader(fileOf(folder / "1"), {});
        QVXManifest& manifest = *reader.getManifest();
        QVXContent& library = *manifest.contentManager()->getContent({});
        library.complete();
        library.all<QVXObject>().find(u"first")->setId(u"front");
        library.all<QVXEntity>().find(u"first")->setId(u"oak");
        library.all<QVXObject>().find(u"second")->setId(u"first"); // an id that another object had
        const auto writer = writerOf(toXps, folder / "2");
        writer->addSection(manifest.sections().at(0));
        writer->addPresentation(manifest.presentations()->presentations.last(), false);
        write(*writer);
        QVXPackageReader next(fileOf(folder / "2"), {});
        next.getManifest()->presentations()->eachNode([](const QVXContentPresentationNode& node) {
            EXPECT_EQ(
                dynamic_cast<const QVXContentPresentationReferenceNode&>(node).contentElementRefs(), u"first front");
        });
    }
}

TEST(CopiedSheets, resourcesWithNewBytesKeepTheirTitleAndProperties)
{
    const TempFolder folder;
    {
        const auto writer = writerOf(false, folder / "1");
        auto section = sheet(1);
        section->findResourcesByRole(roles::thumbnail).get()->addProperty(u"Scan", u"1", {}, {}, {});
        writer->addSection(section.release());
        write(*writer);
    }
    for (const bool isTakenOut : {false, true}) {
        QVXPackageReader reader(fileOf(folder / "1"), {});
        QVXSection& from = *reader.getManifest()->sections().at(0);
        QVXResource* const moved = from.findResourcesByRole(roles::thumbnail).get();
        moved->setInputStream(streamOf("new"), 3);
        if (isTakenOut) from.removeResource(moved, false);
        auto* const to = new QVXDataSection(u"Notes", {}, nullptr);
        to->addResource(moved, true, true, true, nullptr);
        CopiedSection next(false, folder / "2", to);
        QVXResource* const there = next.resource(roles::thumbnail);
        EXPECT_EQ(there->title(), u"<&>");
        EXPECT_TRUE(there->findProperty(u"Scan", {}));
        EXPECT_EQ(readAll(there->getInputStream()), "new");
    }
}

TEST(CopiedSheets, instancesCanBeReplaced)
{
    const TempFolder folder;
    {
        const auto writer = writerOf(false, folder / "1");
        writer->addSection(fullSheet(*writer, 1));
        write(*writer);
    }
    const std::string instances = "<SectionContent><Instances><Instance id=\"i\" renderableRef=\"first\" node=\"7\"/>"
                                  "</Instances></SectionContent>";
    for (const int variant : {0, 1, 2, 3}) {
        const bool isTakenOut = variant & 1, isRead = variant & 2;
        QVXPackageReader reader(fileOf(folder / "1"), {});
        QVXSection* section = reader.getManifest()->sections().at(0);
        if (isRead) section->getContentDefinition(definitionOf(*section), nullptr, true);
        QVXResource* const definition = section->findResourcesByRole(roles::contentDefinition).get();
        definition->setInputStream(streamOf(instances), instances.size());
        if (isTakenOut) {
            section->removeResource(definition, false);
            section = sheet(2).release();
            section->addResource(std::unique_ptr<QVXResource>(definition));
        }
        CopiedSection next(false, folder / "2", section);
        EXPECT_EQ(readAll(next.resource(roles::contentDefinition)->getInputStream()), instances);

        // Further instances are added to the new ones.
        next.resource(roles::contentDefinition)->setInputStream(streamOf(instances), instances.size());
        QVXContent& library = *next.reader.getManifest()->contentManager()->getContent({});
        library.complete();
        library.addInstance(
            next.resource(roles::contentDefinition)->objectID(), library.all<QVXObject>().find(u"first"), 8);
        CopiedSection last(false, folder / "3", next.section);
        const std::string all = readAll(last.resource(roles::contentDefinition)->getInputStream());
        EXPECT_NE(all.find("node=\"7\""), all.npos);
        EXPECT_NE(all.find("node=\"8\""), all.npos);
    }
}

TEST(CopiedSheets, newInstancesFollowChangedIds)
{
    const TempFolder folder;
    {
        const auto writer = writerOf(false, folder / "1");
        writer->addSection(fullSheet(*writer, 1));
        writer->addSection(fullSheet(*writer, 5));
        write(*writer);
    }
    struct : QVXContentResourceReader {
        QVXInstance* provideInstance(QVXInstance* instance, const QVXString&, const QVXString&) override
        {
            delete instance;
            return nullptr;
        }
    } dropAll;
    const std::string instances = "<SectionContent><Instances><Instance id=\"i\" renderableRef=\"first\" node=\"7\"/>"
                                  "</Instances></SectionContent>";
    enum Renaming { none, before, after };
    for (const Renaming renaming : {none, before, after})
        for (const bool isFiltered : {false, true}) {
            SCOPED_TRACE("renaming " + std::to_string(renaming) + ", filtered " + std::to_string(isFiltered));
            QVXPackageReader reader(fileOf(folder / "1"), {});
            QVXSection& section = *reader.getManifest()->sections().at(0);
            QVXResource* const definition = definitionOf(section);
            QVXContent& library = *reader.getManifest()->contentManager()->getContent({});
            const auto passIdOn = [&] {
                library.complete();
                library.all<QVXObject>().find(u"first")->setId(u"front");
                library.all<QVXObject>().find(u"second")->setId(u"first");
            };
            if (renaming == before) passIdOn();
            definition->setInputStream(streamOf(instances), instances.size());
            if (renaming == after) passIdOn();
            if (isFiltered) section.getContentDefinition(definition, &dropAll, true);
            CopiedSection next(false, folder / "2", &section);
            const std::string written = readAll(next.resource(roles::contentDefinition)->getInputStream());
            const std::string id = renaming == after ? "front" : "first";
            EXPECT_NE(written.find("renderableRef=\"" + id + "\" node=\"7\""), written.npos) << written;
        }
}

TEST(CopiedSheets, librariesWithEqualIdsAreNotMixedUp)
{
    const TempFolder folder;
    {
        const auto writer = writerOf(false, folder / "1");
        writer->addSection(fullSheet(*writer, 1));
        write(*writer);
    }
    QVXPackageReader reader(fileOf(folder / "1"), {});
    const auto writer = writerOf(false, folder / "2");
    writer->addSection(reader.getManifest()->sections().at(0));
    writer->addSection(fullSheet(*writer, 5));
    write(*writer);
    for (const auto& [title, sheet] : sheetsIn(folder / "2"))
        EXPECT_NE(sheet.find("shows 8" + title.substr(6) + " at "), sheet.npos) << sheet;

    QVXContentManager own; // owns the library of two sheets
    QVXContent* const library = own.addContent(u"library");
    library->addEntity(u"own");
    const auto next = writerOf(false, folder / "3");
    next->addSection(reader.getManifest()->sections().at(0));
    for (const int number : {2, 3}) {
        auto section = sheet(number);
        section->addResource(std::make_unique<QVXSectionContentResource>(library));
        next->addSection(section.release());
    }
    write(*next);
    QVXPackageReader last(fileOf(folder / "3"), {});
    for (QVXSection* const section : last.getManifest()->sections())
        EXPECT_EQ(section->getContentDefinition(definitionOf(*section), nullptr, true)->findElement(u"own") != nullptr,
            section != last.getManifest()->sections().at(0));
}

TEST(CopiedSheets, resourcesKeepTheirLibraryWhenThePackageIsClosed)
{
    const TempFolder folder;
    {
        const auto writer = writerOf(false, folder / "1");
        for (const int number : {1, 5})
            writer->addSection(fullSheet(*writer, number));
        write(*writer);
    }
    for (const int gone : {0, 1}) {
        std::unique_ptr<QVXSection> taken[] = {sheet(1), sheet(2)};
        {
            QVXPackageReader reader(fileOf(folder / "1"), {});
            for (const std::size_t i : {0, 1}) {
                QVXSection& section = *reader.getManifest()->sections().at(i);
                QVXResource* const definition = section.removeResource(definitionOf(section), false);
                taken[i]->addResource(definition, true, true, true, nullptr);
            }
        }
        taken[gone].reset();
        CopiedSection next(false, folder / "2", taken[1 - gone].release());
        const QVXContent* const library =
            next.section->getContentDefinition(next.resource(roles::contentDefinition), nullptr, true);
        EXPECT_TRUE(library->findElement(u"first"));
    }

    std::unique_ptr<QVXSection> taken = sheet(1);
    {
        QVXPackageReader reader(fileOf(folder / "1"), {});
        QVXSection& section = *reader.getManifest()->sections().at(0);
        section.readDescriptor(nullptr);
        QVXResource* const presentations = section.findResourcesByRole(roles::contentPresentation).get();
        taken->addResource(std::unique_ptr<QVXResource>(section.removeResource(presentations, false)));
    }
    CopiedSection next(false, folder / "2", taken.release());
    QVXContent* const library = next.reader.getManifest()->contentManager()->getContent({});
    ASSERT_TRUE(library);
    library->complete();
    EXPECT_TRUE(library->findElement(u"first"));
}

TEST(CopiedSheets, twoVersionsOfASheetAreNotMixedUp)
{
    const TempFolder folder;
    {
        const auto writer = writerOf(false, folder / "1");
        QVXSection* const full = fullSheet(*writer, 1);
        full->findResourcesByRole(roles::graphics2d)
            .get()
            ->addRelationship(full->findResourcesByRole(roles::contentDefinition).get(), u"shows");
        writer->addSection(full);
        write(*writer);
    }
    QVXPackageReader before(fileOf(folder / "1"), {}), now(fileOf(folder / "1"), {});
    QVXSection& changed = *now.getManifest()->sections().at(0);
    QVXResource* const definition = definitionOf(changed);
    QVXContent* const library = changed.getContentDefinition(definition, nullptr, true);
    const QVXString id = definition->objectID();
    library->addInstance(id, library->all<QVXObject>().find(u"first"), 7);
    {
        QVX6PackageWriter writer(fileOf(folder / "2"), {});
        for (QVXPackageReader* const reader : {&before, &now})
            writer.addSection(reader->getManifest()->sections().at(0));
        writer.setContentMergeMode(1);
        write(writer);
    }
    EXPECT_EQ(definition->objectID(), id);
    QVXPackageReader both(fileOf(folder / "2"), {});
    for (const std::size_t instances : {2, 3}) {
        QVXSection& section = *both.getManifest()->sections().at(instances - 2);
        QVXResource* const placed = definitionOf(section);
        section.getContentDefinition(placed, nullptr, true);
        const std::string document = readAll(placed->getInputStream());
        std::size_t found = 0;
        for (std::size_t at = 0; (at = document.find("<qvx:Instance ", at)) != document.npos; ++at)
            ++found;
        EXPECT_EQ(found, instances);
        EXPECT_NE(describe(section, *both.getManifest()).find(", needs ,"), std::string::npos);
    }
}

TEST(CopiedSheets, keepPresentationsOfOtherPrograms)
{
    const TempFolder folder;
    const std::string link = "<View id=\"v\"><Nodes><ReferenceNode id=\"n\" resourceURI=\"section=x\"/></Nodes></View>",
                      broken = "<View id=\"w\"><PropertyReference id=\"nameless\"/></View>";
    for (const std::string space : {"", " xmlns=\"QVX-ContentPresentation:1.0\"", " xmlns=\"urn:others\""})
        for (const std::string& view : {link, link + broken})
            for (const bool isRead : {false, true}) {
                SCOPED_TRACE(space + view);
                auto* const section = sheet(1).release();
                addFile(*section,
                    isRead ? new QVXResource({}, roles::contentPresentation, mimes::xml, {})
                           : new QVXContentPresentationResource(roles::contentPresentation),
                    "<ContentPresentation" + space + " version=\"1.0\"><Presentations><Presentation id=\"a\"/>" +
                        "<Presentation id=\"b\"><Views>" + view +
                        "</Views></Presentation></Presentations></ContentPresentation>");
                CopiedSection first(false, folder / "1", section);
                EXPECT_TRUE(dynamic_cast<QVXContentPresentationResource*>(first.resource(roles::contentPresentation)));
                try {
                    if (isRead) first.section->readContentPresentations();
                } catch (const QVXException&) { // must not prevent writing the package
                }
                CopiedSection next(false, folder / "2", first.section);
                const std::string document = readAll(next.resource(roles::contentPresentation)->getInputStream());
                for (const char* const id : {"<Presentation id=\"a\"", "<Presentation id=\"b\""})
                    EXPECT_NE(document.find(id), document.npos) << document;
            }
}

// The toolkit cannot read the descriptors of these sections, so it copies them unchanged, with the resources they list.
TEST(CopiedSheets, sectionsOfUnknownKindsAreCopiedUnchanged)
{
    const TempFolder folder;
    for (int variant = 0; variant < 16; ++variant) {
        const bool fromXps = variant & 1, toXps = variant & 2;
        SCOPED_TRACE("variant " + std::to_string(variant));
        auto* const mine = new QVXSection(u"mine", u"Mine", {}, 0, 0, {});
        addFile(*mine, new QVXResource(u"notes", roles::note, u"text/plain", {}), "bytes");
        mine->QVXPropertyContainer::addProperty(u"Scale", u"1:50", {}, {}, {});
        const char16_t *const password = variant & 4 ? u"secret" : u"",
                              *const newPassword = variant & 8 ? u"other" : u"";
        CopiedSection first(fromXps, folder / "1", mine, password);
        const auto descriptorOf = [](CopiedSection& copied) {
            return readAll(copied.resource(roles::descriptor)->getInputStream());
        };
        const std::string descriptor = descriptorOf(first);
        CopiedSection second(toXps, folder / "2", first.section, newPassword);
        // Only XPS packages mark protected parts, by their types.
        const bool wasProtected = fromXps && *password, isProtected = toXps && *newPassword;
        EXPECT_EQ(descriptorOf(second) == descriptor, wasProtected == isProtected);
        for (CopiedSection* const copied : {&first, &second}) {
            QVXDataSection reading({}, {}, &copied->reader);
            const std::unique_ptr<QVXInputStream> stream(copied->resource(roles::descriptor)->getInputStream());
            parseXMLStream(static_cast<QVXSectionDescriptorReader&>(reading), *stream);
            EXPECT_EQ(reading.findProperty(u"Scale", {})->value(), u"1:50");
            EXPECT_EQ(reading.title(), u"Mine");
            EXPECT_EQ(readAll(reading.findResourcesByRole(roles::note).get()->getInputStream()), "bytes");
        }
        EXPECT_EQ(readAll(second.resource(roles::note)->getInputStream()), "bytes");

        // Two sections may name the same entry, even with different slashes, and need a library that is merged.
        QVXPackageReader twin(fileOf(folder / "1"), password);
        QVXSection* const other = twin.getManifest()->sections().at(0);
        QVXResource* const changed = other->findResourcesByRole(roles::note).get();
        changed->setInputStream(streamOf("others"), 6);
        changed->addContentID(u"library");
        twin.getManifest()->contentManager()->addContent(u"library")->addEntity(u"door");
        {
            const auto writer = writerOf(!toXps, folder / "3");
            writer->addInterface(new QVXInterface(u"viewer", {}, u"1"));
            writer->addSection(second.section);
            writer->addSection(other);
            writer->setContentMergeMode(1);
            write(*writer);
        }
        QVXPackageReader both(fileOf(folder / "3"), {});
        std::string notes;
        for (const QVXSection* const section : both.getManifest()->sections())
            notes += readAll(section->findResourcesByRole(roles::note).get()->getInputStream());
        EXPECT_EQ(notes, "bytesothers");
    }
}

TEST(CopiedSheets, dangerousEntryNamesAreReplaced)
{
    const TempFolder folder;
    for (const std::string name : {"manifest.xml", "lib.content.xml", "\\lib.content.xml", "..\\..\\outside.xml",
             "_rels\\.rels", "[Content_Types].xml"}) {
        QVXPackageFileDescriptor archive(fileOf(folder / "1"), 9, 6, 20);
        archive.open();
        const auto add = [&](const std::string& entry, const std::string& bytes) {
            const std::unique_ptr<QVXOutputStream> stream(archive.zip(entry.c_str(), 9, {}, true));
            stream->write(bytes.data(), bytes.size());
        };
        add("manifest.xml",
            "<qvx:Manifest xmlns:qvx=\"QVX-Manifest:6.0\" version=\"6.0\" objectId=\"m\"><qvx:Contents>"
            "<qvx:Content href=\"lib.content.xml\" contentId=\"lib\"/><qvx:Content href=\"" +
                name +
                "\" contentId=\"more\"/></qvx:Contents><qvx:Sections>"
                "<qvx:Section type=\"thing\" name=\"thing\" title=\"Thing\"><qvx:Toc>"
                "<qvx:Resource role=\"descriptor\" mime=\"text/xml\" href=\"thing\\descriptor.xml\"/>"
                "<qvx:Resource role=\"note\" mime=\"text/xml\" href=\"" +
                name + "\"/></qvx:Toc></qvx:Section></qvx:Sections></qvx:Manifest>");
        add("thing\\descriptor.xml", "<x:Thing xmlns:x=\"urn:x\"/>");
        for (const std::string& entry : std::set<std::string>{name, "lib.content.xml"})
            if (entry != "manifest.xml") add(entry, "<qvx:Content xmlns:qvx=\"QVX-Content:1.0\" version=\"1.0\"/>");
        archive.close();
        for (const bool xps : {false, true}) {
            QVXPackageReader reader(fileOf(folder / "1"), {});
            const auto writer = writerOf(xps, folder / "2");
            writer->addInterface(new QVXInterface(u"viewer", {}, u"1"));
            writer->addSection(reader.getManifest()->sections().at(0));
            write(*writer);
            std::istringstream entries(outputOf("zipinfo -1 " + folder / "2"));
            std::set<std::string> known;
            for (std::string entry; std::getline(entries, entry);) {
                entry.erase(0, entry.find_first_not_of('\\')); // as readers do
                EXPECT_TRUE(known.insert(entry).second && entry.find("..") == entry.npos) << entry;
            }
            EXPECT_GE(known.size(), 4u) << "The manifest, the library, the descriptor and the note";
            if (xps) {
                EXPECT_EQ(errorsInXPS(folder / "2"), "") << name;
            }
        }
    }
}

TEST(CopiedSheets, linksFindTheRightSheetIfTwoHadTheSameName)
{
    const TempFolder folder;
    {
        QVX6PackageWriter writer(fileOf(folder / "1"), {});
        auto* const shared = new QVXFolioGlobalSection(u"Shared", {}, nullptr);
        shared->provideBookmark(new QVXBookmark);
        writer.addSection(shared);
        QVXSection* const section = fullSheet(writer, 1);
        writer.addSection(section);
        auto* const presentation = new QVXContentPresentation;
        auto* const view = new QVXContentPresentationView;
        auto* const node = new QVXContentPresentationReferenceNode;
        writer.addPresentation(presentation);
        presentation->addView(view);
        view->addNode(node);
        node->setResource(section->findResourcesByRole(roles::icon).get(), section);
        QVXString address(u"section=");
        address.append(section->name());
        const_cast<QVXBookmark*>(shared->bookmark())
            ->children.push_back(std::make_unique<QVXBookmark>(u"first", address));
        write(writer);
    }
    for (const bool keepsName : {false, true}) {
        QVXPackageReader first(fileOf(folder / "1"), {}), second(fileOf(folder / "1"), {});
        first.getManifest()->sections().at(0)->setBehavior({.renameOnPublish = !keepsName});
        {
            QVX6PackageWriter writer(fileOf(folder / "2"), {});
            for (QVXPackageReader* const reader : {&first, &second}) {
                writer.addSection(reader->getManifest()->sections().at(0));
                QVXContentPresentation* const shown = reader->getManifest()->presentations()->presentations.last();
                shown->setID(reader == &first ? u"First" : u"Sheet 1");
                writer.addPresentation(shown, false);
            }
            writer.addSection(first.getManifest()->globalSections().at(0));
            first.getManifest()->sections().at(0)->setTitle(u"First");
            write(writer);
        }
        QVXPackageReader reader(fileOf(folder / "2"), {});
        QVXManifest& manifest = *reader.getManifest();
        auto& shared = dynamic_cast<QVXGlobalSection&>(*manifest.globalSections().at(0));
        shared.readDescriptor(nullptr);
        QVXString address = shared.bookmark()->children.at(0)->href;
        address.append(u"&resource=");
        EXPECT_EQ(targetOf(address, manifest), "First, nothing");
        for (QVXSection* const section : manifest.sections()) {
            section->readDescriptor(nullptr);
            EXPECT_NE(
                describe(*section, manifest).find(" and " + utf8(section->title()) + ", icon\n"), std::string::npos);
        }
        for (const QVXContentPresentation* const shown : manifest.presentations()->presentations.all())
            QVXContentPresentationContainer::eachNode(*shown, [&](const QVXContentPresentationNode& node) {
                const auto& reference = dynamic_cast<const QVXContentPresentationReferenceNode&>(node);
                EXPECT_EQ(targetOf(reference.resourceURI(), manifest), utf8(shown->id()) + ", icon");
            });
    }
}

// Two states of a house have sheets of the same name. New presentations must lead to the sheets of their own package,
// and to elements of any library.
TEST(CopiedSheets, newPresentationsFindTheSheetsOfTheirPackage)
{
    const TempFolder folder;
    std::vector<std::unique_ptr<QVXPackageReader>> readers;
    QVX6PackageWriter writer(fileOf(folder / "all"), {});
    QVXEntity* const roof = writer.getContentManager()->addContent(u"new")->addEntity(u"roof");
    for (const int number : {1, 2}) {
        const std::string path = folder / std::to_string(number);
        {
            QVX6PackageWriter first(fileOf(path), {});
            QVXSection* const section = fullSheet(first, number);
            section->setName(u"plan");
            section->setBehavior({.renameOnPublish = false});
            first.addSection(section);
            first.addPresentation(new QVXContentPresentation);
            write(first);
        }
        QVXManifest& manifest =
            *readers.emplace_back(std::make_unique<QVXPackageReader>(fileOf(path), QVXString()))->getManifest();
        QVXSection* const section = manifest.sections().at(0);
        section->readDescriptor(nullptr);
        auto* const presentation = new QVXContentPresentation({}, section->title());
        auto* const view = new QVXContentPresentationView;
        auto* const node = new QVXContentPresentationReferenceNode;
        presentation->addView(view);
        view->addNode(node);
        node->setContentElement(roof);
        QVXString address(u"section=");
        address.append(section->name());
        address.append(u"&resource=");
        address.append(section->findResourcesByRole(roles::icon).get()->objectID());
        node->setResourceURI(address);
        manifest.presentations()->addPresentation(presentation, true);
        writer.addPresentation(presentation, false);
        writer.addSection(section);
    }
    roof->setId(u"top");
    write(writer);
    QVXPackageReader reader(fileOf(folder / "all"), {});
    QVXManifest& manifest = *reader.getManifest();
    for (QVXSection* const section : manifest.sections())
        section->readDescriptor(nullptr);
    ASSERT_EQ(manifest.presentations()->presentations.size(), 2u);
    for (const QVXContentPresentation* const shown : manifest.presentations()->presentations.all())
        QVXContentPresentationContainer::eachNode(*shown, [&](const QVXContentPresentationNode& node) {
            const auto& reference = dynamic_cast<const QVXContentPresentationReferenceNode&>(node);
            EXPECT_EQ(targetOf(reference.resourceURI(), manifest), utf8(shown->id()) + ", icon");
            EXPECT_EQ(reference.contentElementRefs(), u"top");
        });
}

TEST(CopiedSheets, linksToUnreadSheetsStayValid)
{
    const TempFolder folder;
    {
        QVX6PackageWriter writer(fileOf(folder / "1"), {});
        writer.addSection(fullSheet(writer, 1));
        write(writer);
    }
    QVXPackageReader first(fileOf(folder / "1"), {}), second(fileOf(folder / "1"), {});
    QVXSection *const from = first.getManifest()->sections().at(0), *const to = second.getManifest()->sections().at(0);
    to->setTitle(u"Second");
    from->readDescriptor(nullptr);
    from->readContentPresentations();
    dynamic_cast<QVXContentPresentationResource&>(*from->findResourcesByRole(roles::contentPresentation).get())
        .eachNode([&](QVXContentPresentationNode& node) {
            dynamic_cast<QVXContentPresentationReferenceNode&>(node).setResource(
                to->findResourcesByRole(roles::icon).get(), to);
        });
    QVX6PackageWriter writer(fileOf(folder / "2"), {});
    for (QVXSection* const section : {from, to})
        writer.addSection(section);
    write(writer);
    const std::string sheet = sheetsIn(folder / "2").at("Sheet 1");
    EXPECT_NE(sheet.find(" and Second, icon\n"), sheet.npos) << sheet;
}

TEST(CopiedSheets, unreadSheetsCanBeProxyPages)
{
    const TempFolder folder;
    {
        QVXXPackageWriter writer(fileOf(folder / "1"), {});
        writer.addSection(sheet(1).release());
        write(writer);
    }
    QVXPackageReader reader(fileOf(folder / "1"), {});
    QVXXPackageWriter writer(fileOf(folder / "2.xps"), {});
    writer.addSection(new QVXDataSection(u"Notes", {}, nullptr));
    writer.addProxyGraphicsSection(reader.getManifest()->sections().at(0), unsigned(Proxy::always), true);
    write(writer);
    const std::string shown = outputOf("mutool draw -F trace " + (folder / "2.xps")); // as an XPS viewer does
    EXPECT_NE(shown.find("mediabox=\"0 0 288 216\""), shown.npos) << shown;
}
