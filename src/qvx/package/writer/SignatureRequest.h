// Requests for signatures in a package. While the package is written, the writer computes digests of the signed
// entries. The signatures themselves are written last, when all digests are known. Derive from QVXSignatureRequest to
// write them in your own format.
#pragma once

#include "qvx/package/Content.h"
#include "qvx/package/Manifest.h"

#include <functional>
#include <map>
#include <set>

namespace QVXToolkit {

inline constexpr unsigned signatureFormat = 0x4000; // the document that a request writes

class QVXSignature {
public:
    // One signed entry of the package.
    class Reference {
    public:
        virtual ~Reference() = default;

        const QVXCore::QVXString& entryName() const { return entryName_; }
        void setEntryName(const QVXCore::QVXString& name) { entryName_ = name; }
        // Null until the entry is written. After that, the stream has received exactly the bytes of the entry.
        QVXCore::QVXOutputStream* digestOutputStream() const { return digest_.get(); }
        // Throws if there is a stream already. Set null before setting another one.
        void setDigestOutputStream(std::shared_ptr<QVXCore::QVXOutputStream> stream);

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
        // The object whose entry is signed.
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

    virtual DigestMethod& digestMethod() = 0; // must return the same object each time

    std::vector<std::unique_ptr<QVXSignature::Reference>> references;
    std::unique_ptr<QVXResource> resource; // lists the signature in the package; created if null
};

// The signature requests of a package, by the objects that they sign.
class SignatureReferences {
public:
    void add(QVXSignatureRequest& request, const QVXManifest& manifest);
    // Writes an entry, and passes the bytes also to the digests of all signatures for the target.
    void write(const QVXXMLSerializable* target, const QVXCore::QVXString& entryName, QVXCore::QVXOutputStream& entry,
        const std::function<void(QVXCore::QVXOutputStream&)>& bytes);

    // Whether a signature request writes the document of this resource.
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
