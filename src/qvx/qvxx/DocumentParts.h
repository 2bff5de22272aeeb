// Parts that represent the objects of a package: its manifest, sections, resources and so on. Each part observes one of
// these objects, and links to the parts below it. A part owns the parts that are added to it.
#pragma once

#include "qvx/package/Content.h"
#include "qvx/package/Manifest.h"
#include "qvx/qvxx/PropertiesParts.h"

namespace QVXToolkit {

class QVXXResourcePart : public OPCPart {
public:
    // With a password, the bytes are deflated and encrypted.
    explicit QVXXResourcePart(QVXResource* resource, const QVXCore::QVXString& password = {});
    QVXResource* resource() const; // throws if all its resources were deleted
    const std::vector<QVXResource*>& resources() const { return resources_.all(); }
    void share(QVXResource* resource) { resources_.add(resource, false); } // adds a resource with the same content

    QVXCore::QVXInputStream* getInputStream() override;

private:
    HeldList<QVXResource> resources_;
    QVXCore::QVXString password_;
};

// Contains the descriptor of the section, or an empty document if sections of this kind have none. Either way, it links
// to the resources.
class QVXXQVXSection : public OPCXMLPart {
public:
    explicit QVXXQVXSection(QVXSection* section);
    ~QVXXQVXSection() override { forgetRelationships(); }
    QVXSection* section() const { return section_.get(); }

    void addResourcePart(QVXXResourcePart* part); // not owned if another section owns it already
    const std::vector<QVXXResourcePart*>& resourceParts() const { return resources_.all(); }
    void setPath(const QVXCore::QVXString& path) override; // also updates the location of the descriptor
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override;

private:
    Held<QVXSection> section_;
    HeldList<QVXXResourcePart> resources_;
};

class QVXXContentPart : public OPCXMLPart {
public:
    explicit QVXXContentPart(QVXContent* content);
    QVXContent* content() const { return content_.get(); }
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override { content_->serializeXML(xml, contentFormat); }

private:
    Held<QVXContent> content_;
};

class QVXXDocumentPresentationsPart : public OPCXMLPart {
public:
    explicit QVXXDocumentPresentationsPart(QVXPackageContentPresentations* presentations);
    QVXPackageContentPresentations* presentations() const { return presentations_.get(); }
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override
    {
        presentations_->serializeXML(xml, presentationsFormat);
    }

private:
    Held<QVXPackageContentPresentations> presentations_;
};

// The manifest, with the parts for everything that it lists.
class QVXXQVXDocument : public OPCXMLPart {
public:
    explicit QVXXQVXDocument(QVXManifest* manifest);
    ~QVXXQVXDocument() override { forgetRelationships(); }
    QVXManifest* manifest() const { return &*manifest_; } // throws if it was deleted

    // Without `own`, the properties are only observed.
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
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override { manifest_->serializeXML(xml, manifestFormat); }

private:
    Held<QVXManifest> manifest_;
    Held<QVXXQVXProperties> qvxProperties_;
    Held<QVXXCustomProperties> customProperties_;
    HeldList<QVXXContentPart> contents_;
    Held<QVXXDocumentPresentationsPart> presentations_;
    HeldList<QVXXQVXSection> sections_;
};

// Lists the documents of a package. After read(), there are only manifestReferences() and no documents().
class QVXXQVXDocumentSequence : public OPCXMLPart {
public:
    QVXXQVXDocumentSequence() { setName(u"QVXDocumentSequence.qvxseq"); }
    ~QVXXQVXDocumentSequence() override { forgetRelationships(); }

    bool addQVXDocument(QVXXQVXDocument* document); // false if it is here already
    const std::vector<QVXXQVXDocument*>& documents() const { return documents_.all(); }
    const std::vector<QVXCore::QVXString>& manifestReferences() const { return references_; } // filled by read()
    void serializeXML(QVXCore::QVXXMLSerializer& xml) override;
    void read(QVXCore::QVXInputStream& stream);

private:
    HeldList<QVXXQVXDocument> documents_;
    std::vector<QVXCore::QVXString> references_;
};

}
