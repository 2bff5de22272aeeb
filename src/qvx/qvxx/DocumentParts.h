// The package model as parts: each carries one object of it, which it observes, and links to the parts that belong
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
    QVXResource* resource() const; // throws when all are gone
    const std::vector<QVXResource*>& resources() const { return resources_.all(); }
    void share(QVXResource* resource) { resources_.add(resource, false); } // one that has the same bytes

    QVXCore::QVXInputStream* getInputStream() override;

private:
    HeldList<QVXResource> resources_;
    QVXCore::QVXString password_;
};

// Its document is the section's descriptor. Without one it is empty, and still links to the resources.
class QVXXQVXSection : public OPCXMLPart {
public:
    explicit QVXXQVXSection(QVXSection* section);
    ~QVXXQVXSection() override { forgetRelationships(); }
    QVXSection* section() const { return section_.get(); }

    void addResourcePart(QVXXResourcePart* part); // one that is in another section stays that section's
    const std::vector<QVXXResourcePart*>& resourceParts() const { return resources_.all(); }
    void setPath(const QVXCore::QVXString& path) override; // also tells the descriptor where it lies
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override;

private:
    Held<QVXSection> section_;
    HeldList<QVXXResourcePart> resources_;
};

class QVXXContentPart : public OPCXMLPart {
public:
    explicit QVXXContentPart(QVXContent* content);
    QVXContent* content() const { return content_.get(); }
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override { content_->serializeXML(xml, contentForm); }

private:
    Held<QVXContent> content_;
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
    ~QVXXQVXDocument() override { forgetRelationships(); }
    QVXManifest* manifest() const { return manifest_; }

    // Without ownership they are only observed.
    virtual void setQVXProperties(QVXXQVXProperties* properties, bool own);
    virtual void setCustomProperties(QVXXCustomProperties* properties, bool own);
    void addContentPart(QVXXContentPart* part);
    void setDocumentPresentationsPart(QVXXDocumentPresentationsPart* part);
    void addQVXSection(QVXXQVXSection* part);

    QVXXQVXProperties* qvxProperties() const { return qvxProperties_.get(); }
    QVXXCustomProperties* customProperties() const { return customProperties_.get(); }
    const std::vector<QVXXContentPart*>& contentParts() const { return contents_.all(); }
    QVXXDocumentPresentationsPart* presentationsPart() const { return presentations_.get(); }
    const std::vector<QVXXQVXSection*>& sections() const { return sections_.all(); }
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override { manifest_->serializeXML(xml, manifestForm); }

private:
    QVXManifest* manifest_;
    Held<QVXXQVXProperties> qvxProperties_;
    Held<QVXXCustomProperties> customProperties_;
    HeldList<QVXXContentPart> contents_;
    Held<QVXXDocumentPresentationsPart> presentations_;
    HeldList<QVXXQVXSection> sections_;
};

// Names the documents of a package. One that is read only knows their names.
class QVXXQVXDocumentSequence : public OPCXMLPart {
public:
    QVXXQVXDocumentSequence() { setName(u"QVXDocumentSequence.qvxseq"); }
    ~QVXXQVXDocumentSequence() override { forgetRelationships(); }

    bool addQVXDocument(QVXXQVXDocument* document); // false if it is here already
    const std::vector<QVXXQVXDocument*>& documents() const { return documents_.all(); }
    const std::vector<QVXCore::QVXString>& manifestReferences() const { return references_; } // as they were read
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override;
    void read(QVXCore::QVXInputStream& stream);

private:
    HeldList<QVXXQVXDocument> documents_;
    std::vector<QVXCore::QVXString> references_;
};

}
