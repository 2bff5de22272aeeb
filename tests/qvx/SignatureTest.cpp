#include "Packages.h"

#include "MessageOf.h"
#include "qvx/xml/XMLName.h"
#include "qvxcore/Utf.h"

#include <gtest/gtest.h>

#include <zlib.h>

namespace {

// Calculates a checksum in place of a digest.
class Sum : public QVXOutputStream {
public:
    void flush() override {}
    std::uint64_t write(const void* data, std::uint64_t bytes) override
    {
        sum = crc32(sum, static_cast<const Bytef*>(data), static_cast<uInt>(bytes));
        return bytes;
    }
    std::uint64_t sum = 0;
};

class Request : public QVXSignatureRequest {
    struct Method : DigestMethod {
        std::unique_ptr<QVXOutputStream> createDigestStream() override { return std::make_unique<Sum>(); }
    };

public:
    DigestMethod& digestMethod() override { return method_; }
    void serializeXML(QVXXMLSerializer& xml, unsigned) override
    {
        xml.startElement("Signature"_x.text);
        for (const auto& reference : references) {
            xml.startElement("Reference"_x.text);
            xml.addAttribute("Target"_x.text, reference->entryName());
            xml.addAttribute(
                "Source"_x.text, std::to_string(static_cast<Sum&>(*reference->digestOutputStream()).sum).c_str());
            xml.endElement();
        }
        xml.endElement();
    }

private:
    Method method_;
};

}

TEST(Signatures, containDigestsOfTheEntriesInThePackage)
{
    const TempFolder folder;
    const std::string path = folder / "package";
    QVX6PackageWriter writer(fileOf(path), u"secret");
    fill(writer);
    QVXSection& first = *sheet(7).release();
    writer.addSection(&first);
    auto* const one = new Request;
    one->references.emplace_back(new Request::ManifestReference);
    one->references.emplace_back(new Request::SectionDescriptorReference(first));
    one->references.emplace_back(new Request::ConcreteReference(*first.findResourcesByRole(u"thumbnail").get()));
    one->references.emplace_back(new Request::ContentReference(*writer.getContentManager()->getContent(u"library")));
    auto* const two = new Request;
    two->references.emplace_back(new Request::ManifestReference);
    two->references.emplace_back(new Request::SignatureRequestReference(*one));
    writer.addSignatureRequest(one);
    writer.addSignatureRequest(two);
    write(writer);

    QVXPackageReader reader(fileOf(path), u"secret");
    QVXSection* const section = reader.getManifest()->sections().back();
    EXPECT_TRUE(section->type().view().ends_with(u".qvx.signatures"));
    std::size_t checked = 0;
    for (const QVXSignatureRequest* const request : {one, two}) {
        const std::string document = readAll(reader.extract(request->resource->packagePath(), false));
        for (const auto& reference : request->references) {
            Sum sum;
            const std::string bytes = readAll(reader.extract(reference->entryName(), false));
            sum.write(bytes.data(), bytes.size());
            EXPECT_NE(document.find("Source=\"" + std::to_string(sum.sum) + "\""), document.npos)
                << toUtf8(reference->entryName().view());
            ++checked;
        }
    }
    EXPECT_EQ(checked, 6u);
    EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&] { writer.addSignatureRequest(nullptr); }),
        u"Signature request must be specified");

    QVX6PackageWriter next(fileOf(folder / "next"), {});
    next.addSection(reader.getManifest()->sections().front());
    auto* const manifest = new Request;
    manifest->references.emplace_back(new Request::ManifestReference);
    next.addSignatureRequest(manifest);
    for (int times = 0; times < 2; ++times)
        write(next);

    QVXPackageReader other(fileOf(folder / "next"), {});
    // The sections with the signatures have the same name in both packages. They can be joined nevertheless.
    QVX6PackageWriter both(fileOf(folder / "both"), {});
    for (QVXPackageReader* const from : {&reader, &other})
        both.addSection(from->getManifest()->sections().back());
    write(both);
    EXPECT_EQ(QVXPackageReader(fileOf(folder / "both"), {}).getManifest()->sections().size(), 2u);
}
