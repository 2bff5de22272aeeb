// Creates a section of a package for each model, sheet or data that is published, and finally writes the package. The
// published objects still own their resources, so they must exist until then.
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
    // The primary content library of the package, for QVXModel::open().
    QVXContent* getContent() { return getPackageWriter().getContentManager()->getContent({}); }
    // The graphics of the model or sheet that was published last.
    QVXGraphicResource* getGraphicsResource() const { return graphics_; }

    // The version of the metadata: 0 content elements, 1 defined objects. It selects the visitors, which live as long
    // as the publisher. Each published model sets its own version.
    void setVersion(unsigned version);
    void publish() override; // writes the package; throws if a section is incomplete

    QVXPublishedObject::Visitor* getPublishedObjectVisitor() override;
    QVXPropertyVisitor* getPropertyVisitor() override;
    QVXEmbeddedFontVisitor* getEmbeddedFontVisitor() override { return this; }
    void expect(unsigned metadataVersion, QVXContent* content) override;
    void preprocess(QVXPublishable& publishable) override;
    void postprocess(QVXPublishable& publishable) override;

    // The names that viewers show for the presentations of each model.
    QVXCore::QVXString navigationPresentationLabel, viewsPresentationLabel;
    int compressionLevel = 9; // from 1 (fast) to 9 (small); 0: not compressed

protected:
    QVXPackagePublisher(const QVXCore::QVXString& sourceProductVendor, const QVXCore::QVXString& sourceProductName,
        const QVXCore::QVXString& sourceProductVersion, const QVXCore::QVXString& qvxProductVendor,
        const QVXCore::QVXString& qvxProductVersion);

    virtual const char16_t* plotType() const = 0; // the MIME type of a sheet's graphics
    virtual void finishPlot(QVXGraphicResource& /*graphics*/, QVXSection& /*section*/) {}

    // If there is an object id, names the section after it, and prevents the package writer from renaming the section.
    static void keepName(QVXPublishableSection& from, QVXSection& section);
    // Creates a section for the plot, but does not add it to the package.
    std::unique_ptr<QVXSection> makePlotSection(QVXPlot& plot);
    QVXGraphicResource* fillPlotSection(QVXPlot& plot, QVXSection& section); // its graphics, or null
    static void addImages(QVXPublishableSection& from, QVXSection& section, const QVXGraphicResource* graphics);

private:
    // The metadata of a model between preprocess() and postprocess(), for each version.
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
    QVXSection* section_ = nullptr;                         // being created; null between sections
    std::list<Held<QVXPublishableSection>> resourceOwners_; // the package still needs their resources
    QVXGraphicResource* graphics_ = nullptr;
    std::vector<QVXEmbeddedFont*> fonts_; // of the current section
    bool hasSeveralManagers_ = false;     // the models have libraries of different managers
    std::map<QVXContentManager*, std::unique_ptr<QVXContentManager>> ownManagers_; // those without another owner
};

}
