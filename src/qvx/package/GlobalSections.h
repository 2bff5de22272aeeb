// Global sections hold what all sheets or all models of a package share: resources, properties and bookmarks.
#pragma once

#include "qvx/package/SectionKinds.h"

namespace QVXToolkit {

class QVXGlobalSectionDescriptorReader : public QVXSectionDescriptorReader {
public:
    QVXGlobalSectionDescriptorReader(QVXXMLElementBuilder* builder, QVXPackageReader* package);
};

class QVXGlobalSection : public DescribedSection<QVXGlobalSectionDescriptorReader> {
public:
    class Factory : public QVXSection::Factory {
    public:
        using QVXSection::Factory::Factory;
    };

    QVXGlobalSection(const QVXCore::QVXString& type, const QVXCore::QVXString& name, const QVXCore::QVXString& title,
        QVXPackageReader* reader)
        : DescribedSection(reader, type, name, title, reader)
    {
    }

    const QVXBookmark* bookmark() const { return bookmark_.get(); } // the root of the tree, or null
    QVXBookmark* provideBookmark(QVXBookmark* bookmark) override
    {
        std::unique_ptr<QVXBookmark> read(bookmark);
        if (!keepsEarlierValue(bookmark_ != nullptr)) bookmark_ = std::move(read);
        return bookmark_.get();
    }
    void updateAddresses(const SectionNames& names) override;
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;

protected:
    void writeDescriptor(QVXCore::QVXXMLSerializer& xml, unsigned flags);

private:
    QVXProperty* provideProperty(QVXProperty* property) override { return storeProperty(property); }

    std::unique_ptr<QVXBookmark> bookmark_;
};

class QVXFolioGlobalSection : public QVXGlobalSection {
public:
    static const QVXCore::QVXString& sectionType;
    using Factory = SectionFactory<QVXFolioGlobalSection>;

    QVXFolioGlobalSection(const QVXCore::QVXString& name, const QVXCore::QVXString& title, QVXPackageReader* reader)
        : QVXGlobalSection(sectionType, name, title, reader)
    {
    }
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
};

class QVXOrbisGlobalSection : public QVXGlobalSection {
public:
    static const QVXCore::QVXString& sectionType;
    using Factory = SectionFactory<QVXOrbisGlobalSection>;

    QVXOrbisGlobalSection(const QVXCore::QVXString& name, const QVXCore::QVXString& title, QVXPackageReader* reader)
        : QVXGlobalSection(sectionType, name, title, reader)
    {
    }
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
};

}
