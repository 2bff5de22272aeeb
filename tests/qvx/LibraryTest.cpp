// Searches, loads, unloads, writes and merges content libraries.
#include "qvx/package/Content.h"
#include "qvx/package/ContentManager.h"
#include "qvx/package/ObjectDefinition.h"
#include "qvx/package/SpecialResources.h"
#include "qvx/presentation/PresentationDocument.h"

#include "Documents.h"
#include "Example.h"
#include "MessageOf.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

std::string libraryOf(const std::string& lists) { return "<qvx:Content version=\"1.3\">" + lists + "</qvx:Content>"; }

void readInstances(QVXContent& content, const std::string& document, QVXContentResourceReader* filter = nullptr)
{
    QVXBufferInputStream stream(document.data(), document.size());
    content.readInstances(stream, u"sheet", filter);
}

// Returns the values of all properties or the ids of all sets, or a dash if the iterator is null. Deletes the iterator.
std::string listed(QVXIterator<QVXProperty*>* all)
{
    const std::unique_ptr<QVXIterator<QVXProperty*>> owned(all);
    std::string text = all ? "" : "-";
    for (; all && all->valid(); all->next())
        text += toUtf8(all->get()->value().view());
    return text;
}
std::string listed(QVXIterator<QVXPropertySet*>* all)
{
    const std::unique_ptr<QVXIterator<QVXPropertySet*>> owned(all);
    std::string text = all ? "" : "-";
    for (; all && all->valid(); all->next())
        text += toUtf8(all->get()->id().view());
    return text;
}

}

TEST(PropertySet, findsPropertiesInNestedAndReferencedSets)
{
    QVXPropertySet root, c, d;
    c.setId(u"c"), d.setId(u"d");
    QVXPropertySet *const a = root.addPropertySet(u"A"), *const b = a->addPropertySet(u"B");
    a->setId(u"a"), b->setId(u"b");
    root.referencePropertySet(&c);
    c.referencePropertySet(&d);
    d.referencePropertySet(&c); // a circle
    a->setClosed(u"closed");
    d.setSchemaID(u"schema");
    const auto add = [](QVXPropertySet& set, const char16_t* name, const char16_t* value, const char16_t* category) {
        set.addProperty(name, value, category, {}, {});
    };
    add(root, u"x", u"1", u"");
    add(*a, u"y", u"2", u"k");
    add(*b, u"z", u"3", u"");
    add(c, u"y", u"4", u"k");
    add(d, u"z", u"5", u"");
    add(d, u"b", u"6", u"k");
    add(d, u"a", u"7", u"k");

    const auto value = [&](const char16_t* name, const char16_t* category, bool includeClosed) {
        QVXProperty* const found = root.findProperty(name, category, includeClosed);
        return found ? toUtf8(found->value().view()) : "-";
    };
    EXPECT_EQ(value(u"y", u"k", false), "2") << "A closed set must be searched, but not the sets in it";
    EXPECT_EQ(value(u"z", u"", false), "5");
    EXPECT_EQ(value(u"z", u"", true), "3");
    EXPECT_EQ(listed(root.getAllProperties(false)), "14567");
    EXPECT_EQ(listed(root.getAllProperties(true)), "12367");
    EXPECT_EQ(listed(root.getAllProperties(u"k", false)), "476")
        << "The properties of a category must be sorted by name";
    EXPECT_EQ(listed(root.getAllProperties(u"none", true)), "-");
    EXPECT_EQ(listed(root.getPropertySets(false)), "acd");
    EXPECT_EQ(listed(root.getPropertySets(true)), "acbd");
    EXPECT_EQ(listed(b->getPropertySets(true)), "-");
    EXPECT_EQ(root.findPropertySet(u"schema", QVXPropertySet::eSchemaID), &d);
    EXPECT_EQ(root.findPropertySet(u"closed", QVXPropertySet::eSetID), a);
    EXPECT_EQ(a->findPropertySet(u"a", QVXPropertySet::eID), nullptr) << "A set must not find itself";
    EXPECT_EQ(root.findProperty(u"d", u"a", u"k", QVXPropertySet::eID)->value(), u"7");

    const std::pair<std::function<void()>, const char16_t*> invalidCalls[] = {
        {[&] { b->addPropertySet(&root); }, u"A property set cannot be below itself"},
        {[&] { b->addPropertyContainer(b); }, u"A property set cannot be below itself"},
        {[&] { root.addPropertySet(b); }, u"The property set already belongs to another one"},
        {[&] { a->addPropertyContainer(b); }, u"The property set already belongs to another one"},
        {[&] { b->setClosed({}); }, u"A property set cannot be made closed without providing a Set ID."},
        {[&] {
             QVXPropertyContainer other;
             b->addPropertyContainer(&other);
         },
            u"Property sets only accept property set derived classes as containers to add."},
        {[&] { b->referencePropertyContainer(QVXPropertyContainer()); },
            u"Property sets only accept property set derived classes as containers to reference."},
    };
    for (const auto& [call, message] : invalidCalls)
        EXPECT_EQ(messageOf<QVXInvalidArgumentException>(call), message);
}

// Each set refers to the next one twice, so the number of paths doubles with every set.
TEST(PropertySet, stopsSearchingIfThereAreTooManyPaths)
{
    std::vector<QVXPropertySet> sets(10'000);
    for (std::size_t i = 0; i + 1 < sets.size(); ++i)
        sets[i].referencePropertySet(&sets[i + 1]), sets[i].referencePropertySet(&sets[i + 1]);
    sets.back().addProperty(u"last", u"found", {}, {}, {});
    EXPECT_EQ(listed(sets[0].getAllProperties(true)), "found");
    EXPECT_TRUE(sets[0].findProperty(u"last", {}, true));
    EXPECT_EQ(sets[0].findPropertySet(u"none", QVXPropertySet::eID), nullptr);
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { sets[0].getPropertySets(true); }),
        u"The references between elements form too many paths");

    // An entity has the same class many times, and the property set of this class refers to itself many times.
    QVXEntity entity;
    QVXClass base;
    entity.classes.assign(10'000, &base);
    QVXPropertySet circle;
    base.referencePropertySet(&circle);
    for (int i = 0; i < 100'000; ++i)
        circle.referencePropertySet(&circle);
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { entity.getPropertySets(true); }),
        u"The references between elements form too many paths");
}

TEST(ContentElement, inheritsPropertiesFromItsEntityAndClasses)
{
    QVXContentManager manager;
    QVXContent& content = *manager.getContent({});
    QVXClass *const base = content.addClass(u"base"), *const wall = content.addClass(u"wall");
    QVXEntity* const entity = content.addEntity(u"e");
    QVXObject* const object = content.addObject(entity, nullptr, u"o");
    wall->bases = {base};
    base->bases = {wall}; // a circle
    entity->classes = {wall, base};
    QVXPropertySet *const own = object->addPropertySet(u""), *const inherited = wall->addPropertySet(u"");
    own->setId(u"1"), inherited->setId(u"2");
    own->setSetID(u"own"), inherited->setSetID(u"inherited");
    own->addProperty(u"x", u"a", {}, {}, {});
    inherited->addProperty(u"x", u"b", {}, {}, {});
    base->addProperty(u"y", u"c", {}, {}, {});
    wall->addProperty(u"y", u"d", {}, {}, {});

    EXPECT_EQ(listed(object->getAllProperties(false)), "ad");
    EXPECT_EQ(listed(object->getPropertySets(false)), "122") << "A set must be listed once for each path to it";
    EXPECT_EQ(object->findPropertyBySetID(u"own", u"x", {})->value(), u"a");
    EXPECT_EQ(object->findPropertyBySetID(u"inherited", u"x", {}), nullptr);
    EXPECT_EQ(listed(object->getPropertiesBySetID(u"inherited")), "b");
    EXPECT_EQ(listed(object->getPropertiesBySchemaID(u"none")), "-");

    QVXObject *const first = content.addObject(entity, object, {}),
                     *const second = content.addObject(entity, first, {});
    EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&] { second->addChildObject(object); }),
        u"An object cannot be below itself");
    object->addChildObject(second);
    EXPECT_EQ(first->children().size(), 0u);
    EXPECT_FALSE(first->removeChildObject(second));
}

TEST(ContentManager, alwaysHasAPrimaryContent)
{
    QVXContentManager manager;
    QVXContent* const first = manager.getContent({});
    EXPECT_EQ(first->id().length(), 36u);
    EXPECT_EQ(manager.getContent({}), first);
    for (const char16_t* const id : {u"r", u"p", u"q"})
        manager.addContent(id);
    EXPECT_EQ(manager.addContent(u"p"), manager.getContent(u"p"));
    QVXContent other(&manager, u"p");
    EXPECT_FALSE(manager.insertContent(&other));

    manager.removeContent(QVXString(first->id()), u"q");
    std::string ids;
    const std::unique_ptr<QVXKVIterator<const QVXString, QVXContent*>> contents(manager.getContents());
    for (; contents->valid(); contents->next())
        ids += contents->value()->id() == contents->key() ? toUtf8(contents->key().view()) : "?";
    EXPECT_EQ(ids, "pqr");
    EXPECT_EQ(manager.getContent({})->id(), u"q");
    EXPECT_EQ(written(manager, manifestFormat),
        "<qvx:Contents><qvx:Content href=\"q.content.xml\" contentId=\"q\" mime=\"text/xml\"/>"
        "<qvx:Content href=\"p.content.xml\" contentId=\"p\" mime=\"text/xml\"/>"
        "<qvx:Content href=\"r.content.xml\" contentId=\"r\" mime=\"text/xml\"/></qvx:Contents>");
    // The test owns this content, because removeContent releases it even when it throws.
    const std::unique_ptr<QVXContent> released(manager.getContent(u"q"));
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { manager.removeContent(u"q", u"none"); }),
        u"Could not set primary content since the requested content was not found");
    EXPECT_EQ(manager.getContent({})->id(), u"p");
    manager.removeContent(u"p", {});
    manager.removeContent(u"r", {});
    EXPECT_EQ(written(manager, manifestFormat), "");
}

TEST(Content, readsWhatItWrote)
{
    QVXContentManager manager;
    QVXContent content(&manager, u"library");
    QVXClass* const wall = content.addClass(u"wall");
    QVXClass* const part = content.addClass(u"window");
    part->addProperty(u"Maker", u"Smith", {}, {}, {});
    part->setClosed(u"parts");
    auto* const set = new QVXPropertySet(u"Frame");
    part->addPropertyContainer(set);
    set->setId(u"frame");
    wall->referencePropertyContainer(*set);
    wall->bases.push_back(part); // comes later in the document
    QVXEntity* const entity = content.addEntity(u"e");
    entity->classes.push_back(wall);
    QVXObject* const object = content.addObject(entity, nullptr, u"o");
    content.addObject(entity, object, u"child")->addProperty(u"Height", u"2.5", u"Size", u"double", u"m");
    QVXGroup* const group = content.addGroup(u"g");
    group->members = {object, wall};
    QVXInstance* const instance = content.addInstance(u"resource", object, 7);
    instance->visible = false;
    content.setCurrentResource(u"resource");

    const std::string document = written(content, contentFormat), instances = written(content, instancesFormat);
    EXPECT_NE(
        document.find("<qvx:Object id=\"o\" entityRef=\"e\"><qvx:Object id=\"child\" entityRef=\"e\">"
                      "<qvx:Property name=\"Height\" value=\"2.5\" category=\"Size\" type=\"double\" units=\"m\"/>"),
        std::string::npos);

    Package package;
    package.entries["library.content.xml"] = document;
    QVXContent copy(&package, u"library"), merged(&manager, u"merged");
    copy.load(nullptr, QVXContentReader::allParts);
    const std::string section = "<qvx:SectionContent>" + instances + "</qvx:SectionContent>";
    QVXBufferInputStream stream(section.data(), section.size());
    copy.readInstances(stream, u"resource");
    copy.setCurrentResource(u"resource");
    EXPECT_EQ(written(copy, contentFormat), document);
    EXPECT_EQ(written(copy, instancesFormat), instances);
    QVXProperty* const maker = copy.all<QVXObject>().find(u"child")->findProperty(u"Maker", {}, false);
    ASSERT_TRUE(maker) << "An object must have the properties of the classes of its entity, and of their base classes";
    EXPECT_EQ(maker->value(), u"Smith");

    merged.mergeContent(copy, true);
    merged.mergeContent(copy, true); // adds nothing more
    EXPECT_EQ(written(merged, contentFormat), document);
}

TEST(Content, acceptsUnknownElementsAndCircularReferences)
{
    const std::string circle =
        libraryOf("<Classes><Class id=\"a\" classRefs=\"b missing\"><Unknown><Property name=\"x\"/>"
                  "</Unknown><Properties id=\"s\" refs=\"t\"/></Class><Class id=\"b\" classRefs=\"a\">"
                  "<Properties id=\"t\" refs=\"s\"/></Class></Classes><Later><Class/></Later>");
    Package package;
    package.entries["a.content.xml"] = circle;
    QVXContent content(&package, u"a");
    content.load(nullptr, QVXContentReader::allParts);
    QVXClass* const a = content.all<QVXClass>().find(u"a");
    EXPECT_EQ(a->bases.size(), 1u);
    EXPECT_TRUE(a->findProperty(u"x", {}, true))
        << "A property in an unknown element must belong to the class around it";
    EXPECT_EQ(a->findProperty(u"y", {}, true), nullptr);

    std::string deep = "<Objects>", end = "</Objects>";
    for (int i = 0; i < 3000; ++i) {
        deep += "<Object entityRef=\"e\" id=\"" + std::to_string(i) + "\">";
        end = "</Object>" + end;
    }
    const struct {
        std::string document;
        const char16_t* message;
    } invalidDocuments[] = {
        {libraryOf("<Entities><Entity id=\"e\"/></Entities>" + deep + end), u"The elements are nested too deeply"},
        {libraryOf("<Objects><Object id=\"o\" entityRef=\"e\"/></Objects>"),
            u"An entity could not be found for the object."},
        {libraryOf("<Classes><Feature/></Classes>"),
            u"The PropertyContainer stack and UnresolvedList stack should not be empty."},
        {libraryOf("<Entities><Entity id=\"e\"/></Entities><Objects><Object entityRef=\"e\"><Properties><Object "
                   "entityRef=\"e\"/></Properties></Object></Objects>"),
            u"The container at the top of the stack should be a QVXObject."},
        {"", u"no element found [line: 1]"},
    };
    for (const auto& [document, message] : invalidDocuments) {
        package.entries["a.content.xml"] = document;
        QVXContent damaged(&package, u"a");
        EXPECT_EQ(messageOf<QVXException>([&] { damaged.load(nullptr, QVXContentReader::allParts); }), message);
    }
}

TEST(Content, throwsOnInvalidArguments)
{
    QVXContentManager manager;
    QVXContent content(&manager, u"library");
    QVXEntity* const entity = content.addEntity(u"e");
    content.addClass(u"c"), content.addFeature(u"f"), content.addGroup(u"g"), content.addObject(entity, nullptr, u"o");
    content.addNamespace(u"ui", u"urn:ui");
    const std::pair<std::function<void()>, const char16_t*> invalidCalls[] = {
        {[&] { content.addClass(u"c"); }, u"A class with the provided ID already exists"},
        {[&] { content.addFeature(u"f"); }, u"A feature with the provided ID already exists"},
        {[&] { content.addEntity(u"e"); }, u"An entity with the provided ID already exists"},
        {[&] { content.addGroup(u"g"); }, u"A group with the provided ID already exists"},
        {[&] { content.addObject(entity, nullptr, u"o"); }, u"An object with the provided ID already exists"},
        {[&] { content.addObject(nullptr, nullptr, {}); }, u"Cannot create an object without a valid entity"},
        {[&] { content.addInstance(u"r", nullptr, 0); },
            u"Cannot create an instance without a valid renderable feature or object."},
        {[&] { content.addNamespace(u"ui:", u"urn:other"); }, u"This namespace has already been defined."},
        {[&] { content.addNamespace(u"qvx", u"urn:other"); }, u"This namespace has already been defined."},
        {[&] { content.addNamespace(u"schemaLocation:", u"urn:other"); }, u"This namespace has already been defined."},
        {[&] { QVXContent(static_cast<QVXContentManager*>(nullptr), {}); },
            u"The content manager pointer cannot be NULL in the content constructor."},
        {[&] {
             Package package;
             QVXContent(&package, u"x").addClass({});
         },
            u"ContentManager was not set for Content"},
        {[&] {
             content.unload(false);
             content.load(nullptr, QVXContentReader::allParts);
         },
            u"If a package reader is not set load cannot be called on the content"},
    };
    for (const auto& [call, message] : invalidCalls)
        EXPECT_EQ(messageOf<QVXException>(call), message);
    EXPECT_EQ(written(content, contentFormat),
        "<qvx:Content xmlns:qvx=\"QVX-Content:1.0\" xmlns:schemaLocation=\"QVX-Content:1.0 "
        "http://schemas.example.org/global/qvx/content.xsd\" xmlns:ui=\"urn:ui\" version=\"1.0\"/>");
}

TEST(Content, loadsAgainAfterFailuresAndUnloading)
{
    const std::string sound = libraryOf(
        "<SharedProperties><Properties id=\"s\" refs=\"n\"/></SharedProperties><Classes><Class id=\"c\"><Properties "
        "id=\"n\"/></Class></Classes><Entities><Entity id=\"an e\"/></Entities><Objects><Object id=\"o\" "
        "entityRef=\"an "
        "e\"><Object id=\"child\" entityRef=\"an e\"/></Object></Objects>");
    Package package;
    QVXContent content(&package, u"library");
    const auto load = [&] { content.load(nullptr, QVXContentReader::allParts); };

    package.entries["library.content.xml"] =
        sound.substr(0, sound.find("</Object></Objects>")); // the child is read, its parent is not
    for (int i = 0; i < 3; ++i)
        EXPECT_THROW(load(), QVXException);
    EXPECT_FALSE(content.isLoaded());
    EXPECT_EQ(content.all<QVXObject>().totalSize(), 1u);
    QVXObject* const child = content.all<QVXObject>().find(u"child");
    EXPECT_EQ(child->parent(), nullptr);
    child->setId(u"renamed"); // must not load again, because that would delete the child
    EXPECT_EQ(content.findElement(u"renamed"), child);
    package.entries["library.content.xml"] = sound;
    for (int i = 0; i < 2; ++i) {
        load();
        EXPECT_EQ(content.version(), u"1.3");
        EXPECT_EQ(content.all<QVXObject>().find(u"child")->parent(), content.all<QVXObject>().find(u"o"));
        EXPECT_EQ(content.all<QVXPropertySet>().find(u"s")->referencedSets().size(), 1u);
        EXPECT_TRUE(content.unload(true));
        EXPECT_TRUE(content.all<QVXObject>().empty());
    }
    EXPECT_EQ(messageOf<QVXIllegalStateException>([&] { content.load(nullptr, QVXContentReader::objectsPart); }),
        u"An entity could not be found for the object.");

    // A filter may remove elements, together with their property sets.
    struct : QVXContentReader {
        QVXClass* provideClass(QVXClass* element, References&) override
        {
            delete element;
            return nullptr;
        }
    } filter;
    content.unload(false);
    content.load(&filter, QVXContentReader::allParts);
    EXPECT_TRUE(content.all<QVXClass>().empty());
    EXPECT_TRUE(content.all<QVXPropertySet>().find(u"s")->referencedSets().empty());
    content.unload(false);
    load();
    EXPECT_FALSE(content.all<QVXClass>().empty()) << "A filter must only apply to the call that it was passed to";
}

// Loads some parts first, with and without a filter that removes elements, and then the rest.
TEST(Content, loadsMissingPartsLater)
{
    struct : QVXContentReader {
        QVXClass* provideClass(QVXClass* element, References&) override
        {
            delete element;
            return nullptr;
        }
        QVXObject* provideObject(QVXObject* element, References&) override
        {
            delete element;
            return nullptr;
        }
        QVXPropertySet* providePropertySet(QVXPropertySet* set, QVXPropertyContainer*, References&) override
        {
            if (set->id() == u"m") return set; // but the set in it is removed
            delete set;
            return nullptr;
        }
    } filter;
    Package package;
    package.entries["library.content.xml"] = libraryOf(
        "<SharedProperties><Properties id=\"s\" refs=\"n\"/></SharedProperties><Classes><Class id=\"c\" refs=\"s\">"
        "<Properties id=\"n\"><Property name=\"p\"/></Properties></Class></Classes><Features><Feature id=\"f\" "
        "classRefs=\"c\"/></Features><Entities><Entity id=\"e\" classRefs=\"c\" featureRefs=\"f\"><Properties id=\"m\" "
        "refs=\"s\"><Properties id=\"inner\"/></Properties></Entity></Entities><Objects><Object id=\"o\" "
        "entityRef=\"e\"><Object id=\"child\" "
        "entityRef=\"e\"/></Object></Objects><Groups><Group id=\"g\" contentElementRefs=\"o\"/></Groups>");
    QVXContent whole(&package, u"library"), content(&package, u"library");
    whole.load(nullptr, QVXContentReader::allParts);
    using R = QVXContentReader;
    for (const unsigned parts :
        {R::classesPart + 0, R::groupsPart + 0, R::entitiesPart | R::objectsPart, R::allParts + 0})
        for (QVXContentReader* const used :
            {static_cast<QVXContentReader*>(nullptr), static_cast<QVXContentReader*>(&filter)}) {
            SCOPED_TRACE(parts);
            content.unload(false);
            content.load(used, parts);
            const QVXEntity* const entity = content.all<QVXEntity>().find(u"e");
            content.load(nullptr, R::allParts);
            EXPECT_EQ(written(content, contentFormat), written(whole, contentFormat));
            EXPECT_TRUE(!entity || content.all<QVXEntity>().find(u"e") == entity)
                << "Loading the rest must not replace elements that are loaded";
        }
}

// A reader would find another element by these references, or none.
TEST(Content, throwsIfAReferenceCouldNotBeResolvedByReaders)
{
    QVXContentManager manager;
    const auto expectError = [&](const char16_t* id, auto refer) {
        QVXContent& content = *manager.addContent({});
        refer(content);
        QVXString message(u"This reference would lead to no element, or to a different one: ");
        message.append(id);
        EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&] { written(content, contentFormat); }), message.view());
    };
    expectError(u"fire door", [](QVXContent& c) { c.addFeature({})->classes.push_back(c.addClass(u"fire door")); });
    expectError(u"door", [](QVXContent& c) {
        QVXEntity* const door = c.addEntity(u"door");
        c.addObject(door, nullptr, u"door");
        c.addGroup({})->members.push_back(door);
    });
    QVXContent& other = *manager.addContent(u"other");
    QVXObject* const guest = other.addObject(other.addEntity(u"guest"), nullptr, u"guest");
    QVXContent& content = *manager.addContent(u"host");
    QVXObject* const host = content.addObject(content.addEntity(u"host"), nullptr, u"host");
    const std::pair<const char16_t*, std::function<void()>> mixtures[] = {
        {u"The renderable is in another library", [&] { content.addInstance(u"r", guest, 1); }},
        {u"The entity is in another library", [&] { host->setEntity(guest->entity()); }},
        {u"The object is in another library", [&] { host->addChildObject(guest); }},
        {u"The property set is in another library", [&] { host->referencePropertySet(guest); }},
        {u"The property set is in another library", [&] { host->referencePropertyContainer(*guest); }},
    };
    for (const auto& [message, mix] : mixtures)
        EXPECT_EQ(messageOf<QVXInvalidArgumentException>(mix), message);
    QVXPropertySet own; // belongs to no library
    host->referencePropertySet(&own);
    QVXResource resource({}, roles::thumbnail, mimes::png, u"t");
    resource.addContentID(u"my library");
    EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&] { written(resource, descriptorFormat); }),
        u"An id in a list must not contain blanks: my library");
}

// References are resolved only within one document, not with elements from the one before.
TEST(Content, canReceiveTheElementsThatAnotherContentLoads)
{
    Package package;
    QVXContentManager manager;
    QVXContent source(&package, u"library"), content(&manager, u"all");
    const auto load = [&](const char* lists) {
        package.entries["library.content.xml"] = libraryOf(lists);
        source.load(static_cast<QVXContentReader&>(content));
    };
    load("<Classes><Class id=\"c\"><Properties id=\"nested\"/></Class></Classes>");
    load("<Classes><Class id=\"d\" refs=\"nested\"/></Classes>");
    EXPECT_EQ(content.all<QVXClass>().size(), 2u);
    EXPECT_TRUE(content.all<QVXClass>().find(u"d")->referencedSets().empty());
    EXPECT_TRUE(source.all<QVXClass>().empty());
}

// Elements without an id get one when they are written, and must not get lost.
TEST(Content, writesTheSameDocumentEachTime)
{
    Package package;
    package.entries["library.content.xml"] =
        libraryOf("<Classes><Class label=\"1\"/><Class id=\"~\" label=\"2\"/><Class id=\"~\" label=\"3\"/></Classes>");
    QVXContent content(&package, u"library");
    content.load(nullptr, QVXContentReader::allParts);
    const std::string text = written(content, contentFormat);
    EXPECT_NE(text.find("label=\"1\""), text.npos);
    EXPECT_EQ(text.find("label=\"2\""), text.npos);
    EXPECT_EQ(written(content, contentFormat), text);
    EXPECT_FALSE(content.findByFormerId({}, false)) << "References without an id must stay empty";

    package.entries["nested.content.xml"] =
        libraryOf("<Entities><Entity id=\"e\"/></Entities><Objects>"
                  "<Object entityRef=\"e\"><Object entityRef=\"e\" label=\"1\"/><Object entityRef=\"e\" "
                  "label=\"2\"/></Object></Objects>");
    QVXContent nested(&package, u"nested");
    nested.load(nullptr, QVXContentReader::allParts);
    QVXRenderable* const withoutId = nested.all<QVXObject>().find({});
    const std::string objects = written(nested, contentFormat);
    EXPECT_NE(objects.find("label=\"1\""), objects.npos);
    EXPECT_NE(objects.find("label=\"2\""), objects.npos);
    EXPECT_EQ(written(nested, contentFormat), objects);
    readInstances(nested, "<SectionContent><Instances><Instance id=\"i\"/></Instances></SectionContent>");
    EXPECT_EQ(nested.all<QVXInstance>().find(u"i")->renderable, withoutId) << "Stored instances do not know its new id";
}

// Objects with the same id, or without one, replace each other, but sections may refer to the children of all of them.
TEST(Content, writesTheChildrenOfReplacedObjects)
{
    Package package;
    const auto documentWith = [](const std::string& id, bool isInner) {
        const std::string replaced =
            "<Object entityRef=\"e\" label=\"1\"" + id + "><Object id=\"child\" entityRef=\"e\"/></Object>";
        return libraryOf("<Entities><Entity id=\"e\"/></Entities><Objects>" +
            (isInner ? "<Object id=\"z\" entityRef=\"e\">" + replaced + "</Object>" : replaced) +
            "<Object entityRef=\"e\" label=\"2\"" + id + "/></Objects>");
    };
    for (const std::string id : {"", " id=\"o\""})
        for (const bool isInner : {false, true}) {
            package.entries["library.content.xml"] = documentWith(id, isInner);
            QVXContent content(&package, u"library");
            content.load(nullptr, QVXContentReader::allParts);
            package.entries["copy.content.xml"] = written(content, contentFormat);
            QVXContent copy(&package, u"copy");
            copy.load(nullptr, QVXContentReader::allParts);
            ASSERT_TRUE(copy.findElement(u"child"));
            EXPECT_EQ(copy.all<QVXObject>().find(u"child")->parent()->label(), u"1");
            if (!id.empty()) {
                EXPECT_EQ(copy.findElement(u"o")->label(), u"2") << isInner;
            }
        }
}

// An object keeps its entity even if another entity with the same id has replaced that one in the library.
TEST(Content, containsReplacedElementsAgainAfterTheyAreRenamed)
{
    Package package;
    package.entries["library.content.xml"] =
        libraryOf("<Entities><Entity id=\"e\"/></Entities><Objects><Object id=\"o\" entityRef=\"e\"/></Objects>"
                  "<Entities><Entity id=\"e\"/></Entities>");
    QVXContent content(&package, u"library");
    content.load(nullptr, QVXContentReader::allParts);
    QVXEntity* const replaced = content.all<QVXObject>().find(u"o")->entity();
    ASSERT_NE(content.findElement(u"e"), replaced);
    content.findElement(u"e")->setId(u"other");
    EXPECT_THROW(written(content, contentFormat), QVXInvalidArgumentException) << "The object could not be read again";
    replaced->setId(u"renamed");
    EXPECT_EQ(content.findElement(u"renamed"), replaced);
    EXPECT_NE(written(content, contentFormat).find("<qvx:Entity id=\"renamed\""), std::string::npos);
    EXPECT_THROW(content.findElement(u"other")->setId(u"renamed"), QVXInvalidArgumentException);
}

TEST(Content, readsAllInstancesOfASectionOrNone)
{
    QVXContentManager manager;
    QVXContent content(&manager, u"library");
    QVXObject* const object = content.addObject(content.addEntity({}), nullptr, u"both");
    QVXFeature* const feature = content.addFeature(u"feature");
    content.addFeature(u"both");
    const std::string start = "<SectionContent version=\"9\"><Instances><Instance id=\"i\" renderableRef=\"both\"/>",
                      end = "</Instances></SectionContent>";
    EXPECT_EQ(messageOf<QVXUnexpectedException>(
                  [&] { readInstances(content, start + "<Instance renderableRef=\"none\"/>" + end); }),
        u"The renderable element for the instance could not be determined.");
    EXPECT_FALSE(content._hasResourceObjectID(u"sheet"));
    EXPECT_TRUE(content.all<QVXInstance>().empty());

    struct : QVXContentResourceReader {
        int seen = 0;
        QVXInstance* provideInstance(QVXInstance* instance, const QVXString&, const QVXString& resource) override
        {
            seen += resource == u"sheet";
            return instance;
        }
    } filter;
    readInstances(content, start + "<Instance id=\"j\" renderableRef=\"feature\" visible=\"TRUE\"/>" + end, &filter);
    EXPECT_EQ(filter.seen, 2);
    EXPECT_EQ(content.all<QVXInstance>().find(u"i")->renderable, object);
    EXPECT_EQ(content.all<QVXInstance>().find(u"j")->renderable, feature);
    EXPECT_FALSE(content.all<QVXInstance>().find(u"j")->visible);
    EXPECT_EQ(content.version(), u"1.0");

    content._updateResourceObjectID(u"sheet", u"moved");
    content.addInstance(u"new", feature, 1);
    EXPECT_FALSE(content.unload(true)) << "A library with an instance that is in no package yet must stay loaded";
    EXPECT_FALSE(content.unloadResourceInstances(u"new", true));
    EXPECT_FALSE(content.unloadResourceInstances(u"sheet", false));
    EXPECT_TRUE(content.unloadResourceInstances(u"new", false));
    EXPECT_TRUE(content.unloadResourceInstances(u"moved", true));
    EXPECT_TRUE(content.all<QVXInstance>().empty());
}

TEST(Content, mergeCopiesElementsWithTheirPropertiesAndReferences)
{
    QVXContentManager manager;
    QVXContent from(&manager, u"from"), to(&manager, u"to");
    const auto fill = [](QVXContent& content, const char16_t* value) {
        QVXClass* const wall = content.addClass(u"wall");
        wall->addProperty(u"Width", value, {}, {}, {});
        return wall;
    };
    QVXClass *const wall = fill(from, u"new"), *const here = fill(to, u"old");
    here->bases = {to.addClass(u"mine")};
    wall->bases = {from.addClass(u"part")};
    wall->bases[0]->setLabel(u"Part");
    wall->bases[0]->setClosed(u"set");
    QVXPropertySet* const nested = wall->addPropertySet(u"unnamed");
    nested->referencePropertySet(from.addSharedPropertySet(u"Shared", u"shared"));
    QVXEntity* const entity = from.addEntity(u"e");
    from.addObject(entity, from.addObject(entity, nullptr, u"parent"), u"child");
    QVXObject* const child = to.addObject(to.addEntity(u"e"), nullptr, u"child");

    to.mergeContent(to, true); // changes nothing
    to.mergeContent(from, false);
    EXPECT_EQ(here->findProperty(u"Width", {})->value(), u"new");
    ASSERT_EQ(here->bases.size(), 2u);
    EXPECT_EQ(here->bases[1]->label(), u"Part");
    EXPECT_TRUE(here->bases[1]->closed());
    ASSERT_EQ(here->ownedSets().size(), 1u);
    EXPECT_EQ(here->ownedSets()[0]->referencedSets()[0], to.all<QVXPropertySet>().find(u"shared"));
    EXPECT_EQ(child->parent(), to.all<QVXObject>().find(u"parent"));

    // Both libraries stay usable if a merge fails.
    to.addObject(to.all<QVXEntity>().find(u"e"), nullptr, u"elsewhere")->addChildObject(child);
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { to.mergeContent(from, true); }),
        u"Inconsistent object parent-child relationship found during merge.");
    const std::string before = written(from, contentFormat);
    to.mergeContent(from, false);
    EXPECT_EQ(child->parent()->id(), u"elsewhere");
    EXPECT_EQ(written(from, contentFormat), before);

    // Merging into an empty library copies all elements and references.
    Package package;
    package.entries["whole.content.xml"] =
        "<Content version=\"1.0\"><SharedProperties><Properties id=\"a\" refs=\"b \"/><Properties "
        "id=\"b\"/></SharedProperties>"
        "<Classes><Class id=\"c\" refs=\"a \"/></Classes><Features><Feature id=\"f\" refs=\"a \" classRefs=\"c "
        "\"/></Features>"
        "<Entities><Entity id=\"e\" refs=\"a \" classRefs=\"c \" featureRefs=\"f \"/></Entities>"
        "<Objects><Object id=\"o\" refs=\"a \" entityRef=\"e\"/></Objects>"
        "<Groups><Group id=\"g\" refs=\"a \" contentElementRefs=\"o \"/></Groups></Content>";
    QVXContent whole(&package, u"whole"), empty(&manager, u"empty");
    empty.mergeContent(whole, true);
    EXPECT_EQ(written(empty, contentFormat), written(whole, contentFormat));

    // Properties may have attributes from other namespaces, which must be declared in the new library.
    package.entries["foreign.content.xml"] =
        "<qvx:Content xmlns:qvx=\"QVX-Content:1.0\" xmlns:schemaLocation=\"x\" xmlns:ui=\"urn:ui\"><qvx:Classes>"
        "<qvx:Class id=\"c\"><qvx:Property name=\"p\" ui:hint=\"warm\"/></qvx:Class></qvx:Classes></qvx:Content>";
    QVXContent foreign(&package, u"foreign"), all(&manager, u"all");
    all.mergeContent(foreign, true);
    EXPECT_EQ(written(all, contentFormat),
        "<qvx:Content xmlns:qvx=\"QVX-Content:1.0\" xmlns:schemaLocation=\"QVX-Content:1.0 "
        "http://schemas.example.org/global/qvx/content.xsd\" xmlns:ui=\"urn:ui\" version=\"1.0\"><qvx:Classes>"
        "<qvx:Class id=\"c\"><qvx:Property name=\"p\" ui:hint=\"warm\"/></qvx:Class></qvx:Classes></qvx:Content>");

    package.entries["damaged.content.xml"] = libraryOf("<Groups><Group id=\"g\"/><Group/></Groups>");
    QVXContent damaged(&package, u"damaged");
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { to.mergeContent(damaged, true); }),
        u"Group was not found for merging references");
    EXPECT_TRUE(to.all<QVXGroup>().find(u"g"));
}

// Objects can be nested without limit, but XML documents cannot.
TEST(Content, throwsIfObjectsAreNestedTooDeeplyToBeRead)
{
    QVXContentManager manager;
    QVXContent tower(&manager, u"tower"), copy(&manager, u"copy");
    QVXEntity* const entity = tower.addEntity({});
    QVXObject* top = nullptr;
    for (int i = 0; i < 50'000; ++i)
        top = tower.addObject(entity, top, {});
    copy.mergeContent(tower, true);
    EXPECT_EQ(copy.all<QVXObject>().size(), 50'000u);
    QVXPropertySet* set = tower.addSharedPropertySet(u"", u"");
    for (int i = 0; i < 2'000; ++i)
        set = set->addPropertySet(u"");
    for (QVXContent* const content : {&tower, &copy})
        EXPECT_EQ(messageOf<QVXIllegalStateException>([&] { written(*content, contentFormat); }),
            u"The elements are nested too deeply");
}

// Ignores line breaks and indentation, which only the page has.
TEST(Content, matchesTheExamplesInTheDocs)
{
    const auto exampleOf = [](const char* start) {
        return std::regex_replace(example("content-library.md", start), std::regex("\n *"), "");
    };
    const std::string library = exampleOf("<qvx:Content "), placed = exampleOf("<qvx:SectionContent");
    Package package;
    package.entries["house.content.xml"] = library;
    QVXContentManager manager(&package);
    auto* const content = new QVXContent(&package, u"house");
    manager.insertContent(content);
    content->load(nullptr, QVXContentReader::allParts);
    EXPECT_EQ(written(*content, contentFormat), library);

    QVXSectionContentResource resource(content);
    resource.setObjectID(u"sheet");
    readInstances(*content, placed);
    EXPECT_EQ(written(resource, instancesFormat), placed);

    QVXObjectDefinition definition(nullptr);
    read(definition, exampleOf("<SpaceObjectDefinition"));
    const QVXDefinedObjectInstance& outer = *definition.instances().at(u"a");
    EXPECT_EQ(definition.objects().at(outer.objectId)->findProperty(u"Width", {})->value(), u"80");
    EXPECT_EQ(definition.instances().at(outer.childIds.at(0))->objectId, u"2");
}

// Callers can replace the objects that readers create, or skip elements by returning null.
TEST(Readers, useTheElementBuilderOfTheCaller)
{
    struct : QVXXMLElementBuilder {
        QVXClass* buildClass(const char** attributes, References& references) override
        {
            auto* const made = QVXXMLElementBuilder::buildClass(attributes, references);
            made->setLabel(u"mine");
            return made;
        }
        QVXFeature* buildFeature(const char**, References&) override { return nullptr; }
        QVXInstance* buildInstance(const char**) override { return new QVXInstance(u"mine", nullptr, 5); }
        QVXDefinedObject* buildDefinedObject(const char**) override { return new QVXDefinedObject(u"mine"); }
        QVXDefinedObjectInstance* buildDefinedObjectInstance(const char**, std::uint32_t) override { return nullptr; }
        QVXContentPresentationNode* buildContentPresentationNode(const char**) override { return nullptr; }
    } builder;
    Package package;
    package.entries["library.content.xml"] =
        libraryOf("<Classes><Class id=\"c\"/></Classes><Features><Feature><Property/></Feature></Features>"
                  "<Entities><Entity id=\"e\"/></Entities><Objects><Object id=\"o\" entityRef=\"e\"/></Objects>");
    QVXContent content(&package, u"library");
    static_cast<QVXContentReader&>(content).setElementBuilder(&builder);
    static_cast<QVXContentResourceReader&>(content).setElementBuilder(&builder);
    content.load(nullptr, QVXContentReader::allParts);
    EXPECT_EQ(content.all<QVXClass>().find(u"c")->label(), u"mine");
    EXPECT_TRUE(content.all<QVXFeature>().empty());
    readInstances(content, "<a><b><Instance renderableRef=\"o\"/></b></a>");
    EXPECT_EQ(content.all<QVXInstance>().find(u"mine")->node, 5);

    QVXObjectDefinition definition(nullptr);
    definition.setElementBuilder(&builder);
    read(definition,
        "<ObjectDefinition><Objects><Object id=\"1\"/></Objects><Instances><Instance><Properties><Property/>"
        "</Properties></Instance></Instances></ObjectDefinition>");
    EXPECT_TRUE(definition.objects().contains(u"mine"));
    EXPECT_TRUE(definition.instances().empty());
    QVXContentPresentationDocument presentations;
    presentations.setElementBuilder(&builder);
    read(presentations,
        "<a><b><Presentation id=\"p\"><c><View id=\"v\"><Node><ReferenceNode/></Node><ReferenceNode id=\"r\"/></View>"
        "</c></Presentation></b></a>");
    const std::unique_ptr<QVXConstIterator<QVXContentPresentationNode*>> nodes(presentations.getNodes());
    ASSERT_TRUE(nodes->valid());
    EXPECT_EQ(nodes->get()->id(), u"r");
}
