// Signatures that a package is to hold. What they vouch for is digested while it is written; their own documents come
// last, when all digests are known. Derive from the request to write them in your form.
#pragma once

#include "qvx/package/Content.h"
#include "qvx/package/Manifest.h"

#include <functional>
#include <map>
#include <set>

namespace QVXToolkit {

inline constexpr unsigned signatureForm = 0x4000; // the document of a request

class QVXSignature {
public:
    // One thing in the package that a signature vouches for.
    class Reference {
    public:
        virtual ~Reference() = default;

        const QVXCore::QVXString& entryName() const { return entryName_; }
        void setEntryName(const QVXCore::QVXString& name) { entryName_ = name; }
        // It has taken in just the bytes of the entry once that is written; null before.
        QVXCore::QVXOutputStream* digestOutputStream() const { return digest_.get(); }
        void setDigestOutputStream(std::shared_ptr<QVXCore::QVXOutputStream> stream); // once, until it is null again

    private:
        QVXCore::QVXString entryName_;
        std::shared_ptr<QVXCore::QVXOutputStream> digest_;
    };
};

class QVXSignatureRequest : public QVXXMLSerializable {
public:
    class DigestMethod {
    public:
        virtual ~DigestMethod() = default;
        virtual std::unique_ptr<QVXCore::QVXOutputStream> createDigestStream() = 0;
    };

    class Reference : public QVXSignature::Reference {
    public:
        // As the writer knows it.
        virtual const QVXXMLSerializable* target(const QVXManifest& manifest) const = 0;
    };
    template<class T> class ReferenceTo : public Reference {
    public:
        explicit ReferenceTo(const T& target) : target_(target) {}
        const QVXXMLSerializable* target(const QVXManifest&) const override { return &target_; }

    private:
        const T& target_;
    };
    using ConcreteReference = ReferenceTo<QVXResource>;
    using SectionDescriptorReference = ReferenceTo<QVXSection>;
    using ContentReference = ReferenceTo<QVXContent>;
    using SignatureRequestReference = ReferenceTo<QVXSignatureRequest>; // to one that was added before
    class ManifestReference : public Reference {
    public:
        const QVXXMLSerializable* target(const QVXManifest& manifest) const override { return &manifest; }
    };

    virtual DigestMethod& digestMethod() = 0; // the same each time

    std::vector<std::unique_ptr<QVXSignature::Reference>> references;
    std::unique_ptr<QVXResource> resource; // the package lists the document by it; made when there is none
};

// All requests of a package, by what they refer to.
class SignatureReferences {
public:
    void add(QVXSignatureRequest& request, const QVXManifest& manifest);
    // The bytes are digested for all who refer to the target.
    void write(const QVXXMLSerializable* target, const QVXCore::QVXString& entryName, QVXCore::QVXOutputStream& entry,
        const std::function<void(QVXCore::QVXOutputStream&)>& bytes);

    // Whether the resource is the document of a request, which writes it itself.
    bool isDocument(const QVXResource& resource) const { return documents_.contains(&resource); }

private:
    using Wanted = std::pair<QVXSignature::Reference*, QVXSignatureRequest::DigestMethod*>;
    std::map<const QVXXMLSerializable*, std::vector<Wanted>> wanted_;
    std::set<const QVXResource*> documents_;
};

inline constexpr const char16_t* signatureSectionType = u"org.example.qvx.signatures";
std::unique_ptr<QVXSection> newSignatureSection();
std::unique_ptr<QVXResource> newSignatureResource();

}
