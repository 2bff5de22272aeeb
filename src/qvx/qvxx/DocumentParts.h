// The package model as parts: each carries one object of it, which stays the caller's, and links to the parts that belong
// to it. What is added belongs to the part it is added to.
#pragma once

#include "qvx/package/Content.h"
#include "qvx/package/Manifest.h"
#include "qvx/qvxx/PropertiesParts.h"

namespace QVXToolkit {

class QVXXResourcePart : public OPCPart {
public:
    // With a password, the bytes are deflated and encrypted.
    explicit QVXXResourcePart(QVXResource* resource, const QVXCore::QVXString& password = {});
    QVXResource* resource() const { return resources_.front(); }
    const std::vector<QVXResource*>& resources() const { return resources_; }
    void share(QVXResource* resource) { resources_.push_back(resource); } // one that has the same bytes

    QVXCore::QVXInputStream* getInputStream() override;

private:
    std::vector<QVXResource*> resources_;
    QVXCore::QVXString password_;
};

// Its document is the section's descriptor. Without one it is empty, and still links to the resources.
class QVXXQVXSection : public OPCXMLPart {
public:
    explicit QVXXQVXSection(QVXSection* section);
    QVXSection* section() const { return section_; }

    void addResourcePart(QVXXResourcePart* part);
    const std::vector<QVXXResourcePart*>& resourceParts() const { return resources_.parts(); }
    void setPath(const QVXCore::QVXString& path) override; // also tells the descriptor where it lies
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override;

private:
    QVXSection* section_;
    OPCPartContainer<QVXXResourcePart> resources_;
};

class QVXXContentPart : public OPCXMLPart {
public:
    explicit QVXXContentPart(QVXContent* content);
    QVXContent* content() const { return content_; }
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override { content_->serializeXML(xml, contentForm); }

private:
    QVXContent* content_;
};

class QVXXDocumentPresentationsPart : public OPCXMLPart {
public:
    explicit QVXXDocumentPresentationsPart(QVXPackageContentPresentations* presentations);
    QVXPackageContentPresentations* presentations() const { return presentations_; }
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override { presentations_->serializeXML(xml, presentationsForm); }

private:
    QVXPackageContentPresentations* presentations_;
};

// The manifest, and all that it lists.
class QVXXQVXDocument : public OPCXMLPart {
public:
    explicit QVXXQVXDocument(QVXManifest* manifest);
    QVXManifest* manifest() const { return manifest_; }

    // Without ownership they must outlive the document.
    virtual void setQVXProperties(QVXXQVXProperties* properties, bool own);
    virtual void setCustomProperties(QVXXCustomProperties* properties, bool own);
    void addContentPart(QVXXContentPart* part);
    void setDocumentPresentationsPart(QVXXDocumentPresentationsPart* part);
    void addQVXSection(QVXXQVXSection* part);

    QVXXQVXProperties* qvxProperties() const { return qvxProperties_.get(); }
    QVXXCustomProperties* customProperties() const { return customProperties_.get(); }
    const std::vector<QVXXContentPart*>& contentParts() const { return contents_.parts(); }
    QVXXDocumentPresentationsPart* presentationsPart() const { return presentations_.get(); }
    const std::vector<QVXXQVXSection*>& sections() const { return sections_.parts(); }
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override { manifest_->serializeXML(xml, manifestForm); }

private:
    QVXManifest* manifest_;
    QVXCore::PerhapsOwned<QVXXQVXProperties> qvxProperties_;
    QVXCore::PerhapsOwned<QVXXCustomProperties> customProperties_;
    OPCPartContainer<QVXXContentPart> contents_;
    std::unique_ptr<QVXXDocumentPresentationsPart> presentations_;
    OPCPartContainer<QVXXQVXSection> sections_;
};

// Names the documents of a package. One that is read only knows their names.
class QVXXQVXDocumentSequence : public OPCXMLPart {
public:
    QVXXQVXDocumentSequence() { setName(u"QVXDocumentSequence.qvxseq"); }

    bool addQVXDocument(QVXXQVXDocument* document); // false if it is here already
    const std::vector<QVXXQVXDocument*>& documents() const { return documents_.parts(); }
    const std::vector<QVXCore::QVXString>& manifestReferences() const { return references_; } // that were read
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override;
    void read(QVXCore::QVXInputStream& stream);

private:
    OPCPartContainer<QVXXQVXDocument> documents_;
    std::vector<QVXCore::QVXString> references_;
};

}
