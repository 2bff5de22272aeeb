// Makes the sections that a manifest lists, each by the factory of its type. Of a type that nobody knows it makes plain
// sections, so that they survive being read and written.
#pragma once

#include "qvx/package/Section.h"

namespace QVXToolkit {

class QVXSectionBuilder {
public:
    virtual ~QVXSectionBuilder() = default;

    // Owns the factory. The one that had the type before is the caller's again; null when there was none.
    QVXSection::Factory* addFactory(QVXSection::Factory* factory);
    void addKnownFactories(); // of all kinds that packages have

    QVXSection* buildSection(const char** attributes, QVXPackageReader* reader); // the caller's

private:
    std::map<QVXCore::QVXString, std::unique_ptr<QVXSection::Factory>> factories_;
};

}
