// Makes one section of a package of everything that is published, and writes the package in the end. What is published
// keeps its own resources, and must live until then.
#pragma once

#include "qvx/package/Section.h"
#include "qvx/package/writer/PackageWriter.h"
#include "qvx/publisher/PublishedContentElement.h"
#include "qvx/publisher/PublishedDefinedObject.h"
#include "qvx/publisher/Publisher.h"

#include <list>
#include <map>

namespace QVXToolkit {

class QVXData;
class QVXModel;
class QVXPlot;
class QVXPublishableSection;

class QVXPackagePublisher : public QVXPublisher, private QVXEmbeddedFontVisitor {
public:
    ~QVXPackagePublisher() override;

    virtual QVXPackageWriter& getPackageWriter() = 0;
    // The primary library of the package, for models to open with.
    QVXContent* getContent() { return getPackageWriter().getContentManager()->getContent({}); }
    // The stream or page that was published last, as it stands in its section.
    QVXGraphicResource* getGraphicsResource() const { return graphics_; }

    // The form of the metadata: 0 content elements, 1 defined objects. Each has visitors of its own, which live as long as
    // the publisher; a model chooses its form.
    void setVersion(unsigned version);
    void publish() override; // refuses when a section could not be finished

    QVXPublishedObject::Visitor* getPublishedObjectVisitor() override;
    QVXPropertyVisitor* getPropertyVisitor() override;
    QVXEmbeddedFontVisitor* getEmbeddedFontVisitor() override { return this; }
    void expect(unsigned metadataVersion, QVXContent* content) override;
    void preprocess(QVXPublishable& publishable) override;
    void postprocess(QVXPublishable& publishable) override;

    // The names that viewers show for the presentations of each model.
    QVXCore::QVXString navigationPresentationLabel, viewsPresentationLabel;
    int compressionLevel = 9; // of the package, from 1 on; 0 stores its files as they are

protected:
    QVXPackagePublisher(const QVXCore::QVXString& sourceProductVendor, const QVXCore::QVXString& sourceProductName,
        const QVXCore::QVXString& sourceProductVersion, const QVXCore::QVXString& qvxProductVendor,
        const QVXCore::QVXString& qvxProductVersion);

    virtual const char16_t* plotType() const = 0; // the MIME type of a sheet's graphics
    virtual void finishPlot(QVXGraphicResource& /*graphics*/, QVXSection& /*section*/) {}

    // An object id becomes part of the section's name, which then stays.
    static void keepName(QVXPublishableSection& from, QVXSection& section);
    // A section for the plot that is on nobody's list yet.
    std::unique_ptr<QVXSection> makePlotSection(QVXPlot& plot);
    QVXGraphicResource* fillPlotSection(QVXPlot& plot, QVXSection& section); // its graphics, or null
    static void addImages(QVXPublishableSection& from, QVXSection& section, const QVXGraphicResource* graphics);

private:
    // The metadata of one model, from preprocess to postprocess.
    struct ContentElements;
    struct DefinedObjects;

    void visitEmbeddedFont(QVXEmbeddedFont* font) override { fonts_.push_back(font); }
    void beginMetadata(QVXModel& model);
    void fillModelSection(QVXModel& model, QVXSection& section);
    void fillSection(QVXPublishableSection& from, QVXSection& section, const QVXGraphicResource* graphics);
    QVXGraphicResource& addGraphics(std::unique_ptr<QVXGraphicResource> graphics, QVXPublishableSection& from,
        QVXCore::QVXInputStream* stream, QVXSection& section);

    double nextPlotOrder() { return double(sections_++); }

    const QVXCore::QVXString sourceVendor_, sourceName_, sourceVersion_, qvxVendor_, qvxVersion_;
    unsigned metadataVersion_ = 0;
    std::uint64_t sections_ = 0;
    const std::unique_ptr<ContentElements> elements_;
    const std::unique_ptr<DefinedObjects> definitions_;
    QVXSection* section_ = nullptr;                  // the one being made
    std::list<Held<QVXPublishableSection>> lenders_; // the package needs their own resources
    QVXGraphicResource* graphics_ = nullptr;
    std::vector<QVXEmbeddedFont*> fonts_; // collected for it
    bool gathers_ = false;                // contents of several managers, of which these have no other owner
    std::map<QVXContentManager*, std::unique_ptr<QVXContentManager>> libraries_;
};

}
