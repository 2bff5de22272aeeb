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
#include <strings.h>

using namespace QVXCore;

namespace QVXToolkit {
namespace {

// The file stays open until the last stream is gone.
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

// Files name their parts from the root, as they should be looked up, or from the part that refers to them.
Part partOf(Source& file, const QVXString& reference, const QVXString& from)
{
    for (const QVXString& name : {reference, resolved(reference, from)})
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

// The name decides how a font is obfuscated, so its part must keep it.
QVXString fontName(const QVXString& target)
{
    const QVXString name = target.substring(target.view().find_last_of(u"/\\") + 1);
    return name.length() > 200 ? QVXString() : name;
}

const char16_t* imageType(const QVXString& name)
{
    const std::string text = toUtf8(name.view());
    const char* const dot = std::strrchr(text.c_str(), '.');
    const auto endsIn = [&](const char* ending) { return dot && strcasecmp(dot + 1, ending) == 0; };
    if (endsIn("png")) return mimes::png;
    if (endsIn("jpg") || endsIn("jpeg")) return mimes::jpeg;
    if (endsIn("tif") || endsIn("tiff")) return mimes::tiff;
    return u"image/vnd.ms-photo"; // XPS knows no others
}

}

std::unique_ptr<QVXSection> proxySheetOf(const QVXFile& xps, QVXUUID& ids)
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
    QVXGraphicResource* last = nullptr;
    std::uint64_t size = 0;
    std::set<QVXString> fonts; // many pages may share one
    Part sequence = sequenceOf(file);
    for (const QVXString& documentName : sourcesIn<XPSDocRefResourceExtractor>(std::move(sequence.stream))) {
        Part document = partOf(file, documentName, sequence.name);
        for (const QVXString& pageName : sourcesIn<XPSFixedDocumentResourceExtractor>(std::move(document.stream))) {
            Part page = partOf(file, pageName, document.name);
            XPSFixedPageResourceExtractor content(page.stream.release());
            content.parse();
            std::unique_ptr<QVXInputStream> markup(content.getFixedPageStream());
            size += markup->available();
            if (size > longestDocument) QVX_THROW(QVXIOException, u"The pages of the XPS document are too long");
            last = new QVXGraphicResource(u"ProxyFixedPage", roles::graphics2d, mimes::fixedPage, {});
            last->setObjectID(ids.next(true));
            for (const int i : {0, 5, 10, 15})
                last->transform[i] = 1 / 96.;
            last->extents[2] = paper.width;
            last->extents[3] = paper.height;
            last->setInputStream(markup.release(), 0);
            sheet->addResource(last, true, true, true, nullptr);

            for (const auto& [source, name] : content.images()) {
                Part part = partOf(file, source, page.name);
                auto* const image = new QVXResource({}, roles::rasterReference, imageType(source), {});
                image->setPinnedName(name);
                image->setInputStream(part.stream.release(), 0);
                sheet->addResource(image, true, true, true, nullptr);
            }
            std::unique_ptr<QVXInputStream> links(file.read(relationshipsOf(page.name)));
            if (!links) continue;
            for (const QVXString& target : sourcesIn<XPSFontResourceExtractor>(std::move(links))) {
                Part part = partOf(file, target, page.name);
                if (!fonts.insert(part.name).second) continue;
                auto* const font = new QVXResource(u"Font File", roles::font, mimes::obfuscatedFont, {});
                font->setPinnedName(fontName(target));
                font->setInputStream(part.stream.release(), 0);
                sheet->addResource(font, true, true, true, nullptr);
            }
        }
    }
    if (last)
        for (const char16_t* const role : {roles::rasterReference, roles::font})
            for (auto file = sheet->findResourcesByRole(role); file.valid(); file.next())
                last->addRelationship(new QVXResourceRelationship(file.get(), QVXXXML::lookup(role)));
    return sheet;
}

}
