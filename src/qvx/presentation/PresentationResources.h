// Presentations as a file of a section. The section reads it into itself; what it holds then is what gets written.
#pragma once

#include "qvx/package/Resource.h"
#include "qvx/presentation/PresentationDocument.h"
#include "qvx/xml/DeclaredNamespaces.h"

namespace QVXToolkit {

class QVXContentPresentationResource : public QVXResource, public QVXContentPresentationDocument {
public:
    explicit QVXContentPresentationResource(QVXPackageReader* reader) : QVXResource(reader) {}
    explicit QVXContentPresentationResource(const QVXCore::QVXString& role) : QVXResource({}, role, mimes::xml, {}) {}

    // The presentations in the package are read first, since those that are held here take their place.
    void addPresentation(QVXContentPresentation* presentation, bool own) override;
    void startDocument() override;
    void notifyStartElement(const char* name, const char** attributes) override;
    void notifyEndElement(const char* name) override;
    // Whether what is held here is all that there is.
    bool isComplete() const { return reading_ == Reading::done || !presentations.empty(); }
    void dropHalf(); // where reading failed: it would take the place of the whole
    void gatherContentIDs() override;
    void followSections(const SectionNames& names, const QVXSection* from) override;
    void followElements(const QVXContent& content) override;
    QVXCore::QVXInputStream* getInputStream(bool cache = false) override;
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
    const QVXCore::QVXXMLNamespaceBase& addNamespace(
        const QVXCore::QVXString& prefix, const QVXCore::QVXString& uri) override;

protected:
    const XMLName& elementName() const override { return "ContentPresentationResource"_x; }
    void writeAttributes(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;

private:
    void readStored();
    bool readIfItHas(std::string_view text);

    DeclaredNamespaces namespaces_;
    enum class Reading { none, begun, done } reading_ = Reading::none;
    int depth_ = 0;
    std::set<QVXCore::QVXString> gathered_; // ids of libraries, which may have given way to others since
};

}
