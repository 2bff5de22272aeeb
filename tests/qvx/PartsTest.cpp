#include "Packages.h"
#include "RenderedPage.h"

#include "MessageOf.h"
#include "qvx/opc/Constants.h"
#include "qvx/qvxx/Package.h"
#include "qvxcore/CompressionStreams.h"
#include "qvxcore/Utf.h"

#include <gtest/gtest.h>

namespace {

class ColouredPage : public XPSFixedPage {
public:
    ColouredPage(
        const char16_t* folder, const char16_t* colour, std::vector<const ColouredPage*>* deletedPages = nullptr)
        : colour_(colour),
          deletedPages_(deletedPages)
    {
        setPath(folder);
        width_ = 40;
        height_ = 30;
    }
    ~ColouredPage() override
    {
        if (deletedPages_) deletedPages_->push_back(this);
    }
    void serializeXML(QVXXMLSerializer& xml) override
    {
        xml.startElement(u"FixedPage");
        xml.addAttribute(u"xmlns", u"http://schemas.microsoft.com/xps/2005/06");
        xml.addAttribute(u"Width", width_);
        xml.addAttribute(u"Height", height_);
        xml.addAttribute(u"lang", u"und", u"xml:");
        xml.startElement(u"Path");
        xml.addAttribute(u"Fill", colour_);
        xml.addAttribute(u"Data", u"M 0,0 L 40,0 40,30 0,30 z");
        xml.endElement();
        xml.endElement();
    }

private:
    QVXString colour_;
    std::vector<const ColouredPage*>* deletedPages_;
};

template<class T> std::vector<T> listed(QVXIterator<T>* iterator)
{
    const std::unique_ptr<QVXIterator<T>> owned(iterator);
    std::vector<T> all;
    for (; owned && owned->valid(); owned->next())
        all.push_back(owned->get());
    return all;
}

}

TEST(Parts, deriveTheirURIFromPathAndName)
{
    const struct {
        QVXString path, name, uri, relationships;
    } cases[] = {
        {u"", u"b", u"b", u"/_rels/b.rels"},
        {u"a", u"b.xml", u"a/b.xml", u"a/_rels/b.xml.rels"},
        {u"/a/", u"b.xml", u"/a/b.xml", u"/a/_rels/b.xml.rels"},
    };
    OPCPart part;
    EXPECT_THROW(part.uri(), QVXUnexpectedException);
    for (const auto& [path, name, uri, relationships] : cases) {
        part.setPath(path);
        part.setName(name);
        EXPECT_EQ(part.uri(), uri);
        EXPECT_EQ(part.relationshipUri(), relationships);
    }
    for (const char16_t* const name : {u"/x", u"..x"})
        EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { part.setName(name); }),
            u"A part name cannot start with '/' or '..'");
    EXPECT_EQ(part.name(), u"b.xml");
}

TEST(Parts, canBeReadAgainIfTheirStreamCanSeek)
{
    const std::unique_ptr<QVXInputStream> bytes(streamOf("12345"));
    bytes->seek(fromStart, 2);
    OPCPart part;
    part.setInputStream(bytes.get(), 0, false);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(readAll(part.getInputStream()), "345");
    part.setInputStream(new QVXCompressingInputStream(streamOf("12345"), 9), 5, true);
    EXPECT_FALSE(readAll(part.getInputStream()).empty());
    EXPECT_THROW(part.getInputStream(), QVXNotImplementedException);
}

TEST(Parts, canWriteAndReadTheirRelationships)
{
    OPCPart from, first, second;
    first.setName(u"1");
    second.setName(u"2");
    from.addRelationship(&first, u"a")->id = u"mine";
    from.addRelationship(&second, u"b", true);
    OPCRelationship* const third = from.addRelationship(&second, u"a");
    EXPECT_THROW(from.addRelationship(nullptr, u"a"), QVXInvalidArgumentException);
    EXPECT_THROW(from.addRelationship(&first, {}), QVXInvalidArgumentException);
    EXPECT_EQ(listed(from.relationshipsByType(u"a")).size(), 2u);
    EXPECT_EQ(listed(from.relationshipsByTargetURI(u"2")), listed(from.relationshipsByTarget(&second)));
    EXPECT_FALSE(from.relationshipsByType(u"A"));
    second.setName(u"3"); // its relationships change, too

    OPCRelationshipContainer read;
    const std::unique_ptr<QVXInputStream> document(from.getRelationshipsInputStream());
    read.loadRelationships(*document);
    ASSERT_EQ(read.relationshipCount(), 3u);
    auto link = read.allRelationships().begin();
    for (const OPCRelationship& written : from.allRelationships()) {
        EXPECT_EQ(link->type, written.type);
        EXPECT_EQ(link->targetURI(), written.targetURI());
        EXPECT_EQ(link->id, written.id);
        EXPECT_EQ(link->external, written.external);
        EXPECT_FALSE(written.id.empty());
        ++link;
    }
    EXPECT_THROW(read.loadRelationships(*document), QVXUnexpectedException);
    EXPECT_FALSE(read.deleteRelationship(third));
    EXPECT_TRUE(from.deleteRelationship(third));
    from.deleteRelationshipsByTarget(&second);
    EXPECT_EQ(from.relationshipCount(), 1u);
}

// Creates a document from custom pages, an image and properties, without any sections.
TEST(Parts, canFormAnyXPSDocument)
{
    const TempFolder folder;
    const std::string path = folder / "colours.xps";
    std::vector<const ColouredPage*> deletedPages;
    {
        XPSPackage package;
        package.setFixedDocumentSequence(new XPSFixedDocumentSequence);
        auto* const document = new XPSFixedDocument;
        document->setPath(u"/colours");
        EXPECT_TRUE(package.fixedDocumentSequence()->addFixedDocument(document, true));
        EXPECT_FALSE(package.fixedDocumentSequence()->addFixedDocument(document, true));

        auto* const blue = new ColouredPage(u"", u"#0000ff", &deletedPages); // in the folder of the document
        ColouredPage red(u"colours/red", u"#ff0000");                        // the first slash may be missing
        ColouredPage green(u"/colours/green", u"#00ff00");
        EXPECT_TRUE(document->addFixedPage(blue, true));
        EXPECT_TRUE(document->insertFixedPage(&red, nullptr, false));
        EXPECT_FALSE(document->insertFixedPage(&green, std::make_unique<ColouredPage>(u"", u"").get(), false));
        EXPECT_TRUE(document->insertFixedPage(&green, &red, false));
        EXPECT_TRUE(document->removeFixedPage(&green));
        {
            ColouredPage deleted(u"/colours/deleted", u"#ffffff");
            document->addFixedPage(&deleted, false); // the document must forget the page
        }
        auto* const picture = new OPCPart;
        picture->setPath(u"/colours");
        picture->setName(u"small.PNG");
        picture->setInputStream(streamOf(pixel), 0, true);
        EXPECT_EQ(picture->size(), pixel.size());
        package.addPart(picture, u"image/png", true);
        package.setThumbnail(picture);
        package.coreProperties().set(u"title", u"Red & blue");
        package.coreProperties().set(u"title", u"Too late");
        package.coreProperties().set(u"created", u"2025-01-01T00:00:00Z");

        OPCZipWriter writer(new QVXZipFileDescriptor(fileOf(path), 9));
        writer.open();
        package.serialize(&writer);
        writer.close();
        EXPECT_TRUE(deletedPages.empty());
    }
    EXPECT_EQ(deletedPages.size(), 1u);
    EXPECT_EQ(errorsInXPS(path), "");
    EXPECT_EQ(RenderedPage(path, 1).colorAt(20, 15), 0xff0000);
    EXPECT_EQ(RenderedPage(path, 2).colorAt(20, 15), 0x0000ff);

    OPCZipFileReader reader(new QVXZipFileDescriptor(fileOf(path), unzipMode));
    reader.open();
    OPCPackage read;
    for (OPCRelationship* const link : listed(read.relationships()))
        read.deleteRelationship(link); // every package starts with one
    read.readRelationships(&reader);
    EXPECT_EQ(read.relationshipCount(), 3u);
    const OPCRelationship* const properties = read.findRelationship(opc::coreProperties);
    ASSERT_TRUE(properties);
    const std::unique_ptr<QVXInputStream> stream(reader.read(properties->targetURI()));
    read.coreProperties().read(*stream);
    EXPECT_EQ(read.coreProperties().get(u"title"), u"Red & blue");
    EXPECT_EQ(read.coreProperties().get(u"created"), u"2025-01-01T00:00:00Z");
    EXPECT_FALSE(reader.read(u"/none"));
}

// Connects the parts by hand, and writes them to a physical layer of the caller.
TEST(Parts, canBeWrittenWithoutAPackageWriter)
{
    struct MemoryWriter : OPCPhysicalLayerWriter {
        void open() override {}
        void write(const QVXString& part, QVXInputStream& stream) override
        {
            std::string& bytes = parts[part];
            char buffer[1000];
            while (const std::uint64_t count = stream.read(buffer, sizeof buffer))
                bytes.append(buffer, count);
        }
        void close() override {}
        std::map<QVXString, std::string> parts;
    } memory;
    QVXManifest manifest(u"my house");
    const auto section = sheet(1);
    section->rename(u"1");
    manifest.provideInterface(section->buildInterface());
    section->findResourcesByRole(u"thumbnail").get()->setHRef({}); // the name of its part is then generated
    {
        QVXXPackage package;
        package.setQVXDocumentSequence(new QVXXQVXDocumentSequence);
        auto* const document = new QVXXQVXDocument(&manifest);
        EXPECT_TRUE(package.qvxDocumentSequence()->addQVXDocument(document));
        EXPECT_FALSE(package.qvxDocumentSequence()->addQVXDocument(document));
        for (const char16_t* const version : {u"6.00", u"7.00"}) { // the second replaces the first
            auto* const properties = new QVXXQVXProperties;
            properties->setQVXFormatVersion(version);
            document->setQVXProperties(properties, true);
        }
        auto* const part = new QVXXQVXSection(section.get());
        document->addQVXSection(part);
        part->addResourcePart(new QVXXResourcePart(section->findResourcesByRole(u"thumbnail").get()));
        package.serialize(&memory);

        QVXContentManager& libraries = *manifest.contentManager();
        document->addContentPart(new QVXXContentPart(libraries.addContent(u"library")));
        libraries.removeContent(u"library", {});
        EXPECT_EQ(messageOf<QVXNullPointerException>([&] { package.serialize(&memory); }),
            u"A content part was created with no reference to any content.");

        auto deleted = std::make_unique<QVXManifest>(u"deleted");
        const QVXXQVXDocument orphan(deleted.get());
        deleted.reset();
        EXPECT_THROW(orphan.manifest(), QVXIllegalStateException);
    }
    ASSERT_TRUE(memory.parts.contains(u"/qvx/documents/my%20house/manifest.xml"));
    OPCRelationshipContainer links;
    const std::unique_ptr<QVXInputStream> stream(
        streamOf(memory.parts[u"/qvx/documents/my%20house/_rels/manifest.xml.rels"]));
    links.loadRelationships(*stream);
    ASSERT_EQ(links.relationshipCount(), 2u);
    EXPECT_NE(memory.parts[links.findRelationship(relationshipType(u"qvxproperties"))->target].find("7.00"),
        std::string::npos);
    const QVXResource& thumbnail = *section->findResourcesByRole(u"thumbnail").get();
    EXPECT_TRUE(thumbnail.manifestHRef().view().starts_with(u"/qvx/documents/my%20house/sections/"));
    EXPECT_EQ(memory.parts[thumbnail.manifestHRef()], pixel);
    EXPECT_NE(memory.parts[u"_rels/.rels"].find(toUtf8(thumbnail.manifestHRef().view())), std::string::npos);
}

TEST(Parts, throwIfAPageCannotContainAResource)
{
    const char16_t* const incompatible = u"Either the resource role or mime-type is not compatible with FixedPage.";
    const auto section = sheet(1);
    QVXXFixedPage page(section.get());
    const struct {
        void (*add)(QVXXFixedPage& page, QVXXResourcePart& part);
        const char16_t *role, *mime, *message;
    } cases[] = {
        {[](auto& to, auto& part) { to.addGraphicResource(static_cast<QVXGraphicResource*>(part.resource())); },
            u"2d vector markup", u"image/png", incompatible},
        {[](auto& to, auto& part) { to.addRasterPart(&part); }, u"raster overlay", u"image/gif", incompatible},
        {[](auto& to, auto& part) { to.setThumbnailResourcePart(&part); }, u"icon", u"image/png",
            u"A part containing a thumbnail or preview resource was expected"},
        {[](auto& to, auto& part) { to.setThumbnailResourcePart(&part); }, u"preview", u"image/gif",
            u"A part containing a resource with JPEG or PNG MIME type was expected"},
    };
    for (const auto& [add, role, mime, message] : cases) {
        QVXImageResource image({}, role, mime, {});
        QVXXResourcePart part(&image);
        EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&, add = add] { add(page, part); }), message);
    }
    EXPECT_EQ(page.relationshipCount(), 0u);

    QVXFolioSection bare(u"No paper", {}, 0, {}, nullptr);
    QVXXFixedPage blank(&bare);
    blank.addGraphicResource(
        addFile(bare, new QVXGraphicResource({}, u"2d streaming graphics", mimes::fixedPage, {}), fragment(1)));
    EXPECT_EQ(messageOf<QVXInvalidTypeException>([&] { delete blank.getInputStream(); }),
        u"Logical-to-paper transform can only be calculated for FolioSections.");
}
