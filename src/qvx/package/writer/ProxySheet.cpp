#include "qvx/package/writer/ProxySheet.h"

#include "qvx/opc/Constants.h"
#include "qvx/opc/PhysicalLayer.h"
#include "qvx/opc/Relationships.h"
#include "qvx/qvxx/Constants.h"
#include "qvx/xps/ResourceExtractors.h"
#include "qvxcore/Throw.h"
#include "qvxcore/Utf.h"

#include <cstring>
#include <set>

using namespace QVXCore;

namespace QVXToolkit {
namespace {

// An XPS file. It stays open until the last stream is deleted.
class Source {
public:
    Source(const QVXOperation& by, const QVXFile& file) : reader(by), file_(std::make_shared<SharedFile>(file)) {}
    QVXInputStream* read(const QVXString& part)
    {
        return OPCZipFileReader(openArchive(file_, index_).release()).read(part, true);
    }

    const QVXOperation reader;

private:
    std::shared_ptr<const SharedFile> file_;
    ZipNameIndex index_;
};

struct Part {
    QVXString name;
    std::unique_ptr<QVXInputStream> stream;
};

// Some files omit the leading slash of absolute names, so the reference is also tried as it is.
Part partOf(Source& file, const QVXString& reference, const QVXString& from)
{
    for (const QVXString& name : {resolved(reference, from), reference})
        if (std::unique_ptr<QVXInputStream> stream(file.read(name)); stream) return {name, std::move(stream)};
    QVX_THROW_FOR(file.reader, QVXDoesNotExistException, u"The XPS document does not hold a part that it names");
}

template<class Extractor> std::vector<QVXString> sourcesIn(std::unique_ptr<QVXInputStream> stream)
{
    Extractor extractor(stream.release());
    extractor.parse();
    return extractor.sources();
}

Part sequenceOf(Source& file)
{
    const QVXString usual = u"/FixedDocumentSequence.fdseq";
    if (std::unique_ptr<QVXInputStream> stream(file.read(usual)); stream) return {usual, std::move(stream)};
    const std::unique_ptr<QVXInputStream> stream(file.read(u"/_rels/.rels"));
    OPCRelationshipContainer links;
    if (stream) links.loadRelationships(*stream);
    const OPCRelationship* const link = links.findRelationship(opc::fixedRepresentation);
    if (!link) QVX_THROW_FOR(file.reader, QVXDoesNotExistException, u"The file is no XPS document");
    return partOf(file, link->target, u"/");
}

const char16_t* typeOf(XPSPartKind kind, const QVXString& name)
{
    const std::u16string text = lowerCase(name.view());
    switch (kind) {
    case XPSPartKind::font:
        return text.ends_with(u".odttf") ? mimes::obfuscatedFont : u"application/vnd.ms-opentype";
    case XPSPartKind::profile:
        return u"application/vnd.ms-color.iccprofile";
    case XPSPartKind::dictionary:
        return u"application/vnd.ms-package.xps-resourcedictionary+xml";
    case XPSPartKind::image:
        break;
    }
    if (text.ends_with(u".png")) return mimes::png;
    if (text.ends_with(u".jpg") || text.ends_with(u".jpeg")) return mimes::jpeg;
    if (text.ends_with(u".tif") || text.ends_with(u".tiff")) return mimes::tiff;
    return u"image/vnd.ms-photo"; // XPS has no other image formats
}

// Adds pages to a sheet, together with all files that they refer to.
class Collector {
public:
    Collector(Source& file, QVXSection& sheet) : file_(file), sheet_(sheet) {}

    // Returns the content of the page or dictionary without its root element.
    std::unique_ptr<QVXInputStream> take(Part part, const char* root)
    {
        XPSFixedPageResourceExtractor content(part.stream.release(), root);
        content.parse();
        std::unique_ptr<QVXInputStream> markup(content.getFixedPageStream());
        size_ += markup->available();
        if (size_ > maxDocumentSize)
            QVX_THROW_FOR(file_.reader, QVXIOException, u"The pages of the XPS document are too long");
        for (const auto& [reference, named] : content.parts())
            if (named.kind != XPSPartKind::dictionary)
                add(named.kind, partOf(file_, reference, part.name), named.name);
            else if (std::strcmp(root, dictionary) != 0) // dictionaries do not refer to each other
                addDictionary(partOf(file_, reference, part.name), named.name);
        return markup;
    }
    void add(XPSPartKind kind, Part part, const QVXString& name)
    {
        const bool isFont = kind == XPSPartKind::font;
        if (isFont && !fonts_.insert(lowerCase(part.name.view())).second) return; // pages can share fonts
        auto resource = std::make_unique<QVXResource>(isFont ? u"Font File" : u"",
            isFont ? roles::font : roles::rasterReference, typeOf(kind, part.name), QVXString());
        keep(std::move(resource), name, part.stream.release());
    }

private:
    static constexpr const char* dictionary = "ResourceDictionary";

    void addDictionary(Part part, const QVXString& name)
    {
        const QVXString type = typeOf(XPSPartKind::dictionary, part.name);
        const std::unique_ptr<QVXInputStream> content = take(std::move(part), dictionary);
        QVXUUID ids;
        keep(std::make_unique<QVXResource>(QVXString(), roles::graphics2dDictionary, type, QVXString()), name,
            streamOf(documentOf(ids,
                         [&](QVXXMLSerializer& xml) {
                             xml.startElement(dictionary);
                             xml.addAttribute(u"xmlns", opc::xpsSpace);
                             xml.insertXMLStream(content.get());
                             xml.endElement();
                         }),
                true)
                .release());
    }
    void keep(std::unique_ptr<QVXResource> resource, const QVXString& name, QVXInputStream* bytes)
    {
        constexpr std::uint64_t maxNameLength = 200;
        resource->setPinnedName(name.length() > maxNameLength ? QVXString() : name);
        resource->setInputStream(bytes, 0);
        sheet_.addResource(std::move(resource));
    }

    Source& file_;
    QVXSection& sheet_;
    std::set<std::u16string> fonts_;
    std::uint64_t size_ = 0;
};

}

std::unique_ptr<QVXSection> createProxySheet(const QVXFile& xps, QVXUUID& ids)
{
    QVXPaper paper;
    paper.show = true;
    paper.units = 1;
    paper.width = paper.clip[2] = 8.5;
    paper.height = paper.clip[3] = 11;
    auto sheet = std::make_unique<QVXFolioSection>(
        u"Proxy Page", QVXString(), 1, QVXSource(u"QVXXPackageWriter", u"QVXToolkit", {}), &paper);
    sheet->rename(ids.next(false));
    sheet->setBehavior({.renameOnPublish = false});

    Source file(QVX_OPERATION, xps);
    Collector collector(file, *sheet);
    QVXGraphicResource* last = nullptr;
    std::set<std::u16string> pages; // a page that is listed twice would only cover itself
    Part sequence = sequenceOf(file);
    for (const QVXString& documentName : sourcesIn<XPSDocRefResourceExtractor>(std::move(sequence.stream))) {
        Part document = partOf(file, documentName, sequence.name);
        for (const QVXString& pageName : sourcesIn<XPSFixedDocumentResourceExtractor>(std::move(document.stream))) {
            if (!pages.insert(lowerCase(resolved(pageName, document.name).view())).second) continue;
            Part page = partOf(file, pageName, document.name);
            const QVXString name = page.name;
            std::unique_ptr<QVXInputStream> markup = collector.take(std::move(page), "FixedPage");
            last = sheet->addResource(std::make_unique<QVXGraphicResource>(
                u"ProxyFixedPage", roles::graphics2d, mimes::fixedPage, QVXString()));
            last->setObjectID(ids.next(true));
            for (const int i : {0, 5, 10, 15})
                last->transform[i] = 1 / 96.;
            last->extents[2] = paper.width;
            last->extents[3] = paper.height;
            last->setInputStream(markup.release(), 0);

            std::unique_ptr<QVXInputStream> links(file.read(relationshipsOf(name)));
            if (!links) continue;
            for (const QVXString& target : sourcesIn<XPSFontResourceExtractor>(std::move(links)))
                collector.add(XPSPartKind::font, partOf(file, target, name),
                    target.substring(target.view().find_last_of(u"/\\") + 1));
        }
    }
    if (last)
        for (const char16_t* const role : {roles::rasterReference, roles::graphics2dDictionary, roles::font})
            for (auto file = sheet->findResourcesByRole(role); file.valid(); file.next())
                last->addRelationship(new QVXResourceRelationship(file.get(), QVXXXML::lookup(role)));
    return sheet;
}

}
