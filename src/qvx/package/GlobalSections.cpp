#include "qvx/package/GlobalSections.h"

using namespace QVXCore;

namespace QVXToolkit {

const QVXString& QVXFolioGlobalSection::sectionType = sectionTypeOf(u"FolioGlobal");
const QVXString& QVXOrbisGlobalSection::sectionType = sectionTypeOf(u"OrbisGlobal");

QVXGlobalSectionDescriptorReader::QVXGlobalSectionDescriptorReader(
    QVXXMLElementBuilder* builder, QVXPackageReader* package)
    : QVXSectionDescriptorReader(
          {
              .prefixes = widePrefixes,
              .parts = globalRoot | sectionRoot | namePart | versionPart | objectIdPart | oldNamePart |
                  contentResourcesPart | fontsPart | graphicsPart | imagesPart | presentationsPart | relationshipsPart |
                  coordinatesPart | bookmarksPart,
          },
          builder, package)
{
}

void QVXGlobalSection::updateAddresses(const SectionNames& names)
{
    QVXSection::updateAddresses(names);
    std::vector<QVXBookmark*> pending{bookmark_.get()};
    while (!pending.empty()) {
        QVXBookmark* const bookmark = pending.back();
        pending.pop_back();
        if (!bookmark) continue;
        names.updateAddress(bookmark->href, {origin(), this});
        for (const auto& child : bookmark->children)
            pending.push_back(child.get());
    }
}

void QVXGlobalSection::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    flags |= globalFormat;
    const bool isRoot = (flags & descriptorFormat) && startPlainRoot(xml);
    QVXSection::serializeXML(xml, flags);
    if ((flags & descriptorFormat) && bookmark_) bookmark_->serializeXML(xml, flags);
    if (isRoot) xml.endElement();
}

void QVXGlobalSection::writeDescriptor(QVXXMLSerializer& xml, unsigned flags)
{
    startRoot(xml, "Global"_x, flags, true, false);
    QVXGlobalSection::serializeXML(xml, flags);
    xml.endElement();
}

void QVXFolioGlobalSection::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (!(flags & descriptorFormat)) return QVXGlobalSection::serializeXML(xml, flags);
    writeDescriptor(xml, (flags & ~kindFormats) | folioFormat);
}

void QVXOrbisGlobalSection::serializeXML(QVXXMLSerializer& xml, unsigned flags)
{
    if (!(flags & descriptorFormat)) return QVXGlobalSection::serializeXML(xml, flags);
    writeDescriptor(xml, (flags & ~kindFormats) | orbisFormat);
}

}
