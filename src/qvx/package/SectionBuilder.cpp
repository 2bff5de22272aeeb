#include "qvx/package/SectionBuilder.h"

#include "qvx/package/GlobalSections.h"
#include "qvx/xml/Attributes.h"
#include "qvxcore/Throw.h"

using namespace QVXCore;

namespace QVXToolkit {

QVXSection::Factory* QVXSectionBuilder::addFactory(QVXSection::Factory* factory)
{
    if (!factory) QVX_THROW(QVXInvalidArgumentException, u"No factory provided");
    std::unique_ptr<QVXSection::Factory>& place = factories_[factory->type];
    QVXSection::Factory* const before = place.release();
    place.reset(factory);
    return before == factory ? nullptr : before;
}

void QVXSectionBuilder::addKnownFactories()
{
    const auto add = [&](std::unique_ptr<QVXSection::Factory> factory) { delete addFactory(factory.release()); };
    add(std::make_unique<QVXFolioSection::Factory>());
    add(std::make_unique<QVXOrbisSection::Factory>());
    add(std::make_unique<QVXDataSection::Factory>());
    add(std::make_unique<QVXSignatureSection::Factory>());
    add(std::make_unique<QVXFolioGlobalSection::Factory>());
    add(std::make_unique<QVXOrbisGlobalSection::Factory>());
}

QVXSection* QVXSectionBuilder::buildSection(const char** attributes, QVXPackageReader* reader)
{
    QVXString type, name, title;
    if (attributes) {
        AttributeReader in(attributes, qvxPrefix);
        in.text("type"_x, type);
        in.text("name"_x, name);
        in.text("title"_x, title);
    }
    const auto found = factories_.find(type);
    if (found != factories_.end()) return found->second->build(name, title, reader);
    return QVXSection::Factory({}).build(type, name, title, reader);
}

}
