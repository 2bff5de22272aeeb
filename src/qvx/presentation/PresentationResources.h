// The presentations of a section, which are a file in the package. Once they have been read or added to, they are
// written from memory; until then, the file is copied.
#pragma once

#include "qvx/package/Resource.h"
#include "qvx/presentation/PresentationDocument.h"
#include "qvx/xml/DeclaredNamespaces.h"

namespace QVXToolkit {

class QVXContentPresentationResource : public QVXResource, public QVXContentPresentationDocument {
public:
    explicit QVXContentPresentationResource(QVXPackageReader* reader) : QVXResource(reader) {}
    explicit QVXContentPresentationResource(const QVXCore::QVXString& role) : QVXResource({}, role, mimes::xml, {}) {}

    // Reads the presentations of the file first, since those in memory will replace them.
    void addPresentation(QVXContentPresentation* presentation, bool own) override;
    void startDocument() override;
    void notifyStartElement(const char* name, const char** attributes) override;
    void notifyEndElement(const char* name) override;
    // Whether all presentations are in memory, so that the stored file is not needed any more.
    bool isComplete() const { return reading_ == Reading::done || !presentations.empty(); }
    void discardIncompleteList(); // after a failed read, so that an incomplete list does not replace the file
    void gatherContentIDs() override;
    void updateAddresses(const SectionNames& names, const QVXSection* from) override;
    void updateElementIds(const QVXContent& content) override;
    // Also deletes the presentations in memory, since the new file replaces them.
    void setInputStream(QVXCore::QVXInputStream* stream, std::uint64_t size) override;
    // A stream from setInputStream can be read several times.
    QVXCore::QVXInputStream* getInputStream(bool cache = false) override;
    void serializeXML(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;
    const QVXCore::QVXXMLNamespaceBase& addNamespace(
        const QVXCore::QVXString& prefix, const QVXCore::QVXString& uri) override;

protected:
    const XMLName& elementName() const override { return "ContentPresentationResource"_x; }
    void writeAttributes(QVXCore::QVXXMLSerializer& xml, unsigned flags) override;

private:
    void discardPresentations();
    void readStored();
    bool readIfContains(std::string_view text);

    DeclaredNamespaces namespaces_;
    enum class Reading { none, begun, done } reading_ = Reading::none;
    int depth_ = 0;
    std::set<QVXCore::QVXString> addedContentIds_; // not added again, since the library may have been replaced
};

}
