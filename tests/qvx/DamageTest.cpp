#include "EveryDocument.h"
#include "ReadEverything.h"

#include "Damage.h"
#include "MessageOf.h"
#include "qvx/xml/PlannedReader.h"
#include "qvx/xps/Package.h"
#include "qvxcore/PackageFileDescriptor.h"
#include "qvxcore/Utf.h"
#include "qvxcore/ZipStreams.h"
#include "qvxcore/zip/ZipArchive.h"

#include <gtest/gtest.h>

namespace {

std::vector<std::pair<QVXString, std::string>> entriesOf(const std::string& path)
{
    QVXZipFileDescriptor archive(fileOf(path), unzipMode);
    ZipNameIndex index;
    archive.openIndexed(index);
    std::vector<std::pair<QVXString, std::string>> entries;
    for (const auto& [name, about] : index->entries)
        entries.emplace_back(name, readAll(archive.unzip(QVXString(name), {})));
    std::ranges::sort(entries);
    return entries;
}

}

// First damages the package file, then single documents in it, which are packed again with correct checksums.
TEST(DamagedPackages, areReadAsFarAsPossible)
{
    const TempFolder folder;
    const std::string path = folder / "package", damaged = folder / "damaged";
    Damage damage;
    for (const bool xps : {false, true}) {
        SCOPED_TRACE(formatName(xps));
        const auto writer = writerOf(xps, path);
        fill(*writer);
        write(*writer);
        const int all = readEverything(path, u"");
        EXPECT_GE(all, 10);
        const std::string bytes = readFile(path);
        for (int i = 0; i < 200; ++i) {
            writeFile(damaged, i % 10 ? damage(bytes) : bytes.substr(0, bytes.size() * i / 200));
            readEverything(damaged, u"");
        }
        const auto entries = entriesOf(path);
        const auto pack = [&](std::size_t damagedEntry) {
            std::unique_ptr<QVXZipFileDescriptor> archive;
            if (xps)
                archive = std::make_unique<QVXZipFileDescriptor>(fileOf(damaged), 1);
            else
                archive = std::make_unique<QVXPackageFileDescriptor>(fileOf(damaged), 1, 6, 20);
            archive->open();
            for (std::size_t i = 0; i < entries.size(); ++i) {
                const auto& [name, content] = entries[i];
                const bool isDamaged = i == damagedEntry && !content.empty() && content.size() < 10'000;
                const std::string now = isDamaged ? damage(content) : content;
                const std::unique_ptr<QVXOutputStream> entry(archive->zip(name, 1, {}, true));
                entry->write(now.data(), now.size());
            }
            archive->close();
        };
        pack(entries.size()); // damages none
        EXPECT_EQ(readEverything(damaged, u""), all);
        int least = all;
        for (std::size_t i = 0; i < 20 * entries.size(); ++i) {
            pack(i % entries.size());
            least = std::min(least, readEverything(damaged, u""));
        }
        EXPECT_LT(least, all);
    }
}

TEST(DamagedPackages, throwIfADocumentIsTooLong)
{
    const std::string document = "<a>" + std::string(100, ' ') + "</a>";
    const auto parse = [&](std::uint64_t maxLength) {
        QVXXMLCallback ignoreElements;
        QVXBufferInputStream stream(document.data(), document.size());
        parseXMLStream(ignoreElements, stream, maxLength);
    };
    parse(document.size());
    EXPECT_EQ(messageOf<QVXIOException>([&] { parse(document.size() - 1); }), u"The document is too long");
}

TEST(Writers, throwIfADocumentIsTooLongToBeRead)
{
    struct : QVXOutputStream {
        void flush() override {}
        std::uint64_t write(const void*, std::uint64_t count) override
        {
            bytes += count;
            return count;
        }
        std::uint64_t bytes = 0;
    } written;
    struct : XPSFixedPage {
        void serializeXML(QVXXMLSerializer& xml) override
        {
            const std::string block(1 << 20, ' ');
            for (std::uint64_t size = 0; size <= maxDocumentSize; size += block.size()) {
                QVXBufferInputStream stream(block.data(), block.size());
                xml.insertXMLStream(&stream);
            }
        }
    } page;
    QVXUUID ids;
    const ByteSource document = documentOf(ids, [&](QVXXMLSerializer& xml) { page.serializeXML(xml); });
    EXPECT_EQ(messageOf<QVXIOException>([&] { document(written); }), u"The document is too long");
    EXPECT_EQ(written.bytes, maxDocumentSize);

    written.bytes = 0;
    page.write(written); // viewers can read longer pages
    EXPECT_GT(written.bytes, maxDocumentSize);
}

TEST(Readers, readDamagedDocumentsOrThrow)
{
    for (const auto& kind : everyDocument) {
        kind.readAndWrite(kind.example);
        Damage damage;
        for (int i = 0; i < 10000; ++i) {
            try {
                kind.readAndWrite(damage(kind.example));
            } catch (const QVXException&) {
            }
        }
    }
}
