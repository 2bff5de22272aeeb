#include "qvx/qvxx/DocumentParts.h"

#include "qvx/qvxx/Constants.h"
#include "qvx/xml/Attributes.h"
#include "qvx/xml/PlannedReader.h"
#include "qvx/xml/Settings.h"
#include "qvxcore/CompressionStreams.h"
#include "qvxcore/Throw.h"

using namespace QVXCore;

namespace QVXToolkit {

QVXXResourcePart::QVXXResourcePart(QVXResource* resource, const QVXString& password) : password_(password)
{
    if (!resource) QVX_THROW(QVXNullPointerException, u"The resource pointer was NULL.");
    share(resource);
}

QVXResource* QVXXResourcePart::resource() const
{
    if (resources_.empty()) QVX_THROW(QVXIllegalStateException, u"The resource of this part was deleted");
    return resources_[0];
}

QVXInputStream* QVXXResourcePart::getInputStream()
{
    std::unique_ptr<QVXInputStream> stream(resource()->getEntryStream());
    if (!stream || password_.empty()) return stream.release();
    stream = std::make_unique<QVXCompressingInputStream>(stream.release(), 9);
    return new QVXEncryptingInputStream(stream.release(), zipKeysOf(password_));
}

QVXXQVXSection::QVXXQVXSection(QVXSection* section) : section_(section)
{
    if (!section) QVX_THROW(QVXInvalidArgumentException, u"A valid QVXSection must be passed");
    setName(u"descriptor.xml");
}

void QVXXQVXSection::addResourcePart(QVXXResourcePart* part)
{
    if (!part) return;
    if (!resources_.add(part, !part->owner())) return;
    addRelationship(part, relationshipType(u"requiredresource"));
    if (const char16_t* const type = QVXXXML::lookup(part->resource()->role())) addRelationship(part, type);
}

void QVXXQVXSection::setPath(const QVXString& path)
{
    OPCXMLPart::setPath(path);
    auto descriptors = section_->findResourcesByRole(roles::descriptor);
    if (!descriptors.valid()) return;
    descriptors.get()->setPartName(name());
    descriptors.get()->beginWriting(uri());
}

void QVXXQVXSection::serializeXML(QVXXMLSerializer& xml) { section_->writeDocument(xml); }

QVXXContentPart::QVXXContentPart(QVXContent* content) : content_(content)
{
    if (!content) QVX_THROW(QVXNullPointerException, u"The content pointer cannot be null in a content part.");
}

QVXXDocumentPresentationsPart::QVXXDocumentPresentationsPart(QVXPackageContentPresentations* presentations)
    : presentations_(presentations)
{
    if (!presentations)
        QVX_THROW(QVXNullPointerException,
            u"A document presentations part was created with no reference to any presentations.");
}

QVXXQVXDocument::QVXXQVXDocument(QVXManifest* manifest) : manifest_(manifest)
{
    if (!manifest) QVX_THROW(QVXNullPointerException, u"The manifest pointer cannot be null in the QVXDocument.");
    setName(u"manifest.xml");
}

void QVXXQVXDocument::setQVXProperties(QVXXQVXProperties* properties, bool own)
{
    if (!properties) QVX_THROW(QVXNullPointerException, u"A valid QVX properties part must be provided");
    replacePart(*this, qvxProperties_, properties, own, relationshipType(u"qvxproperties"));
}

void QVXXQVXDocument::setCustomProperties(QVXXCustomProperties* properties, bool own)
{
    if (!properties) QVX_THROW(QVXNullPointerException, u"A valid custom properties part must be provided");
    replacePart(*this, customProperties_, properties, own, relationshipType(u"customproperties"));
}

void QVXXQVXDocument::addContentPart(QVXXContentPart* part)
{
    if (!part) return;
    if (!contents_.add(part, true)) return;
    addRelationship(part, relationshipType(u"content"));
}

void QVXXQVXDocument::setDocumentPresentationsPart(QVXXDocumentPresentationsPart* part)
{
    if (part == presentations_.get()) return;
    if (presentations_) deleteRelationshipsByTarget(presentations_.get());
    presentations_.reset(part, true); // deletes the old part, unless it belongs to another document now
    if (part) addRelationship(part, relationshipType(u"documentpresentations"));
}

void QVXXQVXDocument::addQVXSection(QVXXQVXSection* part)
{
    if (!part) return;
    if (!sections_.add(part, true)) return;
    addRelationship(part, relationshipType(u"section"));
}

bool QVXXQVXDocumentSequence::addQVXDocument(QVXXQVXDocument* document)
{
    if (document && !documents_.add(document, true)) return false;
    addRelationship(document, relationshipType(u"document"));
    return true;
}

void QVXXQVXDocumentSequence::serializeXML(QVXXMLSerializer& xml)
{
    QVXString space(namespaceRoot);
    space.append(u"/qvxx/2006/11");
    xml.emitXMLHeader();
    xml.startElement("QVXDocumentSequence"_x.text);
    xml.addAttribute("xmlns"_x.text, space);
    for (const QVXXQVXDocument* const document : documents()) {
        xml.startElement("ManifestReference"_x.text);
        xml.addAttribute("Source"_x.text, document->uri());
        xml.endElement();
    }
    xml.endElement();
}

void QVXXQVXDocumentSequence::read(QVXInputStream& stream)
{
    struct Reader : QVXXMLCallback {
        explicit Reader(std::vector<QVXString>& to) : to(to) {}
        void notifyStartElement(const char* element, const char** attributes) override
        {
            if (std::strcmp(element, "ManifestReference") != 0) return;
            if (to.size() >= maxLargeXMLElements) QVX_THROW(QVXIOException, u"The document has too many elements");
            AttributeReader(attributes, noPrefix).text("Source"_x, to.emplace_back());
        }
        std::vector<QVXString>& to;
    } reader(references_);
    parseXMLStream(reader, stream);
}

}
