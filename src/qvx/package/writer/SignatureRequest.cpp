#include "qvx/package/writer/SignatureRequest.h"

#include "qvxcore/Throw.h"

using namespace QVXCore;

namespace QVXToolkit {
namespace {

class DigestedStream : public QVXOutputStream {
public:
    explicit DigestedStream(QVXOutputStream& to) : to_{&to} {}
    void add(QVXOutputStream* digest) { to_.push_back(digest); }

    void flush() override
    {
        for (QVXOutputStream* const stream : to_)
            stream->flush();
    }
    std::uint64_t write(const void* data, std::uint64_t bytes) override
    {
        for (QVXOutputStream* const stream : to_)
            if (stream->write(data, bytes) != bytes) return 0;
        return bytes;
    }

private:
    std::vector<QVXOutputStream*> to_;
};

}

void QVXSignature::Reference::setDigestOutputStream(std::shared_ptr<QVXOutputStream> stream)
{
    if (digest_ && stream) QVX_THROW(QVXInvalidArgumentException, u"Can't reassign digest streams.");
    digest_ = std::move(stream);
}

void SignatureReferences::add(QVXSignatureRequest& request, const QVXManifest& manifest)
{
    if (!request.resource) request.resource = newSignatureResource();
    documents_.insert(request.resource.get());
    for (const auto& reference : request.references)
        if (const auto* const known = dynamic_cast<const QVXSignatureRequest::Reference*>(reference.get())) {
            reference->setDigestOutputStream(nullptr); // it may still have one from an earlier package
            wanted_[known->target(manifest)].emplace_back(reference.get(), &request.digestMethod());
        }
}

void SignatureReferences::write(const QVXXMLSerializable* target, const QVXString& entryName, QVXOutputStream& entry,
    const std::function<void(QVXOutputStream&)>& bytes)
{
    const auto found = wanted_.find(target);
    if (found == wanted_.end()) return bytes(entry);
    DigestedStream digested(entry);
    std::map<QVXSignatureRequest::DigestMethod*, std::shared_ptr<QVXOutputStream>> digests;
    for (const auto& [reference, method] : found->second) {
        std::shared_ptr<QVXOutputStream>& digest = digests[method];
        if (!digest) {
            digest = method->createDigestStream();
            digested.add(digest.get());
        }
        reference->setEntryName(entryName);
        reference->setDigestOutputStream(digest);
    }
    bytes(digested);
    digested.flush();
}

std::unique_ptr<QVXSection> newSignatureSection()
{
    return std::make_unique<QVXSignatureSection>(u"Signatures", u"Signatures", nullptr);
}

std::unique_ptr<QVXResource> newSignatureResource() { return std::make_unique<QVXSignatureResource>(); }

}
