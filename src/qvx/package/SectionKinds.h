// The kinds of sections: sheets, models, data, signatures and custom types. Their factories are used to read packages.
#pragma once

#include "qvx/package/Section.h"
#include "qvx/package/SpecialResources.h"
#include "qvx/presentation/PresentationResources.h"

namespace QVXToolkit {

// The capabilities that a viewer needs to show sheets and models.
inline constexpr const char16_t* folioInterface = u"715941D4-1AC2-4545-8185-BC40E053B551";
inline constexpr const char16_t* orbisInterface = u"75E513A9-6C41-4C91-BAA6-81E593FAAC10";

// Returns the full type name of a kind, for example "org.example.qvx.Folio" for "Folio". It is never destroyed, because
// static objects may read and write packages when the process ends.
const QVXCore::QVXString& sectionTypeOf(const char16_t* kind);

template<class Kind> class SectionFactory : public QVXSection::Factory {
public:
    SectionFactory() : Factory(Kind::sectionType) {}

    using Factory::build;
    QVXSection* build(
        const QVXCore::QVXString& name, const QVXCore::QVXString& title, QVXPackageReader* reader) override
    {
        try {
            return new Kind(name, title, reader);
        }
        QVX_OUT_OF_MEMORY(u"Failed to allocate new section")
    }
};

// A section that reads its own descriptor and stores the values in itself.
template<class Reader> class DescribedSection : public QVXSection, public Reader {
public:
    template<class... Rest> DescribedSection(QVXPackageReader* reader, const QVXCore::QVXString& type, Rest&&... rest)
        : QVXSection(type, std::forward<Rest>(rest)...),
          Reader(this, reader)
    {
    }

    QVXResource* readDescriptor(QVXSectionDescriptorReader* reader) override
    {
        return QVXSection::readDescriptor(reader ? reader : this);
    }
    QVXResource* readDescriptor(QVXSectionDescriptorReader* reader, QVXResource* descriptor) override
    {
        return QVXSection::readDescriptor(reader ? reader : this, descriptor);
    }

    void provideName(const char* name) override
    {
        if (!keepsEarlierValue(hasOwnTitle_)) title_ = name;
    }
    void provideObjectID(const char* id) override
    {
        if (!keepsEarlierValue(!objectId_.empty())) objectId_ = id;
    }
    void provideVersion(double version) override { version_ = version; }
    void provideOrder(double order) override
    {
        if (!hasOwnOrder_) plotOrder_ = order;
    }
    QVXProperty* provideProperty(QVXProperty* property) override { return storeDisplayProperty(property); }
    QVXResource* provideResource(QVXResource* r) override { return storeResource(r); }
    QVXFontResource* provideFontResource(QVXFontResource* r) override { return storeResource(r); }
    QVXGraphicResource* provideGraphicResource(QVXGraphicResource* r) override { return storeResource(r); }
    QVXImageResource* provideImageResource(QVXImageResource* r) override { return storeResource(r); }
    QVXContentPresentationResource* provideContentPresentationResource(QVXContentPresentationResource* r) override
    {
        return storeResource(r);
    }
    QVXSignatureResource* provideSignatureResource(QVXSignatureResource* r) override { return storeResource(r); }
};

class QVXFolioSectionDescriptorReader : public QVXSectionDescriptorReader {
public:
    QVXFolioSectionDescriptorReader(QVXXMLElementBuilder* builder, QVXPackageReader* package);
};

// A plotted sheet.
class QVXFolioSection : public DescribedSection<QVXFolioSectionDescriptorReader> {
public:
    static const QVXCore::QVXString& sectionType;
    using Factory = SectionFactory<QVXFolioSection>;

    QVXFolioSection(const QVXCore::QVXString& name, const QVXCore::QVXString& title, QVXPackageReader* reader)
        : DescribedSection(reader, sectionType, name, title, reader)
    {
    }
    QVXFolioSection(const QVXCore::QVXString& title, const QVXCore::QVXString& objectId, double plotOrder,
        const QVXSource& source, const QVXPaper* paper)
        : DescribedSection(nullptr, sectionType, title, objectId, 1.21f, plotOrder, source)
    {
        if (paper) setPaper(paper);
    }

    const QVXPaper* paper() const { return paper_.get(); }
    virtual void setPaper(const QVXPaper* paper)
    {
        paper_ = paper ? std::make_unique<QVXPaper>(*paper) : nullptr;
        hasOwnPaper_ = true;
    }
    std::uint32_t color() const { return color_; } // 0xRRGGBB
    QVXInterface* buildInterface() override;
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;

private:
    void provideColor(std::uint32_t color) override { color_ = color; }
    QVXPaper* providePaper(QVXPaper* paper) override
    {
        std::unique_ptr<QVXPaper> read(paper);
        if (read && !keepsEarlierValue(hasOwnPaper_)) paper_ = std::move(read);
        return paper_.get();
    }

    std::unique_ptr<QVXPaper> paper_;
    bool hasOwnPaper_ = false; // set or removed by the caller
    std::uint32_t color_ = 0;
};

class QVXOrbisSectionDescriptorReader : public QVXSectionDescriptorReader {
public:
    QVXOrbisSectionDescriptorReader(QVXXMLElementBuilder* builder, QVXPackageReader* package);
};

// A 3D model.
class QVXOrbisSection : public DescribedSection<QVXOrbisSectionDescriptorReader> {
public:
    static const QVXCore::QVXString& sectionType;
    using Factory = SectionFactory<QVXOrbisSection>;

    QVXOrbisSection(const QVXCore::QVXString& name, const QVXCore::QVXString& title, QVXPackageReader* reader)
        : DescribedSection(reader, sectionType, name, title, reader)
    {
    }
    QVXOrbisSection(const QVXCore::QVXString& title, const QVXCore::QVXString& objectId, double plotOrder,
        const QVXSource& source, const QVXUnits* units = nullptr)
        : DescribedSection(nullptr, sectionType, title, objectId, 1.01f, plotOrder, source),
          units_(units ? std::make_unique<QVXUnits>(*units) : nullptr)
    {
    }

    const QVXUnits* units() const { return units_.get(); }
    QVXInterface* buildInterface() override;
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;

private:
    QVXUnits* provideUnits(QVXUnits* units) override
    {
        if (units) units_.reset(units);
        return units;
    }

    std::unique_ptr<QVXUnits> units_;
};

class QVXDataSectionDescriptorReader : public QVXSectionDescriptorReader {
public:
    QVXDataSectionDescriptorReader(QVXXMLElementBuilder* builder, QVXPackageReader* package);
};

// Data without graphics.
class QVXDataSection : public DescribedSection<QVXDataSectionDescriptorReader> {
public:
    static const QVXCore::QVXString& sectionType;
    using Factory = SectionFactory<QVXDataSection>;

    QVXDataSection(const QVXCore::QVXString& name, const QVXCore::QVXString& title, QVXPackageReader* reader)
        : DescribedSection(reader, sectionType, name, title, reader)
    {
    }
    QVXDataSection(
        const QVXCore::QVXString& title, const QVXCore::QVXString& objectId, double plotOrder, const QVXSource& source)
        : DescribedSection(nullptr, sectionType, title, objectId, 1.0, plotOrder, source)
    {
    }

    QVXInterface* buildInterface() override;
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
};

class QVXSignatureSectionDescriptorReader : public QVXSectionDescriptorReader {
public:
    QVXSignatureSectionDescriptorReader(QVXXMLElementBuilder* builder, QVXPackageReader* package);
};

// The signatures of a package. The section keeps its name when it is published, unless the new package already has a
// section with this name.
class QVXSignatureSection : public DescribedSection<QVXSignatureSectionDescriptorReader> {
public:
    static const QVXCore::QVXString& sectionType;
    using Factory = SectionFactory<QVXSignatureSection>;

    QVXSignatureSection(const QVXCore::QVXString& name, const QVXCore::QVXString& title, QVXPackageReader* reader)
        : DescribedSection(reader, sectionType, name, title, reader)
    {
        version_ = 1;
        behavior_.renameOnPublish = false;
    }

    QVXInterface* buildInterface() override;
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;

private:
    QVXProperty* provideProperty(QVXProperty* property) override { return storeProperty(property); }
};

// A section of a type that the caller chooses. Its descriptor has only what all kinds have in common.
class QVXCustomSection : public QVXSection {
public:
    using QVXSection::QVXSection;
};

}
