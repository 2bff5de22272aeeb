#include "Packages.h"
#include "RenderedPage.h"

#include "MessageOf.h"
#include "qvxcore/Utf.h"
#include "qvxcore/ZipStreams.h"
#include "qvxcore/zip/ZipArchive.h"

#include <gtest/gtest.h>

#include <set>

namespace {

std::unique_ptr<QVXOrbisSection> model()
{
    auto section = std::make_unique<QVXOrbisSection>(u"Model", QVXString(), 0, QVXSource(u"house", u"test", {}));
    addFile(*section, new QVXGraphicResource({}, u"3d streaming graphics", u"application/x-w3d", {}), "BSF");
    return section;
}

}

TEST(Packages, showTheirSheetsInAnyXPSViewer)
{
    const TempFolder folder;
    const std::string path = folder / "package.xps";
    const auto writer = writerOf(true, path);
    fill(*writer);
    write(*writer);
    const RenderedPage page(path, 2);
    EXPECT_EQ(std::pair(page.width, page.height), std::pair(384, 288));
    EXPECT_EQ(page.colorAt(120, 120), 0x0000ff);
    EXPECT_EQ(page.colorAt(20, 268), 0xff0000); // the square, at the lower left
    EXPECT_EQ(page.colorAt(300, 40), 0xffffff);
}

TEST(Packages, showImagesWhereTheyBelong)
{
    const TempFolder folder;
    const std::string path = folder / "package.xps";
    const auto writer = writerOf(true, path);
    QVXPaper paper; // 48 pixels wide and high, while the image has 96
    paper.units = 1;
    paper.width = paper.height = 0.5;
    const double size[] = {0, 0, 96, 96}, whole = 0.5 / 96, half = whole / 2;
    const double transforms[][16] = {
        {whole, 0, 0, 0, 0, whole, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1},
        {0, whole, 0, 0, -half, 0, 0, 0, 0, 0, 1, 0, 0.25, 0, 0, 1}, // turned to the left, and half as wide
    };
    for (const auto& transform : transforms) {
        auto sheet =
            std::make_unique<QVXFolioSection>(u"Scan", QVXString(), 0, QVXSource(u"house", u"test", {}), &paper);
        addFile(*sheet, new QVXImageResource({}, u"raster overlay", u"image/png", {}), readFile("samples/planks.png"))
            ->setPlacement(transform, size, nullptr);
        writer->addSection(sheet.release());
    }
    write(*writer);
    EXPECT_NE(RenderedPage(path, 1).colorAt(44, 44), 0xffffff);
    const RenderedPage turned(path, 2);
    EXPECT_NE(turned.colorAt(4, 4), 0xffffff);
    EXPECT_NE(turned.colorAt(20, 44), 0xffffff);
    EXPECT_EQ(turned.colorAt(28, 24), 0xffffff);
}

// The pages come from an XPS document with other names and prefixes, and refer to parts of many kinds. The document is
// deleted before the package is written.
TEST(Packages, showProxyPagesForSectionsWithoutPages)
{
    const std::string space = "http://schemas.microsoft.com/xps/2005/06", xps = "xmlns=\"" + space + "\"";
    const std::string start = "<FixedPage " + xps +
        " xmlns:x=\"http://schemas.microsoft.com/xps/2005/06/resourcedictionary-key\" Width=\"816\" Height=\"1056\">";
    const auto relationships = [](const std::string& type, const std::string& target) {
        return "<Relationships xmlns=\"http://schemas.openxmlformats.org/package/2006/relationships\"><Relationship "
               "Id=\"a\" Type=\"http://schemas.microsoft.com/xps/2005/06/" +
            type + "\" Target=\"" + target + "\"/></Relationships>";
    };
    for (const char16_t* const password : {u"", u"secret"}) {
        SCOPED_TRACE(*password ? "with a password" : "without a password");
        const TempFolder folder;
        const std::string path = folder / "package.xps", other = folder / "other.xps";
        writeArchive(other,
            {{"_rels/.rels", relationships("fixedrepresentation", "/All.fdseq")},
                {"All.fdseq",
                    "<FixedDocumentSequence " + xps +
                        "><DocumentReference Source=\"Documents/1/F.fdoc\"/></FixedDocumentSequence>"},
                {"Documents/1/F.fdoc",
                    "<FixedDocument " + xps +
                        "><PageContent Source=\"Pages/1.fpage\"/><PageContent "
                        "Source=\"/Documents/1/Pages/2.fpage\"/></FixedDocument>"},
                {"Documents/1/Pages/1.fpage",
                    start +
                        "<FixedPage.Resources><ResourceDictionary Source=\"../Brushes.xaml\"/></FixedPage.Resources>"
                        "<Path Fill=\"{StaticResource b}\" Data=\"M 0,0 L 96,0 96,96 0,96 z\"/></FixedPage>"},
                {"Documents/1/Brushes.xaml",
                    "<p:ResourceDictionary xmlns:p=\"" + space + "\" xmlns:x=\"" + space +
                        "/resourcedictionary-key\"><p:SolidColorBrush x:Key=\"b\" "
                        "Color=\"#00ff00\"/></p:ResourceDictionary>"},
                {"Documents/1/Pages/_rels/1.fpage.rels",
                    relationships("required-resource", "../Fonts/0D2B7E5C-0000-4000-8000-000000000000.ODTTF")},
                {"Documents/1/Fonts/0D2B7E5C-0000-4000-8000-000000000000.ODTTF", "letters"},
                {"Documents/1/Pages/2.fpage",
                    "<p:FixedPage xmlns:p=\"" + space +
                        "\"><p:Path Fill=\"#0000ff\" Data=\"M 96,0 L 192,0 192,96 96,96 z\"/>"
                        "<p:Path Data=\"M 192,0 L 288,0 288,96 192,96 z\"><p:Path.Fill><p:ImageBrush "
                        "ImageSource=\"{ColorConvertedBitmap ../Images/red.PNG /reds.icc}\" ViewboxUnits=\"Absolute\" "
                        "ViewportUnits=\"Absolute\" Viewbox=\"0,0,1,1\" Viewport=\"192,0,96,96\"/></p:Path.Fill>"
                        "</p:Path></p:FixedPage>"},
                {"reds.icc", "a profile"}, {"documents/1/IMAGES/red.PNG", pixel}});
        QVXXPackageWriter writer(fileOf(path), password);
        writer.addProxyPage(other.c_str());
        std::filesystem::remove(other);
        writer.addSection(sheet(1).release());
        writer.addSection(model().release());
        write(writer);

        const RenderedPage page(path, *password ? 1 : 2); // in place of the model, or of both
        EXPECT_EQ(std::pair(page.width, page.height), std::pair(816, 1056));
        EXPECT_EQ(page.colorAt(40, 40), 0x00ff00);
        EXPECT_EQ(page.colorAt(140, 40), 0x0000ff);
        EXPECT_EQ(page.colorAt(240, 40), 0xff0000);
        EXPECT_EQ(page.colorAt(40, 140), 0xffffff);
        EXPECT_EQ(outputOf("unzip -Z1 " + path + " | grep -c '[.]fpage$'"), "2\n");
        EXPECT_EQ(outputOf("unzip -p " + path + " | grep -ac 'a profile'"), "1\n");
        EXPECT_EQ(outputOf("unzip -p " + path + " '*/0D2B7E5C-0000-4000-8000-000000000000.ODTTF'"), "letters");
        EXPECT_EQ(errorsInXPS(path), "");
        QVXPackageReader reader(fileOf(path), password);
        EXPECT_EQ(reader.getManifest()->sections().size(), 2u); // the pages do not count as a sheet
    }
}

TEST(Packages, showAProxyWhereItWasLastRequested)
{
    const TempFolder folder;
    const std::string path = folder / "package.xps";
    QVXXPackageWriter writer(fileOf(path), {});
    writer.addSection(sheet(1).release());
    QVXSection* const proxy = sheet(9).release();
    writer.addProxyGraphicsSection(proxy, static_cast<unsigned>(Proxy::withoutPages), false);
    writer.addProxyGraphicsSection(proxy, static_cast<unsigned>(Proxy::always), true);
    write(writer);
    EXPECT_EQ(RenderedPage(path, 1).colorAt(180, 280), 0x0000ff); // below the shape of the first sheet
    EXPECT_EQ(RenderedPage(path, 2).colorAt(180, 280), 0xffffff);
}

TEST(Packages, extractedPagesReferToFontsInTheSameFolder)
{
    XPSFixedPageResourceExtractor page(streamOf(
        "<FixedPage><Glyphs Name=\"title\" FontUri=\"/a/F.odttf\"/><Glyphs FontUri=\"G.odttf\"/></FixedPage>"));
    page.parse();
    EXPECT_EQ(readAll(page.getFixedPageStream()), "<Glyphs FontUri=\"F.odttf\"/><Glyphs FontUri=\"G.odttf\"/>");
    EXPECT_THROW(page.parse(), QVXIllegalStateException);
    XPSFontResourceExtractor fonts(
        streamOf("<a><Relationship Target=\"/a/F.odttf\"/><Relationship Target=\"/a/image.png\"/></a>"));
    fonts.parse();
    EXPECT_EQ(fonts.sources(), std::vector<QVXString>{u"/a/F.odttf"});
}

TEST(Packages, rejectProxyPagesThatAreNotAnXPSDocument)
{
    const TempFolder folder;
    const std::string other = folder / "other.xps";
    QVXXPackageWriter writer(fileOf(folder / "package"), {});
    writeFile(other, "no archive at all, but long enough to be one");
    EXPECT_EQ(messageOf<QVXIOException>([&] { writer.addProxyPage(other.c_str()); }),
        u"Failed to open zip archive for unzipping");
    writeArchive(other, {{"a.txt", "a"}});
    EXPECT_EQ(messageOf<QVXDoesNotExistException>([&] { writer.addProxyPage(other.c_str()); }),
        u"The file is no XPS document");
    writeArchive(other, {{"FixedDocumentSequence.fdseq", "<a><DocumentReference Source=\"/1.fdoc\"/></a>"}});
    EXPECT_EQ(messageOf<QVXDoesNotExistException>([&] { writer.addProxyPage(other.c_str()); }),
        u"The XPS document does not hold a part that it names");
}

TEST(Packages, rejectGraphicsThatAreNotWellFormed)
{
    const TempFolder folder;
    const auto writer = writerOf(true, folder / "package");
    auto section = sheet(1);
    section->findResourcesByRole(u"2d streaming graphics").get()->setInputStream(streamOf("<Canvas/><Path>"), 0);
    writer->addSection(section.release());
    EXPECT_EQ(messageOf<QVXIOException>([&] { write(*writer); }),
        u"The graphics of a page cannot be read: mismatched tag [line: 1]");
}

// Covers fonts with equal names, resources without a descriptor, links, and parts that only the caller knows.
TEST(Packages, containEveryPartThatTheyLinkTo)
{
    struct Extras : QVXPackageWriter::UndeclaredResource::Provider,
                    QVXPackageWriter::UndeclaredPackageRelationships::Provider {
        void provide(QVXPackageWriter::UndeclaredResource::Receiver& to) override
        {
            QVXBufferInputStream bytes("extra", 5);
            to.receive(u"more/extra.txt", &bytes, 9);
        }
        void provide(QVXPackageWriter::UndeclaredPackageRelationships::Receiver& to) override
        {
            to.receive({u"http://example.org/extra", u"/more/extra.txt", u"extra"});
        }
    } extras;
    for (const char16_t* const password : {u"", u"secret"}) {
        const TempFolder folder;
        const std::string path = folder / "package";
        QVXXPackageWriter writer(fileOf(path), password);
        writer.setUndeclaredResourceProvider(&extras);
        writer.setUndeclaredPackageRelationshipsProvider(&extras);
        auto first = sheet(1);
        for (const char16_t* const role : {u"font", u"font", u"texture", u"texture"}) {
            auto* const resource = new QVXResource({}, role, u"application/vnd.ms-package.obfuscated-opentype", {});
            resource->setPinnedName(u"Letters.odttf");
            resource->addRelationship(
                new QVXResourceRelationship(first->findResourcesByRole(u"2d streaming graphics").get(), u"drawn"));
            addFile(*first, resource, role == std::u16string_view(u"font") ? "letters" : "texture");
        }
        writer.addSection(first.release());
        auto* const custom = new QVXSection(u"custom", u"Custom", {}, 1, 0, {});
        custom->setBehavior({.writeDescriptor = false, .listResourcesInManifest = false});
        addFile(*custom, new QVXResource({}, u"metadata", u"text/plain", {}), "notes");
        addFile(*custom, new QVXResource({}, u"metadata", {}, {}), "of no type");
        writer.addSection(custom);
        auto* const odd = new QVXFolioGlobalSection(u"For all/100 %, \u00fc?.", u"Odd", nullptr);
        auto* const named = new QVXResource({}, u"metadata", u"text/plain", {});
        named->setPinnedName(u"a #1 & \u00fc.txt");
        addFile(*odd, named, "odd");
        writer.addGlobalSection(odd);
        writer.getContentManager()->addContent(u"a/b c")->addEntity(u"door");
        write(writer);
        EXPECT_EQ(errorsInXPS(path), "");

        QVXZipFileDescriptor archive(fileOf(path), unzipMode);
        ZipNameIndex index;
        archive.openIndexed(index);
        std::map<std::string, int> linked; // by file extension
        for (const auto& [name, about] : index->entries) {
            if (!name.ends_with(u".rels")) continue;
            const std::unique_ptr<QVXInputStream> stream(archive.unzip(QVXString(name), {}));
            std::set<QVXString> ids;
            OPCRelationshipContainer links;
            links.loadRelationships(*stream);
            for (const OPCRelationship& link : links.allRelationships()) {
                EXPECT_TRUE(archive.locate(link.target)) << toUtf8(link.target.view());
                EXPECT_TRUE(ids.insert(link.id).second);
                if (link.type == relationshipType(u"requiredresource") || link.type == u"drawn")
                    ++linked[std::filesystem::path(toUtf8(link.target.view())).extension()];
            }
        }
        // Both fonts share one part, so there are three .odttf files. Protected sheets have no links of their own.
        const std::map<std::string, int> plain{{"", 1}, {".fpage", 4}, {".odttf", 3}, {".png", 2}, {".txt", 2}};
        if (!*password) {
            EXPECT_EQ(linked, plain);
        }
        QVXPackageReader reader(fileOf(path), password);
        QVXSection& read = *reader.getManifest()->sections()[0];
        read.readDescriptor(nullptr);
        for (auto fonts = read.findResourcesByRole(u"font"); fonts.valid(); fonts.next())
            EXPECT_EQ(readAll(fonts.get()->getInputStream()), "letters");
        EXPECT_EQ(readAll(reader.extract(u"/more/extra.txt", false)), "extra");
        QVXSection& global = *reader.getManifest()->globalSections()[0];
        global.readDescriptor(nullptr);
        EXPECT_EQ(readAll(global.findResourcesByRole(u"metadata").get()->getInputStream()), "odd");
        QVXContent* const content = reader.getManifest()->contentManager()->getContent(u"a/b c");
        content->load(nullptr, QVXContentReader::allParts);
        EXPECT_TRUE(content->findElement(u"door"));
    }
}

// Covers names that would become equal names of parts, equal ids, and graphics without paper.
TEST(Packages, doNotMixUpSectionsWithSimilarNames)
{
    const TempFolder folder;
    const std::string path = folder / "package";
    QVXXPackageWriter writer(fileOf(path), {});
    const std::vector<std::string> names{"Plan", "plan", "a/b", "a_b", "a%2Fb"};
    for (const std::string& name : names) {
        auto section = sheet(1);
        section->rename(name.c_str());
        section->setBehavior({.renameOnPublish = false});
        auto* const about = addFile(*section, new QVXResource({}, u"metadata", u"text/plain", {}), name);
        about->setObjectID(u"about");
        addFile(*section, new QVXResource({}, u"note", u"text/plain", {}), "note")->addRelationship(about, u"about");
        writer.addSection(section.release());
    }
    auto* const bare = new QVXFolioSection(u"Without paper", {}, 0, {}, nullptr);
    addFile(*bare, new QVXGraphicResource({}, u"2d streaming graphics", mimes::fixedPage, {}), fragment(1));
    writer.addSection(bare);
    auto marked = model();
    addFile(*marked, new QVXImageResource({}, u"raster overlay", u"image/png", {}), pixel);
    writer.addSection(marked.release());
    write(writer);
    EXPECT_EQ(errorsInXPS(path), "");

    QVXPackageReader reader(fileOf(path), {});
    const std::vector<QVXSection*>& sections = reader.getManifest()->sections();
    for (std::size_t i = 0; i < names.size(); ++i) {
        OPCRelationshipContainer links;
        const std::unique_ptr<QVXInputStream> stream(
            reader.extract(relationshipsOf(sections.at(i)->findResourcesByRole(u"note").get()->href()), false));
        links.loadRelationships(*stream);
        EXPECT_EQ(readAll(reader.extract(links.findRelationship(u"about")->target, false)), names[i]);
    }
    EXPECT_EQ(
        readAll(sections.at(5)->findResourcesByRole(u"2d streaming graphics").get()->getInputStream()), fragment(1));
}

// Copies a sheet from format to format and back. Fonts with equal names share a part, but stay two resources.
TEST(Packages, pagesFindTheirResourcesAfterAChangeOfFormat)
{
    const TempFolder folder;
    const std::string path = folder / "package";
    auto first = sheet(1);
    addFile(*first, new QVXGraphicResource({}, u"2d vector overlay", mimes::fixedPage, {}),
        "<Canvas><Glyphs FontUri=\"/Fonts/Key.odttf\"/><Path><Path.Fill><ImageBrush ImageSource=\"../a/wood.png\"/>"
        "</Path.Fill></Path></Canvas>");
    auto* const text = addFile(*first, new QVXResource({}, u"note", u"text/plain", {}), "note");
    const std::pair<const char16_t*, const char16_t*> files[] = {
        {u"font", u"Key.odttf"}, {u"font", u"Key.odttf"}, {u"raster reference", u"wood.png"}};
    for (const auto& [role, name] : files) {
        auto* const resource = addFile(*first, new QVXResource({}, role, mimes::obfuscatedFont, {}), "bytes");
        resource->setPinnedName(name);
        text->addRelationship(resource, u"with");
    }
    std::unique_ptr<QVXPackageReader> reader;
    QVXSection* section = first.release(); // the first writer takes it over
    for (const bool xps : {true, false, false, true, false, true}) {
        const auto writer = writerOf(xps, path);
        writer->addSection(section);
        write(*writer);
        if (xps && reader) {
            EXPECT_EQ(errorsInXPS(path), "");
        }
        reader = std::make_unique<QVXPackageReader>(fileOf(path), QVXString());
        section = reader->getManifest()->sections().at(0);
        section->readDescriptor(nullptr);
        int fonts = 0;
        for (auto font = section->findResourcesByRole(u"font"); font.valid(); font.next(), ++fonts)
            EXPECT_EQ(readAll(font.get()->getInputStream()), "bytes");
        EXPECT_EQ(fonts, 2);
    }
}
