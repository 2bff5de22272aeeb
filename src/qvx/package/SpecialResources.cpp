#include "qvx/package/SpecialResources.h"

#include "qvx/package/Content.h"
#include "qvx/package/Manifest.h"
#include "qvx/package/reader/PackageReader.h"
#include "qvx/xml/Attributes.h"
#include "qvx/xml/ByteSource.h"
#include "qvxcore/Scope.h"
#include "qvxcore/Throw.h"

using namespace QVXCore;

namespace QVXToolkit {

template<class Io> void QVXFontResource::fields(Io& io)
{
    const auto code = [&](const XMLName& name, int& field, std::initializer_list<const char16_t*> texts) {
        int known = field < 1 ? static_cast<int>(texts.size()) : field; // unknown codes are written as the last text
        io.choice(name, known, texts, 1);
        if constexpr (Io::reading) field = known;
    };
    io.number("request"_x, request);
    code("privilege"_x, privilege, {u"previewPrint", u"editable", u"installable", u"noEmbedding"});
    code("characterCode"_x, characterCode, {u"unicode", u"symbol", u"glyphIdx"});
    io.text("logfontName"_x, logfontName);
    io.text("canonicalName"_x, canonicalName);
}

void QVXFontResource::parseAttributeList(const char** attributes)
{
    QVXResource::parseAttributeList(attributes);
    AttributeReader in(attributes, widePrefixes);
    fields(in);
}

const XMLName& QVXFontResource::elementName() const { return "FontResource"_x; }

void QVXFontResource::writeAttributes(QVXXMLSerializer& xml, unsigned flags)
{
    QVXResource::writeAttributes(xml, flags);
    AttributeWriter out(xml);
    fields(out);
}

QVXSectionContentResource::QVXSectionContentResource(QVXContent* content)
    : QVXResource({}, roles::contentDefinition, mimes::xml, {})
{
    if (!content) QVX_THROW(QVXNullPointerException, u"An null content pointer was passed to the resource.");
    addContentID(content->id());
    setObjectID(content->getIDProvider()->next(true));
    content->_addResourceObjectID(objectID());
    hold(content_, content, true);
}

void QVXSectionContentResource::setObjectID(const QVXString& id)
{
    if (content_) content_->_updateResourceObjectID(objectID(), id);
    QVXResource::setObjectID(id);
}

void QVXSectionContentResource::setInputStream(QVXInputStream* stream, std::uint64_t size)
{
    if (content_) content_->unloadResourceInstances(objectID(), false);
    hasOriginalIds_ = content_ && !content_->hasFormerIds();
    QVXResource::setInputStream(stream, size);
}

void QVXSectionContentResource::parseAttributeList(const char** attributes)
{
    QVXResource::parseAttributeList(attributes);
    if (contentIDs().empty())
        QVX_THROW(QVXUnexpectedException, u"Cannot create a section content resource without a valid content.");
    QVXContentManager* const manager =
        libraryPackage_.reader() ? libraryPackage_.reader()->getManifest()->contentManager() : nullptr;
    if (!manager) QVX_THROW(QVXUnexpectedException, u"The manifest did not return a valid content manager.");
    QVXContent* const content = manager->getContent(contentIDs().front());
    if (!content)
        QVX_THROW(QVXUnexpectedException, u"A content with the given ID was not found in the content manager");
    hold(content_, content, true);
}

void QVXSectionContentResource::readStored(QVXContentResourceReader* filter)
{
    if (!content_ || !content_->isUnread(objectID())) return;
    const std::unique_ptr<QVXInputStream> stream = openDocument(filter);
    if (!stream) return;
    content_->complete();
    content_->readInstances(*stream, objectID(), filter, !stored() && !hasOriginalIds_);
}

bool QVXSectionContentResource::isGeneratedFromLibrary() const
{
    // The document may still have the former ids. With an entry in the library, its instances are read from the
    // document and written with the new ids.
    if (content_ && content_->hasFormerIds()) content_->_addResourceObjectID(objectID());
    return content_ && content_->_hasResourceObjectID(objectID());
}

std::unique_ptr<QVXInputStream> QVXSectionContentResource::generateDocument()
{
    QVXUUID ids;
    return streamOf(documentOf(*this, instancesFormat, ids), true);
}

QVXInputStream* QVXSectionContentResource::getInputStream(bool cache)
{
    if (!content_ && !libraryPackage_) QVX_THROW(QVXUnexpectedException, u"Content object is null");
    if (!isGeneratedFromLibrary()) return QVXResource::getInputStream(cache);
    if (wasGenerated_ && !content_->isPending(objectID()) && !content_->hasFormerIds())
        if (QVXInputStream* const stored = QVXResource::getInputStream(cache)) return stored;
    std::unique_ptr<QVXInputStream> stream = generateDocument();
    wasGenerated_ = true;
    return stream.release();
}

void QVXSectionContentResource::writeAttributes(QVXXMLSerializer& xml, unsigned flags)
{
    if (isGeneratedFromLibrary()) storeDocument(generateDocument());
    QVXResource::writeAttributes(xml, flags);
}

void QVXSectionContentResource::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (flags & instancesFormat) {
        if (!content_) QVX_THROW(QVXUnexpectedException, u"Content object is null");
        readStored();
        DocumentMemory::limit(xml, maxXMLElements);
        xml.startElement("SectionContent"_x.text, namespaceXML(flags));
        declareSchema(xml, u"QVX-ContentResource:", version_, u"sectioncontent.xsd");
        xml.addAttribute("version"_x.text, version_);
        const ScopeExit back([this] { content_->setCurrentResource({}); });
        content_->setCurrentResource(objectID());
        content_->serializeXML(xml, flags);
        xml.endElement();
    } else if ((flags & manifestFormat) || !(flags & descriptorFormat))
        QVXResource::serializeXML(xml, flags);
    else if (flags & elementOpen)
        writeAttributes(xml, flags);
    else {
        xml.startElement(elementName().text, namespaceXML(flags));
        writeAttributes(xml, flags);
        xml.endElement();
    }
}

QVXInputStream* QVXObjectDefinitionResource::getInputStream(bool)
{
    QVXUUID ids;
    return streamOf(documentOf(*this, definitionsFormat, ids), true).release();
}

void QVXObjectDefinitionResource::writeAttributes(QVXXMLSerializer& xml, unsigned flags)
{
    storeDocument(std::unique_ptr<QVXInputStream>(getInputStream()));
    QVXResource::writeAttributes(xml, flags);
}

void QVXObjectDefinitionResource::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (!(flags & definitionsFormat)) return QVXResource::serializeXML(xml, flags);
    DocumentMemory::limit(xml, maxXMLElements);
    xml.startElement(element_, flags & descriptorFormat ? namespaceXML(flags) : QVXString());
    namespaces_.write(xml);
    serializer().serializeXML(xml, flags);
    std::vector<QVXPropertyContainer*> writers{this, &sharedProperties};
    for (const auto& [sequence, object] : objects)
        writers.push_back(object.get());
    for (const auto& [sequence, instance] : instances)
        writers.push_back(instance.get());
    for (QVXPropertyContainer* const set : unwritten(std::move(writers))) // sets that the caller owns
        set->serializer().serializeXML(xml, flags);
    writeObjects(xml, flags);
    writeInstances(xml, flags);
    xml.endElement();
}

const QVXXMLNamespaceBase& QVXObjectDefinitionResource::addNamespace(const QVXString& prefix, const QVXString& uri)
{
    const QVXXMLNamespace* const declared = namespaces_.add(prefix, uri);
    if (!declared) QVX_THROW(QVXUnexpectedException, u"This namespace has already been defined.");
    return *declared;
}

const XMLName& QVXSignatureResource::elementName() const { return "SignatureResource"_x; }

void QVXSignatureResource::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (!(flags & manifestFormat)) QVXResource::serializeXML(xml, flags);
}

}
