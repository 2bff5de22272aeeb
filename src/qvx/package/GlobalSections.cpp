#include "qvx/package/GlobalSections.h"

using namespace QVXCore;

namespace QVXToolkit {

const QVXString QVXFolioGlobalSection::sectionType = sectionTypeOf(u"FolioGlobal");
const QVXString QVXOrbisGlobalSection::sectionType = sectionTypeOf(u"OrbisGlobal");

// The object id that such a descriptor carries is not read back.
QVXGlobalSectionDescriptorReader::QVXGlobalSectionDescriptorReader(
    QVXXMLElementBuilder* builder, QVXPackageReader* package)
    : QVXSectionDescriptorReader(
          {
              .prefixes = widePrefixes,
              .parts = globalRoot | namePart | versionPart | oldNamePart | fontsPart | graphicsPart | imagesPart |
                  bookmarksPart,
          },
          builder, package)
{
}

QVXProperty* QVXGlobalSection::provideProperty(QVXProperty* property)
{
    if (property) QVXPropertyContainer::addProperty(property, true);
    return property;
}

void QVXGlobalSection::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    flags |= globalForm;
    QVXSection::serializeXML(xml, flags);
    if ((flags & descriptorForm) && bookmark_) bookmark_->serializeXML(xml, flags);
}

void QVXGlobalSection::writeDescriptor(QVXXMLSerializer& xml, unsigned flags, const QVXString& kind)
{
    startRoot(xml, "Global"_x, kind, true, false);
    QVXGlobalSection::serializeXML(xml, flags);
    xml.endElement();
}

void QVXFolioGlobalSection::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (!(flags & descriptorForm)) return QVXGlobalSection::serializeXML(xml, flags);
    writeDescriptor(xml, (flags & ~kindForms) | folioForm, u"Folio:");
}

void QVXOrbisGlobalSection::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (!(flags & descriptorForm)) return QVXGlobalSection::serializeXML(xml, flags);
    writeDescriptor(xml, (flags & ~kindForms) | orbisForm, u"Orbis:");
}

}
