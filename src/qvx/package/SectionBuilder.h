// Creates the sections that a manifest lists, using the factory for their type. Sections of an unknown type become
// plain sections, so that they are not lost when the package is written again.
#pragma once

#include "qvx/package/Section.h"

namespace QVXToolkit {

class QVXSectionBuilder {
public:
    virtual ~QVXSectionBuilder() = default;

    // Takes ownership. Returns the factory that was used for this type before, which the caller then owns, or null.
    QVXSection::Factory* addFactory(QVXSection::Factory* factory);
    void addKnownFactories(); // for all kinds of sections that this toolkit knows

    QVXSection* buildSection(const char** attributes, QVXPackageReader* reader); // the caller owns it

private:
    std::map<QVXCore::QVXString, std::unique_ptr<QVXSection::Factory>> factories_;
};

}
