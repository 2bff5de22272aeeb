#include "ModelStream.h"
#include "Packages.h"

#include "MessageOf.h"
#include "WriteLimit.h"
#include "qvx/package/ContentManager.h"
#include "qvx/package/DefinedObject.h"
#include "qvx/package/ObjectDefinition.h"
#include "qvx/package/SpecialResources.h"
#include "qvx/presentation/PresentationResources.h"
#include "qvx/publisher/Model.h"
#include "qvx/publisher/PackagePublishers.h"
#include "qvx/publisher/PlotAndData.h"
#include "qvxcore/Utf.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <unistd.h>

namespace {

class TestFont : public QVXEmbeddedFontImpl {
public:
    void embed() override {}
    QVXInputStream* getInputStream() override { return streamOf("letters"); }
    const QVXString& getFaceName() override { return name_; }
    const QVXString& getLogfontName() override { return name_; }
    int getRequest() override { return 1; }
    int getPrivilege() override { return 2; }
    int getCharacterCode() override { return 1; }

private:
    const QVXString name_ = u"Letters";
};

// Adds a font, an image of each kind and one of an unknown kind, and a coordinate system.
void equip(QVXEquippedSection& section)
{
    const bool isSheet = dynamic_cast<QVXPlot*>(&section);
    section.embedFont(new QVXEmbeddedFont(std::make_unique<TestFont>()));
    QVXInputStream* const picture = streamOf(pixel); // shared by all images, and already read up to byte 8
    char head[8];
    picture->read(head, sizeof head);
    for (int kind = QVXImage::preview; kind <= QVXImage::rasterMarkup + 1; ++kind) {
        if (kind == QVXImage::rasterOverlay && !isSheet) continue; // models have no page to put it on
        auto* const texture = kind == QVXImage::texture ? new QVXTexture(u"image/png", picture, false) : nullptr;
        if (texture) texture->name = u"wood";
        QVXImage* const image = texture ? texture : new QVXImage(u"image/png", picture, kind == QVXImage::preview);
        image->kind = kind;
        image->width = 640;
        image->height = 480;
        image->colorDepth = 8;
        image->clip = {1, 2, 3, 4};
        section.addResource(image);
    }
    auto* const system = new QVXCoordinateSystem;
    system->name = u"site";
    section.addCoordinateSystem(system);
}

Q3DCamera cameraAt(float x)
{
    Q3DCamera camera;
    camera.position[0] = x;
    return camera;
}

// Something of each kind that a segment can hold.
void draw(QVXSegment& segment)
{
    TK_Color& color = segment.getColorHandler();
    color.set_geometry(q3dtk::Geometry::face);
    color.channels = TK_Color::has_gloss;
    color.gloss = 30;
    color.serialize(0);
    segment.getCameraHandler().serialize(0);
    segment.getLineHandler().serialize(0);
    TK_Text& text = segment.getTextHandler();
    ASSERT_TRUE(text.set_string(u"Push"));
    text.serialize(0);
    TK_Image& image = segment.getImageHandler();
    image.format = TK_Image::rgb;
    image.width = image.height = 1;
    ASSERT_TRUE(image.pixels.resize(3));
    image.serialize(0);
    const float points[] = {0, 0, 0, 1, 0, 0, 0, 0, 2};
    const int faces[] = {3, 0, 1, 2};
    TK_Shell& shell = segment.getShellHandler(false, false);
    ASSERT_EQ(shell.set_points(3, points), TK_Ok);
    ASSERT_EQ(shell.set_faces(4, faces), TK_Ok);
    shell.serialize(0);
}

constexpr int metres = 2;

// A wall with a door, and several chairs that share a segment of the library.
std::unique_ptr<QVXModel> house(const char16_t* title, QVXContent* content, unsigned metadataVersion)
{
    auto model = std::make_unique<QVXModel>(title, u"architect", u"7", u"estate.krt", u"The house");
    model->open(content, metres, metadataVersion);
    model->createView(u"Home", cameraAt(2.5F));
    equip(*model);
    std::uint32_t chair;
    {
        QVXOpenSegment segment(model->openIncludeSegment(), u"Chair");
        addKeyProperty(segment);
        chair = segment.key();
    }
    {
        QVXOpenSegment wall(model->openSegment(), u"Wall");
        auto* const numbers = new QVXPropertySet(u"Numbers"); // properties may also be in a nested set
        numbers->addProperty(u"key", std::to_string(wall.key()).c_str(), {}, {}, {});
        wall.addPropertyContainer(numbers);
        {
            QVXOpenSegment door(wall.openSegment(), u"Door");
            addKeyProperty(door);
            draw(door);
        }
        QVXOpenSegment(wall.openSegment()).include(chair, true);
        QVXOpenSegment hidden(wall.openSegment());
        hidden.include(chair, true);
        wall.publishedObject()->excludeFromNavigation(std::int32_t(hidden.key()));
    }
    QVXOpenSegment(model->openSegment(), u"Throne").include(chair, true); // one object, not a chair in a throne
    QVXOpenSegment(model->openSegment()).include(chair, true);
    model->createView(cameraAt(7));
    model->close();
    return model;
}

std::unique_ptr<QVXPlot> plan()
{
    auto plot = std::make_unique<QVXPlot>(u"Plan", [] { return streamOf("<Canvas/>"); });
    plot->paper.units = 0;
    plot->paper.width = 297;
    plot->paper.height = 210;
    plot->clip = {0, 0, 297, 210};
    equip(*plot);
    return plot;
}

struct Diary : QVXEquippedSection {
    Diary() : QVXEquippedSection(u"org.example.Diary", u"Diary", {}, {}, {}, {})
    {
        addFile(*this, new QVXResource({}, u"metadata", u"text/plain", u"monday.txt"), "rain");
    }
    const QVXString& getMIMEType() override { return getType(); }
    QVXInputStream* getInputStream() override { return nullptr; }
    double getVersion() override { return 2; }
};

// Publishes sections of every kind. Must live until the package is written.
struct Estate {
    Estate(QVXPackagePublisher& publisher, unsigned metadataVersion)
    {
        sections.push_back(house(u"House", publisher.getContent(), metadataVersion));
        sections.push_back(house(u"Barn", publisher.getContent(), metadataVersion));
        sections.push_back(plan());
        addFile(*sections.back(), new QVXResource({}, u"2d graphics dictionary", u"text/xml", {}), "<a/>");
        sections.push_back(std::make_unique<QVXData>(u"Notes"));
        sections.back()->addProperty(u"Author", u"Ada", {}, {}, {});
        sections.push_back(std::make_unique<Diary>());
        for (const auto& section : sections)
            section->publish(publisher);
    }
    std::vector<std::unique_ptr<QVXPublishableSection>> sections;
};

std::unique_ptr<QVXPackagePublisher> publisherOf(bool isXps, const std::string& path, const QVXString& password = {})
{
    const QVXFile file = fileOf(path);
    if (isXps) return std::make_unique<QVXXPackagePublisher>(file, password, u"maker", u"product", u"1", u"kit", u"2");
    return std::make_unique<QVX6PackagePublisher>(file, password, u"maker", u"product", u"1", u"kit", u"2");
}

std::string utf8(const QVXString& text) { return toUtf8(text.view()); }

// Returns the role, the title, the role of the parent and the first bytes of each resource, sorted.
std::vector<std::string> resourcesOf(QVXSection& section)
{
    std::vector<std::string> all;
    for (QVXResource* const resource : section.resourcesByRole()) {
        if (resource->role() == u"descriptor") continue;
        const QVXString& parentId = resource->parentObjectID();
        const QVXResource* const parent = parentId.empty() ? nullptr : section.findResourceByObjectID(parentId);
        const std::string bytes = readAll(resource->getInputStream());
        all.push_back(utf8(resource->role()) + "; " + utf8(resource->title()) + "; " +
            (parent ? utf8(parent->role()) : "") + "; " + (bytes == pixel ? "pixel" : bytes.substr(0, 8)));
    }
    std::ranges::sort(all);
    return all;
}

std::vector<std::string> equipmentOf(const std::string& graphics, std::vector<std::string> more)
{
    more.insert(more.end(),
        {"font; ; ; letters", "icon; ; ; pixel", "markup preview; ; ; pixel", "overlay preview; ; ; pixel",
            "preview; ; " + graphics + "; pixel", "preview; ; ; pixel", "raster markup; ; ; pixel",
            "texture; wood; " + graphics + "; pixel", "thumbnail; ; " + graphics + "; pixel"});
    std::ranges::sort(more);
    return more;
}

std::vector<std::string> labelsBelow(const std::vector<QVXContentPresentationNode*>& nodes)
{
    std::vector<std::string> labels;
    for (QVXContentPresentationNode* const node : nodes) {
        const std::string own = utf8(node->label());
        labels.push_back(own);
        for (const std::string& label : labelsBelow(node->nodes.all()))
            labels.push_back(own + "/" + label);
    }
    return labels;
}

std::vector<std::string> presentationsOf(QVXSection& section)
{
    section.readContentPresentations();
    auto resources = section.findResourcesByRole(u"content presentation");
    auto& resource = dynamic_cast<QVXContentPresentationResource&>(*resources.get());
    std::vector<std::string> labels;
    for (QVXContentPresentation* const presentation : resource.presentations.all())
        for (QVXContentPresentationView* const view : presentation->views.all())
            for (const std::string& label : labelsBelow(view->nodes.all()))
                labels.push_back(label);
    return labels;
}

// Reads the objects of a section from its metadata, which is in the library of the package or in its own document.
PublishedObjects objectsOf(QVXSection& section)
{
    PublishedObjects objects;
    const auto textOf = [](const QVXProperty* property) { return property ? utf8(property->value()) : ""; };
    if (auto resource = section.findResourcesByRole(u"content definition"); resource.valid()) {
        const auto key = [&](QVXPropertySet* set) { return set ? textOf(set->findProperty(u"key", {}, true)) : ""; };
        QVXContent* const content = section.getContentDefinition(resource.get(), nullptr, true);
        for (const QVXInstance* const instance : content->all<QVXInstance>().sorted()) {
            auto* const object = static_cast<QVXObject*>(instance->renderable);
            const std::string own = key(object);
            objects[instance->node] = {own.empty() ? key(object->entity()) : own, key(object->parent())};
        }
        content->unloadResourceInstances(resource.get()->objectID(), false);
        return objects;
    }
    const std::unique_ptr<QVXObjectDefinition> definition(section.getObjectDefinition());
    const auto key = [&](QVXDefinedObjectInstance& instance) {
        for (QVXDefinedObject* object :
            {static_cast<QVXDefinedObject*>(&instance), definition->objects().at(instance.objectId).get()}) {
            if (const QVXProperty* const own = object->findProperty(u"key", {})) return textOf(own);
            for (const QVXString& set : object->propertySetReferences)
                for (const auto& property : definition->propertySets().at(set).properties)
                    if (property->name() == u"key") return textOf(property.get());
        }
        return std::string();
    };
    std::map<QVXString, std::string> around;
    for (const auto& [id, instance] : definition->instances())
        for (const QVXString& child : instance->childIds)
            around[child] = key(*instance);
    for (const auto& [id, instance] : definition->instances())
        objects[std::stoi(utf8(instance->node))] = {key(*instance), around[id]};
    return objects;
}

void checkModel(QVXSection& model, unsigned metadataVersion)
{
    const bool isLibrary = metadataVersion == 0;
    EXPECT_EQ(resourcesOf(model),
        equipmentOf("3d streaming graphics",
            {"3d streaming graphics; " + utf8(model.title()) + "; ; ;; BSF V", "content presentation; ; ; <Content",
                isLibrary ? "content definition; ; 3d streaming graphics; <qvx:Sec"
                          : "object definition; ; 3d streaming graphics; <SpaceOb"}));
    EXPECT_EQ(model.label(), u"The house");
    EXPECT_EQ(model.source().provider, u"architect");
    EXPECT_EQ(model.source().objectId, u"7");
    EXPECT_EQ(model.source().href, u"estate.krt");
    EXPECT_EQ(dynamic_cast<QVXOrbisSection&>(model).units()->type, u"m");

    QVXResource& graphics = *model.findResourcesByRole(u"3d streaming graphics").get();
    EXPECT_EQ(graphics.findProperty(u"_GyroboxHomeCameraPosition", u"hidden")->value(), u"2.5 0 0");
    EXPECT_EQ(graphics.findProperty(u"_CameraPosition", u"hidden")->value(), u"7 0 0");
    const ModelStream stream(graphics.getInputStream());
    EXPECT_NE(stream.opcodes.find("(U\">lTiS)"), std::string::npos);
    EXPECT_EQ(stream.objects.size(), 6u);
    EXPECT_EQ(objectsOf(model), stream.objects);
    const std::vector<std::string> views{"Home"}, all{"Home", "Wall", "Wall/Chair", "Wall/Door", "Throne", "Chair"};
    EXPECT_EQ(presentationsOf(model), isLibrary ? all : views);
}

void checkPlan(QVXSection& section, bool isXps)
{
    auto& plan = dynamic_cast<QVXFolioSection&>(section);
    EXPECT_EQ(resourcesOf(plan),
        equipmentOf("2d streaming graphics",
            {"2d streaming graphics; Plan; ; <Canvas/", "2d graphics dictionary; ; ; <a/>",
                "raster overlay; ; ; pixel"}));
    EXPECT_EQ(plan.paper()->width, 297);

    const auto& icon = dynamic_cast<QVXImageResource&>(*plan.findResourcesByRole(u"icon").get());
    EXPECT_EQ(plan.labelIconResourceID(), icon.objectID());
    EXPECT_TRUE(std::ranges::equal(icon.extents, std::array{0, 0, 640, 480}));
    EXPECT_TRUE(std::ranges::equal(icon.clip, std::array{1, 2, 3, 4}));
    EXPECT_EQ(icon.colorDepth, 8);
    const auto& font = dynamic_cast<QVXFontResource&>(*plan.findResourcesByRole(u"font").get());
    EXPECT_EQ(font.canonicalName, u"Letters");
    EXPECT_EQ(font.privilege, 2);

    const auto& page = dynamic_cast<QVXGraphicResource&>(*plan.findResourcesByRole(u"2d streaming graphics").get());
    EXPECT_EQ(page.clip[2], 297);
    ASSERT_EQ(page.coordinateSystems.size(), 1u);
    EXPECT_EQ(page.coordinateSystems[0]->name, u"site");
    std::vector<QVXString> related;
    for (const auto& relationship : page.relationships())
        related.push_back(plan.findResourceByObjectID(relationship->resourceID())->role());
    const std::vector<QVXString> supporting{u"2d graphics dictionary", u"font"}, none;
    EXPECT_EQ(related, isXps ? supporting : none);
}

}

TEST(PackagePublisher, publishesAllKindsOfSectionsInBothFormats)
{
    const TempFolder folder;
    for (const bool isXps : {false, true})
        for (const QVXString password : {u"", u"secret"})
            for (const unsigned version : {0u, 1u}) {
                SCOPED_TRACE(formatName(isXps) + (password.empty() ? "" : " with a password") + ", metadata version " +
                    std::to_string(version));
                const std::string file = folder / "estate.qvx";
                const auto publisher = publisherOf(isXps, file, password);
                const Estate estate(*publisher, version);
                publisher->publish();
                if (isXps && version == 0) {
                    EXPECT_EQ(errorsInXPS(file), "");
                }

                QVXPackageReader reader(fileOf(file), password);
                const std::vector<QVXSection*>& sections = reader.getManifest()->sections();
                ASSERT_EQ(sections.size(), estate.sections.size());
                for (std::size_t i = 0; i < sections.size(); ++i) {
                    EXPECT_EQ(sections[i]->title(), estate.sections[i]->getTitle());
                    EXPECT_EQ(sections[i]->name(), estate.sections[i]->getName());
                    if (sections[i]->title() == u"Diary") continue; // it has no descriptor
                    sections[i]->readDescriptor(nullptr);
                }
                checkModel(*sections[0], version);
                checkModel(*sections[1], version);
                checkPlan(*sections[2], isXps);
                EXPECT_EQ(sections[3]->findProperty(u"Author", {})->value(), u"Ada");
                EXPECT_EQ(sections[4]->type(), u"org.example.Diary");
                EXPECT_EQ(resourcesOf(*sections[4]), std::vector<std::string>{"metadata; ; ; rain"});
            }
}

// Programs may save open documents in an exit handler, after the destructors of most thread-local and static objects.
TEST(PackagePublisher, worksWhileTheProgramExits)
{
    const TempFolder folder;
    static std::string path;
    path = folder / "estate.qvx";
    static constexpr auto save = [] {
        for (const bool isXps : {false, true}) {
            const auto publisher = publisherOf(isXps, path);
            const Estate estate(*publisher, 1);
            publisher->publish();
            QVXPackageReader reader(fileOf(path), {});
            QVXSection& house = *reader.getManifest()->sections()[0];
            house.readDescriptor(nullptr);
            checkModel(house, 1);
        }
    };
    const auto saveAndExit = [] {
        std::atexit([] {
            save();
            _exit(testing::Test::HasFailure() ? 1 : 0);
        });
        save();
        std::exit(1);
    };
    EXPECT_EXIT(saveAndExit(), testing::ExitedWithCode(0), "");
}

TEST(PackagePublisher, collectsTheLibrariesOfItsModels)
{
    const TempFolder folder;
    const std::string file = folder / "estate.qvx";
    for (const bool isXps : {false, true}) {
        SCOPED_TRACE(formatName(isXps));
        const auto publisher = publisherOf(isXps, file);
        auto* const other = new QVXContentManager; // the first publisher of such a model takes ownership
        const std::unique_ptr<QVXModel> models[] = {house(u"Barn", other->getContent({}), 0),
            house(u"House", publisher->getContent(), 0), house(u"Shed", other->getContent({}), 0)};
        for (const auto& model : models)
            model->publish(*publisher);
        EXPECT_FALSE(publisher->getGraphicsResource()->objectID().empty()); // presentations refer to models by this id
        publisher->publish();
        QVXPackageReader reader(fileOf(file), {});
        EXPECT_EQ(reader.getManifest()->contentManager()->contents().size(), 2u);
        for (QVXSection* const section : reader.getManifest()->sections()) {
            section->readDescriptor(nullptr);
            const auto graphics = section->findResourcesByRole(u"3d streaming graphics").get();
            EXPECT_EQ(objectsOf(*section), ModelStream(graphics->getInputStream()).objects);
        }
    }
}

// Listeners may also change the objects.
TEST(PackagePublisher, notifiesListenersOfPublishedObjects)
{
    struct Listener : QVXPublishedContentElement::NotificationSink {
        void notifyObject(std::int32_t, QVXObject* object) override
        {
            if (object->label() == u"Wall") object->setId(u"wall");
        }
    } listener;
    const TempFolder folder;
    const auto publisher = publisherOf(false, folder / "package");
    auto* const visitor = dynamic_cast<QVXPublishedContentElement::Visitor*>(publisher->getPublishedObjectVisitor());
    const auto model = house(u"House", publisher->getContent(), 0), barn = house(u"Barn", nullptr, 1);
    visitor->addNotificationSink(&listener);
    model->publish(*publisher);
    barn->publish(*publisher);
    publisher->setVersion(0);
    EXPECT_EQ(publisher->getPublishedObjectVisitor(), visitor);
    const auto* const wall = model->getContent()->all<QVXObject>().find(u"wall");
    ASSERT_TRUE(wall);
    EXPECT_THROW(wall->children().at(0)->setId(u"wall"), QVXInvalidArgumentException);
    publisher->publish();

    QVXPackageReader reader(fileOf(folder / "package"), {});
    QVXContent& library = *reader.getManifest()->contentManager()->getContent({});
    library.load(nullptr, QVXContentReader::allParts);
    ASSERT_TRUE(library.findElement(u"wall"));
    EXPECT_EQ(library.findElement(u"wall")->label(), u"Wall");
}

// Models, their resources, coordinate systems and objects may refer to property sets that belong to the caller or are
// within other sets.
TEST(PackagePublisher, keepsAllReferencedPropertySets)
{
    const TempFolder folder;
    for (const unsigned version : {0u, 1u}) {
        QVXPropertySet finish(u"Finish"), maker(u"Maker");
        finish.addProperty(u"Colour", u"red", {}, {}, {});
        finish.addPropertySet(u"Paint")->addProperty(u"Gloss", u"30", {}, {}, {});
        maker.addProperty(u"Name", u"Smith", {}, {}, {});
        finish.referencePropertySet(&maker);
        const auto publisher = publisherOf(false, folder / "package");
        QVXModel model(u"House", {}, {}, {}, {});
        model.open(publisher->getContent(), metres, version);
        for (const char16_t* const name : {u"Wall", u"Door"})
            QVXOpenSegment(model.openSegment(), name).referencePropertyContainer(finish);
        model.close();
        model.referencePropertyContainer(finish);
        for (const char16_t* const title : {u"a", u"b"}) {
            auto notes = std::make_unique<QVXResource>(title, roles::note, u"text/plain", QVXString());
            notes->setInputStream(streamOf("bytes"), 5);
            notes->referencePropertyContainer(finish);
            static_cast<QVXResourceContainer&>(model).addResource(std::move(notes));
        }
        auto* const system = new QVXCoordinateSystem;
        system->referencePropertyContainer(finish);
        model.addCoordinateSystem(system);
        model.publish(*publisher);
        publisher->publish();

        QVXPackageReader reader(fileOf(folder / "package"), {});
        QVXSection& section = *reader.getManifest()->sections().at(0);
        section.readDescriptor(nullptr);
        auto& graphics = dynamic_cast<QVXGraphicResource&>(*section.findResourcesByRole(roles::graphics3d).get());
        ASSERT_EQ(graphics.coordinateSystems.size(), 1u);
        for (const char16_t* const name : {u"Colour", u"Gloss", u"Name"}) {
            EXPECT_TRUE(section.findProperty(name, {}));
            EXPECT_TRUE(graphics.coordinateSystems[0]->findProperty(name, {}));
            for (auto notes = section.findResourcesByRole(roles::note); notes.valid(); notes.next())
                EXPECT_TRUE(notes.get()->findProperty(name, {}));
        }
        if (version == 1) {
            const std::unique_ptr<QVXObjectDefinition> definition(section.getObjectDefinition());
            ASSERT_EQ(definition->propertySets().size(), 3u);
            for (const auto& [id, instance] : definition->instances()) {
                const auto& set = definition->propertySets().at(instance->propertySetReferences.at(0));
                EXPECT_EQ(set.properties.size(), 1u);
                EXPECT_EQ(set.references.size(), 2u);
            }
            continue;
        }
        QVXContent& library = *reader.getManifest()->contentManager()->getContent({});
        library.load(nullptr, QVXContentReader::allParts);
        EXPECT_EQ(library.all<QVXPropertySet>().size(), 2u);
        for (QVXObject* const object : library.all<QVXObject>().sorted()) {
            const std::unique_ptr<QVXIterator<QVXProperty*>> all(object->getAllProperties(true));
            int count = 0;
            for (; all && all->valid(); all->next())
                ++count;
            EXPECT_EQ(count, 3);
        }
    }
}

// XPS viewers need pages. For sections without pages, callers can provide a sheet or an XPS document as a proxy.
TEST(PackagePublisher, addsProxyPagesForSectionsWithoutPages)
{
    const TempFolder folder;
    const std::string path = folder / "package", other = folder / "other.xps";
    {
        const auto publisher = publisherOf(true, other);
        const auto sheet = plan();
        sheet->publish(*publisher);
        publisher->publish();
    }
    constexpr unsigned document = 100; // not a mode: the proxy is an XPS document
    const struct {
        unsigned mode;
        bool withModel, withSheet;
        int pages;
    } cases[] = {
        {0, true, false, 1}, {0, false, true, 2}, {7, false, true, 2},                     // always
        {1, true, false, 1}, {1, false, true, 1}, {1, true, true, 1},                      // if there is no page
        {2, true, false, 1}, {2, false, true, 1}, {2, true, true, 2},                      // if one is missing
        {document, true, false, 1}, {document, false, true, 1}, {document, true, true, 2}, // as with mode 2
    };
    for (const auto& c : cases)
        for (const bool first : {true, false}) {
            SCOPED_TRACE((c.mode == document ? "XPS document" : "mode " + std::to_string(c.mode)) +
                (c.withModel ? ", with a model" : "") + (c.withSheet ? ", with a sheet" : "") +
                (first ? ", proxy first" : ", proxy last"));
            QVXXPackagePublisher publisher(fileOf(path), {}, {}, {}, {}, {}, {});
            const auto model = house(u"House", publisher.getContent(), 0);
            const auto sheet = plan();
            if (c.mode == document)
                publisher.addProxyPage(other.c_str());
            else
                publisher.addProxyGraphicsSection(sheet.get(), c.mode, first); // may also be in the package itself
            if (c.withModel) model->publish(publisher);
            if (c.withSheet) sheet->publish(publisher);
            publisher.publish();

            EXPECT_EQ(outputOf("unzip -Z1 " + path + " | grep -c '[.]fpage$'"), std::to_string(c.pages) + "\n");
            if (!c.withSheet || c.pages == 1) continue;
            const std::string list = outputOf("unzip -p " + path + " '*.fdoc'");
            const bool sheetIsFirst = list.find(utf8(sheet->getName())) < list.rfind("<PageContent");
            EXPECT_EQ(sheetIsFirst, !first && c.mode != document);
        }
}

TEST(PackagePublisher, placesSheetsAndImagesOnTheirPage)
{
    const TempFolder folder;
    const auto publisher = publisherOf(true, folder / "package");
    const auto sheet = plan();
    sheet->transform[12] = 20;
    sheet->publish(*publisher);
    publisher->publish();
    const std::string page = outputOf("unzip -p " + (folder / "package") + " '*.fpage'");
    EXPECT_NE(page.find(",75.5905"), std::string::npos) << "20 mm in units of the page";
    EXPECT_NE(page.find("Viewbox=\"0,0,640,480\""), std::string::npos);
}

TEST(PackagePublisher, proxySheetsIncludeTheirImagesAndFonts)
{
    const TempFolder folder;
    const std::string path = folder / "package";
    QVXXPackagePublisher publisher(fileOf(path), {}, {}, {}, {}, {}, {});
    QVXData data(u"Notes");
    data.publish(publisher);
    const auto sheet = plan();
    publisher.addProxyGraphicsSection(sheet.get(), 0, true);
    publisher.publish();
    EXPECT_EQ(errorsInXPS(path), "");
    const std::string in = "unzip -p " + path + " '*" + utf8(sheet->getName()) + "/";
    std::string images; // the package contains each of the 9 images twice
    for (int i = 0; i < 18; ++i)
        images += pixel;
    EXPECT_EQ(outputOf(in + "*.png'"), images);
    EXPECT_NE(outputOf(in + "*'").find("letters"), std::string::npos);
}

// If a section cannot be published, there must be no package at all, rather than one without this section.
TEST(PackagePublisher, writesNothingWhenASectionFails)
{
    struct NoFont : TestFont {
        void embed() override { QVX_THROW(QVXIOException, u"The font cannot be read"); }
    };
    const struct {
        const char16_t* message;
        std::function<void(QVXPlot&)> spoil;
    } cases[] = {
        {u"The font cannot be read",
            [](QVXPlot& plot) { plot.embedFont(new QVXEmbeddedFont(std::make_unique<NoFont>())); }},
        {u"No implementation provided", [](QVXPlot& plot) { plot.embedFont(new QVXEmbeddedFont); }},
        {u"No stream bound to object",
            [](QVXPlot& plot) { plot.addResource(new QVXImage(u"image/png", nullptr, false)); }},
    };
    const TempFolder folder;
    const std::string path = folder / "package";
    for (const bool isXps : {false, true}) {
        SCOPED_TRACE(formatName(isXps));
        for (const auto& [message, spoil] : cases) {
            const auto publisher = publisherOf(isXps, path);
            QVXPlot plot(u"Plan");
            spoil(plot);
            EXPECT_EQ(messageOf<QVXException>([&] { plot.publish(*publisher); }), message);
            const std::u16string afterFailure = u"A section of the package could not be finished";
            QVXData next(u"Notes");
            EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { next.publish(*publisher); }), afterFailure);
            EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { publisher->publish(); }), afterFailure);
        }
        for (const bool hasImages : {false, true}) {
            const auto publisher = publisherOf(isXps, path);
            auto gone = hasImages ? plan() : std::make_unique<QVXPlot>(u"Plan");
            if (!hasImages) addFile(*gone, new QVXResource({}, u"metadata", u"text/plain", {}), "rain");
            gone->publish(*publisher);
            gone.reset();
            EXPECT_EQ(messageOf<QVXIllegalStateException>([&] { publisher->publish(); }),
                u"A model or sheet was deleted before the package was written");
        }
        const auto orphan = house(u"House", publisherOf(isXps, path)->getContent(), 0);
        EXPECT_EQ(messageOf<QVXIllegalStateException>([&] { orphan->publish(*publisherOf(isXps, path)); }),
            u"The library of this model was deleted");
        const auto publisher = publisherOf(isXps, path);
        const Estate estate(*publisher, 0);
        const WriteLimit fullDisk(1000);
        EXPECT_THROW(publisher->publish(), QVXIOException);
    }
    EXPECT_EQ(folder.files(), 0u);
}
