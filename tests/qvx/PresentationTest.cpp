#include "qvx/package/Content.h"
#include "qvx/package/ContentManager.h"
#include "qvx/package/SectionKinds.h"
#include "qvx/package/reader/PackageReader.h"
#include "qvx/presentation/ContentPresentationModelViewNode.h"
#include "qvx/presentation/PackagePresentations.h"
#include "qvx/presentation/PresentationResources.h"

#include "Damage.h"
#include "Documents.h"
#include "Example.h"
#include "MessageOf.h"

#include <gtest/gtest.h>

namespace {

std::string textOf(QVXInputStream& stream)
{
    std::string text(stream.available(), 0);
    stream.read(text.data(), text.size());
    return text;
}

std::string written(QVXXMLSerializableBase& object) { return ::written(object, presentationsFormat); }

// These nodes inherit two serializable bases, which write the same. The cast selects one of them.
std::string written(QVXContentPresentationModelViewNode& node)
{
    return written(static_cast<PresentationElement&>(node));
}

std::string documentOf(const std::string& inView)
{
    return "<ContentPresentation version=\"1.0\"><Presentations><Presentation id=\"p\"><Views><View id=\"v\">" +
        inView + "</View></Views></Presentation></Presentations></ContentPresentation>";
}

std::string nodeWith(const std::string& scene)
{
    return documentOf("<Nodes><ModelViewNode id=\"n\">" +
        (scene.empty() ? "<ModelScene/>" : "<ModelScene>" + scene + "</ModelScene>") + "</ModelViewNode></Nodes>");
}

std::string readAndWritten(const std::string& text)
{
    QVXContentPresentationDocument document;
    read(document, text);
    return written(document.documentSerializer());
}

std::string idsIn(const auto& children)
{
    std::string ids;
    for (const auto* const child : children.all())
        ids += toUtf8(child->id().view()) + ' ';
    return ids;
}

const std::string sixteen = "1 0 0 0 0 1 0 0 0 0 1 0 0.5 0 0 1";
const std::string camera =
    "<Camera positionX=\"1\" positionY=\"2\" positionZ=\"3\" targetX=\"0\" targetY=\"0\" targetZ=\"0\" upVectorX=\"0\" "
    "upVectorY=\"0\" upVectorZ=\"1\" fieldWidth=\"4\" fieldHeight=\"0.25\" projectionType=\"Perspective\" "
    "smoothTransition=\"true\"/>";
const std::string everything =
    "<ContentPresentation version=\"1.0\"><Presentations><Presentation id=\"p\" label=\"Rooms\"><Views>"
    "<View id=\"v\" label=\"All\" setId=\"s\" useDefaultPropertyIfMissing=\"false\" "
    "hidden=\"true\"><PropertyReferences>"
    "<PropertyReference id=\"r\" schemaId=\"c\" name=\"Area\" category=\"Sizes\" label=\"m2\"/></PropertyReferences>"
    "<Nodes><Node id=\"a\" label=\"A\" exclusivity=\"true\" hidden=\"true\" defaultIconURI=\"1\" activeIconURI=\"2\" "
    "expandedIconURI=\"3\"><Nodes><ReferenceNode contentElementRefs=\"o\" resourceURI=\"q\" uri=\"u\" id=\"b\">"
    "<PropertyReferenceURIs><PropertyReferenceURI propertyReferenceID=\"r\" uri=\"w\"/></PropertyReferenceURIs>"
    "</ReferenceNode></Nodes></Node><ModelViewNode xmlns:x=\"http://x\" resetFlags=\"3\" id=\"c\">"
    "<PropertyReferenceURIs><PropertyReferenceURI propertyReferenceID=\"r\" uri=\"w\"/></PropertyReferenceURIs>"
    "<ModelScene>" +
    camera +
    "<DisplayMode mode=\"Edges\"/><CuttingPlane count=\"2\"><Planes><Plane a=\"1\" b=\"2\" c=\"3\" d=\"4\"/>"
    "<Plane a=\"5\" b=\"6\" c=\"7\" d=\"8\"/></Planes></CuttingPlane><InstanceAttributes id=\"i\">"
    "<InstanceVisibility state=\"on\"/><InstanceTransparency state=\"off\"/><GeometricVariation index=\"2\"/>"
    "<Color mask=\"384\" gloss=\"0.5\" index=\"7\"><Channels><Channel type=\"diffuse\" red=\"1\" green=\"0.5\" "
    "blue=\"0\"/><Channel type=\"specular\" name=\"wood\"/><Channel type=\"environment\" name=\"sky\"/></Channels>"
    "<UserAttributes x:by=\"me\"/></Color><ModellingMatrix elements=\"" +
    sixteen + "\"/><TextureMatrix elements=\"" + sixteen +
    "\"/><Visibility mask=\"3\" value=\"1\"/><AttributeLock type=\"Color\"/><AttributeUnlock type=\"Visibility\"/>"
    "</InstanceAttributes></ModelScene></ModelViewNode></Nodes></View></Views></Presentation></Presentations>"
    "</ContentPresentation>";

// Records all calls as text.
struct Listener : QVXModelScene {
    std::string calls;

    void open() override { calls += "open "; }
    void close() override { calls += "close"; }
    void setCurrentInstanceID(const QVXString& id) override { calls += toUtf8(id.view()) + ' '; }
    void setCamera(const Q3DCamera&, bool smooth) override { calls += smooth ? "smooth " : "camera "; }
    void setDisplayMode(std::uint32_t) override { calls += "mode "; }
    void notify(BBaseOpcodeHandler& handler, std::int64_t) override { calls += std::string(1, handler.opcode()) + ' '; }
};

void paint(QVXModelScene& scene, const char* texture = "t")
{
    TK_Color& color = scene.getColorHandler();
    color.set_diffuse_name(texture);
    color.serialize(0);
}

}

TEST(Presentations, readWhatTheyWrote)
{
    struct : QVXContentPresentationDocument {
        std::string order;
        QVXContentPresentationNode* provideNode(QVXContentPresentationNode* node) override
        {
            order += toUtf8(node->id().view());
            return QVXContentPresentationDocument::provideNode(node);
        }
        QVXContentPresentationReferenceNode* provideReferenceNode(QVXContentPresentationReferenceNode* node) override
        {
            order += toUtf8(node->id().view());
            return QVXContentPresentationDocument::provideReferenceNode(node);
        }
    } document;
    read(document, everything);
    EXPECT_EQ(written(document.documentSerializer()), everything);
    EXPECT_EQ(document.order, "ba");

    // A presentation replaces the one with the same id, whose nodes can no longer be found.
    QVXContentPresentationNode* const before = document.getNode(u"c");
    read(document, everything);
    EXPECT_EQ(document.presentations.size(), 1u);
    EXPECT_NE(document.getNode(u"c"), before);
    document.getNode(u"c")->setID(u"d");
    EXPECT_EQ(document.getNode(u"c"), nullptr);
    ASSERT_NE(document.getView(u"v"), nullptr);
    const std::unique_ptr<QVXConstIterator<QVXContentPresentationNode*>> nodes(document.getNodes());
    std::string found;
    for (; nodes->valid(); nodes->next())
        found += toUtf8(nodes->get()->id().view());
    EXPECT_EQ(found, "bad");
}

// Ignores line breaks and indentation, which only the page has.
TEST(Presentations, matchTheExampleInTheDocs)
{
    const std::string text =
        std::regex_replace(example("presentations.md", "<ContentPresentation"), std::regex("\n *"), "");
    EXPECT_EQ(readAndWritten(text), text);
}

TEST(Presentations, readDocumentsOfOtherPrograms)
{
    const std::string inInstance = "<InstanceAttributes id=\"i\">", end = "</InstanceAttributes>";
    const auto color = [&](const std::string& mask) {
        return inInstance + "<Color mask=\"" + mask + "\"><Channels/></Color>" + end;
    };
    const struct {
        std::string scene, written;
    } scenes[] = {
        {"<Camera fieldWidth=\"1\"/>", ""},
        {"<CuttingPlane count=\"1\"><Plane a=\"-1e99\"/></CuttingPlane>",
            "<CuttingPlane count=\"1\"><Planes><Plane a=\"-3.40282347e+38\" b=\"0\" c=\"0\" "
            "d=\"0\"/></Planes></CuttingPlane>"},
        {"<CuttingPlane count=\"1\"><Plane a=\"1\"/><Plane a=\"2\"/></CuttingPlane>",
            "<CuttingPlane count=\"1\"><Planes><Plane a=\"1\" b=\"0\" c=\"0\" d=\"0\"/></Planes></CuttingPlane>"},
        {"<CuttingPlane count=\"2000000000\"/><Plane a=\"1\"/>", "<CuttingPlane count=\"0\"><Planes/></CuttingPlane>"},
        {inInstance + "<ModellingMatrix elements=\"1 2\"><Channel type=\"diffuse\" name=\"n\"/></ModellingMatrix>" +
                end,
            inInstance.substr(0, inInstance.size() - 1) + "/>"},
        {inInstance + "<Visibility mask=\"16777216\" value=\"0\"/>" + end,
            inInstance + "<Visibility mask=\"25165952\" value=\"0\"/>" + end},
        {color("256"), color("384")},
        {color("65536"), color("98432")},
        {color("128"), color("0")},
        {inInstance +
                "<Color mask=\"1\"><Channel/><Channel type=\"gloss\" name=\"n\"/><UserAttributes "
                "plain=\"1\"/></Color>" +
                end,
            color("1")},
        {inInstance + "<AttributeLock type=\"color\"/><InstanceVisibility state=\"ON\"/>" + end,
            inInstance + "<InstanceVisibility state=\"off\"/>" + end},
        // A change to the whole scene, in the middle of those to an instance.
        {inInstance + "<InstanceVisibility state=\"on\"/><DisplayMode mode=\"Shaded\"/><InstanceVisibility/>" + end,
            inInstance + "<InstanceVisibility state=\"on\"/>" + end + "<DisplayMode mode=\"Shaded\"/>" + inInstance +
                "<InstanceVisibility state=\"off\"/>" + end},
    };
    for (const auto& [scene, expected] : scenes)
        EXPECT_EQ(readAndWritten(nodeWith(scene)), nodeWith(expected)) << scene;

    const struct {
        std::string inView, written;
    } views[] = {
        {"<Node id=\"a\"/><x><Node id=\"b\"/></x>", "<Nodes><Node id=\"a\"/><Node id=\"b\"/></Nodes>"},
        {"<Node id=\"a\"/><Node id=\"b\"/><Node id=\"a\" label=\"2\"/>",
            "<Nodes><Node id=\"a\" label=\"2\"/><Node id=\"b\"/></Nodes>"},
        {"<Node id=\"a\" hidden=\"TRUE\"><PropertyReferenceURI propertyReferenceID=\"r\" uri=\"u\"/></Node>",
            "<Nodes><Node id=\"a\"/></Nodes>"},
        {"<PropertyReference id=\"r\" setId=\"s\" schemaId=\"c\" name=\"n\"/>",
            "<PropertyReferences><PropertyReference id=\"r\" setId=\"s\" name=\"n\"/></PropertyReferences>"},
    };
    for (const auto& [inView, expected] : views)
        EXPECT_EQ(readAndWritten(documentOf(inView)), documentOf(expected)) << inView;

    const struct {
        std::string attributes, written;
    } sources[] = {
        {"setId=\"s\"", "setId=\"s\" useDefaultPropertyIfMissing=\"true\""},
        {"schemaId=\"c\"", "schemaId=\"c\" useDefaultPropertyIfMissing=\"false\""},
        {"setId=\"s\" schemaId=\"c\" useDefaultPropertyIfMissing=\"true\"",
            "schemaId=\"c\" useDefaultPropertyIfMissing=\"true\""},
    };
    for (const auto& [attributes, expected] : sources) {
        QVXContentPresentationDocument document;
        read(
            document, "<a><b><Presentation id=\"p\"><c><View id=\"v\" " + attributes + "/></c></Presentation></b></a>");
        EXPECT_EQ(written(*document.getView(u"v")), "<View id=\"v\" " + expected + "/>");
    }
}

TEST(Presentations, canBeReadAgainAfterAFailure)
{
    QVXContentPresentationDocument document;
    std::string tooMany;
    for (int i = 0; i < maxLargeXMLElements; ++i)
        tooMany += "<x/>";
    const std::string wrong[] = {
        documentOf("<Node id=\"\"/>"),
        documentOf("<PropertyReference id=\"r\"/>"),
        nodeWith("<Color/>"), // a colour outside an instance
        everything.substr(0, everything.size() / 2),
        documentOf(tooMany),
    };
    for (const std::string& text : wrong) {
        EXPECT_NE(messageOf<QVXException>([&] { read(document, text); }), u"nothing thrown") << text;
        EXPECT_TRUE(document.presentations.empty());
    }
    read(document, everything);
    EXPECT_EQ(written(document.documentSerializer()), everything);

    Damage damage;
    for (int i = 0; i < 3000; ++i)
        try {
            readAndWritten(damage(everything));
        } catch (const QVXException&) {
        }
}

TEST(Presentations, keepTheOrderAndTheIdsOfTheirNodes)
{
    QVXContentPresentationView view;
    const auto node = [](const char16_t* id) { return new QVXContentPresentationNode({}, id); };
    QVXContentPresentationNode *const a = node(u"a"), *const b = node(u"b"), *const c = node(u"c");
    for (QVXContentPresentationNode* const each : {a, b, c})
        view.addNode(each);
    view.insertAt(node(u"a"), 2);
    EXPECT_EQ(idsIn(view.nodes), "b a c ");
    b->setID(u"x");
    view.addNode(node(u"b"));
    view.addNode(node(u"x"));
    EXPECT_EQ(idsIn(view.nodes), "x a c b ");
    view.removeNode(c, false);
    EXPECT_EQ(c->parent(), nullptr);
    view.addNode(node(u""));
    view.insertAt(node(u""), 0);
    EXPECT_EQ(idsIn(view.nodes), " x a b  ");

    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { view.insertAt(c, 6); }),
        u"The insertion index is larger than the vector size");
    QVXContentPresentationNode* const within = node(u"w");
    c->addChildNode(within);
    view.addNode(c);
    EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&] { within->addNode(c); }), u"A node cannot be within itself");
    EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&] { c->insertAt(c, 0); }), u"A node cannot be within itself");
    within->addNode(view.nodes.all()[1]); // moves it out of the view
    EXPECT_EQ(idsIn(view.nodes), " a b  c ");

    QVXContentPresentationNode* deep = within;
    for (int i = 0; i < 50000; ++i) {
        QVXContentPresentationNode* const next = node(u"n");
        deep->addNode(next);
        deep = next;
    }
    EXPECT_EQ(messageOf<QVXIllegalStateException>([&] { written(view); }), u"The elements are nested too deeply");

    const auto nested = [](int depth) {
        std::string text;
        for (int i = 0; i < depth; ++i)
            text += "<Nodes><Node id=\"n\">";
        text.replace(text.size() - 1, 1, "/></Nodes>");
        for (int i = 1; i < depth; ++i)
            text += "</Node></Nodes>";
        return documentOf(text);
    };
    EXPECT_EQ(readAndWritten(nested(900)), nested(900));
}

TEST(Presentations, canBeOwnedOrOnlyObservedByADocument)
{
    auto followed = std::make_unique<QVXContentPresentation>(u"followed", u"f");
    auto removed = std::make_unique<QVXContentPresentation>(u"removed", u"r");
    {
        QVXContentPresentationDocument document;
        document.addPresentation(followed.get(), false);
        document.addPresentation(new QVXContentPresentation({}, u"o"), true);
        document.addPresentation(removed.release(), true);
        removed.reset(document.presentations.all()[2]);
        document.removePresentation(removed.get(), false);
        EXPECT_EQ(removed->owner(), nullptr);
        auto again = std::make_unique<QVXContentPresentation>(u"", u"r");
        document.addPresentation(again.get(), false);
        removed.reset(); // must not affect the document any more
        EXPECT_EQ(idsIn(document.presentations), "f o r ");
        again.reset();
        delete document.presentations.all()[1];
        EXPECT_EQ(idsIn(document.presentations), "f ");
        document.addPresentation(new QVXContentPresentation({}, u"f"), true);
        EXPECT_EQ(document.presentations.size(), 1u);
        document.addPresentation(followed.get(), false);
        document.removePresentation(followed.get(), true);
        document.addPresentation(followed.get(), false);
    }
    EXPECT_EQ(followed->label(), u"followed");
    EXPECT_EQ(followed->parent(), nullptr);
}

TEST(Presentations, referToResourcesAndProperties)
{
    QVXFolioSection section(u"", u"", nullptr);
    QVXResource icon(u"", u"icon", u"image/png", u"i.png");
    icon.setObjectID(u"i");
    QVXContentPresentationReferenceNode node(u"", u"n");
    node.setDefaultIconResource(&icon);
    node.setActiveIconResource(&icon, &section);
    node.setExpandedIconResource(&icon);
    node.setExpandedIconURI(u"own");

    auto reference = std::make_unique<QVXPropertyReference>();
    const QVXPropertyReference other(u"o");
    node.setPropertyReferenceURI(u"o", u"2");
    node.setPropertyReferenceURI(reference.get(), u"0");
    node.setPropertyReferenceURI(reference.get(), u"1");
    EXPECT_EQ(node.getPropertyReferenceURI(reference.get()), u"1");
    EXPECT_EQ(node.getPropertyReferenceURI(&other), u"2");
    node.setPropertyReferenceURI(&other, u"3");
    node.setPropertyReferenceURI(u"o", u"4");
    EXPECT_EQ(node.getPropertyReferenceURI(&other), u"4")
        << "The last URI must win, no matter whether it was set by reference or by id";
    node.setPropertyReferenceURI(&other, u"5");
    reference->setID(u"r");
    reference.reset();

    const std::string text = written(node);
    EXPECT_FALSE(section.name().empty());
    EXPECT_EQ(text,
        "<ReferenceNode id=\"n\" defaultIconURI=\"resource=i\" activeIconURI=\"section=" +
            toUtf8(section.name().view()) +
            "&amp;resource=i\" expandedIconURI=\"own\"><PropertyReferenceURIs><PropertyReferenceURI "
            "propertyReferenceID=\"r\" uri=\"1\"/><PropertyReferenceURI propertyReferenceID=\"o\" uri=\"5\"/>"
            "</PropertyReferenceURIs></ReferenceNode>");
}

TEST(Presentations, areStoredInSectionsAndPackages)
{
    QVXContentPresentationResource resource(u"content presentation");
    EXPECT_EQ(resource.getInputStream(), nullptr);
    QVXContentManager manager;
    QVXContent content(&manager, u"library");
    QVXFeature object;
    object.setId(u"o");
    object.setContent(&content);
    auto* const presentation = new QVXContentPresentation({}, u"p");
    auto* const view = new QVXContentPresentationView({}, u"v");
    auto* const node = new QVXContentPresentationReferenceNode({}, u"n");
    node->setContentElement(&object);
    view->addNode(new QVXContentPresentationNode({}, u"m"));
    view->nodes.all()[0]->addNode(node);
    presentation->addView(view);
    resource.addPresentation(presentation, true);

    const std::string expected = documentOf(
        "<Nodes><Node id=\"m\"><Nodes><ReferenceNode contentElementRefs=\"o\" id=\"n\"/></Nodes></Node></Nodes>");
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(::written(resource, descriptorFormat),
            "<qvx:ContentPresentationResource role=\"content presentation\" mime=\"text/xml\" size=\"" +
                std::to_string(expected.size()) + "\" contentIds=\"library \"/>");
        EXPECT_EQ(textOf(*std::unique_ptr<QVXInputStream>(resource.getInputStream())), expected);
    }
    resource.removePresentation(presentation, true);
    const std::unique_ptr<QVXInputStream> empty(resource.getInputStream());
    ASSERT_TRUE(empty) << "Without presentations, the resource must still have a document";
    EXPECT_EQ(textOf(*empty), "<ContentPresentation version=\"1.0\"/>");
    resource.addNamespace(u"x:", u"1");
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { resource.addNamespace(u"x", u"2"); }),
        u"This namespace has already been defined.");

    struct : QVXPackageReader {
        using QVXPackageReader::QVXPackageReader;
        std::string document;
        int times = 0;
        QVXInputStream* extract(const QVXString& name, bool) override
        {
            ++times;
            return name == u"a.xml" ? new QVXBufferInputStream(document.data(), document.size()) : nullptr;
        }
    } package{QVXFile(QVXString()), QVXString()};
    package.document = expected;
    QVXPackageContentPresentations presentations(&package);
    const char* attributes[] = {"qvx:href", "b.xml", nullptr};
    presentations.parseAttributeList(attributes);
    EXPECT_THROW(presentations.load(nullptr), QVXDoesNotExistException);
    attributes[1] = "a.xml";
    presentations.parseAttributeList(attributes);
    struct : QVXContentPresentationReader {
        QVXContentPresentationView* provideView(QVXContentPresentationView* view) override
        {
            view->setLabel(u"seen");
            return view;
        }
    } filter;
    presentations.load(&filter);
    presentations.load(&filter);
    EXPECT_EQ(package.times, 2);
    ASSERT_NE(presentations.getView(u"v"), nullptr);
    EXPECT_EQ(presentations.getView(u"v")->label(), u"seen");
    QVXContentPresentationResource more(&package);
    more.parseAttributeList(attributes);
    more.addPresentation(new QVXContentPresentation({}, u"q"), true);
    EXPECT_EQ(idsIn(more.presentations), "p q ") << "Adding a presentation must not hide those that were not read yet";
    EXPECT_EQ(messageOf<QVXIllegalStateException>([&] { QVXPackageContentPresentations().load(filter); }),
        u"If a package reader is not set load cannot be called on the content");
}

TEST(ModelScenes, groupTheChangesOfEachInstance)
{
    QVXContentPresentationModelViewNode node({}, u"n");
    EXPECT_EQ(messageOf<QVXIllegalStateException>([&] { paint(node); }),
        u"There is no currently instance to receive this change");
    node.getColorHandler(); // unused, so it changes nothing
    node.setCurrentInstanceID(u"A");
    paint(node);
    node.setCamera({}, false);
    paint(node);
    node.setDisplayMode(QVXModelScene::shaded);
    node.setCurrentInstanceID(u"");
    EXPECT_THROW(node.setVisibility(true), QVXIllegalStateException);
    node.setCurrentInstanceID(u"B");

    const auto calls = [](QVXContentPresentationModelViewNode& scene) {
        Listener listener;
        scene.getModelSceneChanges(listener);
        return listener.calls;
    };
    EXPECT_EQ(calls(node), "open A \" camera A \" mode B close");
    const std::string text = written(node); // with an instance that is still open
    EXPECT_TRUE(text.ends_with("<InstanceAttributes id=\"B\"/></ModelScene></ModelViewNode>")) << text;

    // A copy outlives its source, and a scene can be added to itself.
    QVXContentPresentationModelViewNode copy({}, u"n"), merged({}, u"n");
    merged.setResetFlags(1);
    {
        QVXContentPresentationModelViewNode source({}, u"n");
        source.setResetFlags(2);
        node.getModelSceneChanges(source);
        EXPECT_EQ(
            written(source), text.substr(0, text.find(" id=")) + " resetFlags=\"2\"" + text.substr(text.find(" id=")));
        source.getModelSceneChanges(copy);
        merged.insertSceneChanges(source);
    }
    EXPECT_EQ(written(copy), text);
    EXPECT_EQ(merged.getResetFlags(), 3u);
    merged.insertSceneChanges(merged);
    EXPECT_EQ(calls(merged), "open A \" camera A \" mode B A \" camera A \" mode B close");
    merged.getModelSceneChanges(merged);
    readAndWritten(documentOf(written(merged)));

    TK_Color foreign;
    EXPECT_EQ(messageOf<QVXTypeMismatchException>([&] { node.notify(foreign, 0); }),
        u"Bad handler observed - this handler cannot modify the scene.");
    EXPECT_EQ(messageOf<QVXNotImplementedException>([&] { node.getLineHandler(); }),
        u"Handler not available in this builder");
}
