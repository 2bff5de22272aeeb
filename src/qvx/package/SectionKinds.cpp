#include "qvx/package/SectionKinds.h"

#include "qvx/xml/Settings.h"
#include "qvxcore/Throw.h"

using namespace QVXCore;

namespace QVXToolkit {
namespace {

using R = QVXSectionDescriptorReader;

// Common to sheets, models and data.
constexpr unsigned commonParts = R::namePart | R::versionPart | R::orderPart | R::contentResourcesPart |
    R::oldNamePart | R::fontsPart | R::imagesPart | R::presentationsPart | R::relationshipsPart;

QVXInterface* interfaceOf(const QVXOperation& by, const char16_t* name, const char16_t* id)
{
    try {
        return new QVXInterface(name, viewersPage, id);
    } catch (const std::bad_alloc&) {
        QVX_THROW_FOR(by, QVXMemoryException, u"Failed to allocate interface");
    }
}

}

const QVXString& sectionTypeOf(const char16_t* kind)
{
    QVXString type(ownerPrefix);
    type.append(u".qvx.");
    type.append(kind);
    return *QVXStringTable::insert(type);
}

const QVXString& QVXFolioSection::sectionType = sectionTypeOf(u"Folio");
const QVXString& QVXOrbisSection::sectionType = sectionTypeOf(u"Orbis");
const QVXString& QVXDataSection::sectionType = sectionTypeOf(u"Data");
const QVXString& QVXSignatureSection::sectionType = sectionTypeOf(u"signatures");

QVXFolioSectionDescriptorReader::QVXFolioSectionDescriptorReader(
    QVXXMLElementBuilder* builder, QVXPackageReader* package)
    : QVXSectionDescriptorReader(
          {
              .prefixes = qvxPrefix | commonPrefix | folioPrefix,
              .parts = pageRoot | commonParts | objectIdPart | colorPart | paperPart | graphicsPart | coordinatesPart,
          },
          builder, package)
{
}

QVXInterface* QVXFolioSection::buildInterface() { return interfaceOf(QVX_OPERATION, u"Folio", folioInterface); }

void QVXFolioSection::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (!(flags & descriptorFormat)) return QVXSection::serializeXML(xml, flags);
    flags = (flags & ~kindFormats) | folioFormat;
    startRoot(xml, "Page"_x, folioFormat, true, true);
    if (color_ != 0xFFFFFF) xml.addAttribute("color"_x.text, colorText(color_));
    if (paper_) paper_->serializeXML(xml, flags);
    QVXSection::serializeXML(xml, flags);
    xml.endElement();
}

QVXOrbisSectionDescriptorReader::QVXOrbisSectionDescriptorReader(
    QVXXMLElementBuilder* builder, QVXPackageReader* package)
    : QVXSectionDescriptorReader(
          {
              .prefixes = qvxPrefix | commonPrefix | orbisPrefix,
              .parts = spaceRoot | commonParts | unitsPart | graphicsPart | coordinatesPart,
          },
          builder, package)
{
}

QVXInterface* QVXOrbisSection::buildInterface() { return interfaceOf(QVX_OPERATION, u"Orbis", orbisInterface); }

void QVXOrbisSection::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (!(flags & descriptorFormat)) return QVXSection::serializeXML(xml, flags);
    flags = (flags & ~kindFormats) | orbisFormat;
    startRoot(xml, "Space"_x, orbisFormat, false, true);
    if (units_) units_->serializeXML(xml, flags);
    QVXSection::serializeXML(xml, flags);
    xml.endElement();
}

QVXDataSectionDescriptorReader::QVXDataSectionDescriptorReader(QVXXMLElementBuilder* builder, QVXPackageReader* package)
    : QVXSectionDescriptorReader(
          {
              .prefixes = qvxPrefix | commonPrefix | dataPrefix,
              .parts = sectionRoot | commonParts | objectIdPart,
          },
          builder, package)
{
}

QVXInterface* QVXDataSection::buildInterface()
{
    return interfaceOf(QVX_OPERATION, u"Data", u"12D1F3EE-1178-4C8F-A706-F27E156F7522");
}

void QVXDataSection::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (!(flags & descriptorFormat)) return QVXSection::serializeXML(xml, flags);
    startRoot(xml, "Section"_x, dataFormat, true, true);
    QVXSection::serializeXML(xml, (flags & ~kindFormats) | dataFormat);
    xml.endElement();
}

QVXSignatureSectionDescriptorReader::QVXSignatureSectionDescriptorReader(
    QVXXMLElementBuilder* builder, QVXPackageReader* package)
    : QVXSectionDescriptorReader(
          {
              .prefixes = qvxPrefix | commonPrefix | signaturesPrefix,
              .parts = sectionRoot | objectIdPart | signaturesPart | commonParts,
          },
          builder, package)
{
}

QVXInterface* QVXSignatureSection::buildInterface()
{
    return interfaceOf(QVX_OPERATION, u"Signatures", u"22D1F3EE-1178-4C8F-A706-F27E156F7522");
}

void QVXSignatureSection::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (!(flags & descriptorFormat)) return QVXSection::serializeXML(xml, flags);
    startRoot(xml, "Section"_x, signaturesFormat, true, false);
    QVXSection::serializeXML(xml, (flags & ~kindFormats) | signaturesFormat);
    xml.endElement();
}

}
