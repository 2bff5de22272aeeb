#include "qvxcore/CompressionStreams.h"
#include "qvxcore/BufferInputStream.h"
#include "qvxcore/ZipEncryption.h"

#include "MessageOf.h"
#include "Shell.h"
#include "TempFolder.h"

#include <gtest/gtest.h>

#include <zlib.h>

using namespace QVXCore;

namespace {

QVXInputStream* streamOf(const std::string& bytes) { return new QVXBufferInputStream(bytes.data(), bytes.size()); }

std::string readAll(QVXInputStream&& stream, std::size_t block)
{
    std::string all, part(block, '\0');
    while (const std::uint64_t count = stream.read(part.data(), block))
        all.append(part, 0, count);
    EXPECT_EQ(stream.available(), 0u);
    return all;
}

// Text, then random bytes, then many zeros.
std::string mixedBytes()
{
    std::string bytes;
    while (bytes.size() < 60'000)
        bytes += "<Property name=\"" + std::to_string(bytes.size()) + "\"/>";
    std::uint32_t noise = 1;
    while (bytes.size() < 100'000)
        bytes += static_cast<char>((noise = noise * 1664525 + 1013904223) >> 24);
    return bytes + std::string(200'000, '\0');
}

}

TEST(CompressionStreams, restoreTheOriginalBytes)
{
    const std::string bytes = mixedBytes();
    for (const std::size_t block : {1u, 100u, 16384u, 1'000'000u}) {
        const std::string packed = readAll(QVXCompressingInputStream(streamOf(bytes), 9), block);
        EXPECT_LT(packed.size(), 60'000u);
        EXPECT_EQ(packed, readAll(QVXCompressingInputStream(streamOf(bytes), 1), 16384));
        EXPECT_TRUE(readAll(QVXDecompressingInputStream(streamOf(packed)), block) == bytes);
    }
    // Two full blocks of random bytes. Compression makes them longer, so zlib must hold back what exceeds a block.
    const std::string noise = bytes.substr(61'000, 32'768);
    EXPECT_TRUE(readAll(QVXDecompressingInputStream(new QVXCompressingInputStream(streamOf(noise), 9)), 100) == noise);
    EXPECT_EQ(readAll(QVXCompressingInputStream(streamOf(""), 9), 100), "");
    EXPECT_EQ(readAll(QVXDecompressingInputStream(streamOf("")), 100), "");
}

TEST(DecompressingInputStream, ignoresBytesAfterTheCompressedData)
{
    const std::string bytes = mixedBytes();
    std::string packed(compressBound(bytes.size()), '\0');
    uLongf size = packed.size();
    compress(
        reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
    packed = packed.substr(2, size - 2); // drops the header, but keeps the checksum after the data
    for (const std::size_t block : {1u, 7u, 1000u, 1'000'000u})
        EXPECT_TRUE(readAll(QVXDecompressingInputStream(streamOf(packed)), block) == bytes);

    char out[10];
    QVXDecompressingInputStream stream(streamOf(packed));
    EXPECT_EQ(stream.read(out, 10), 10u);
    EXPECT_EQ(stream.available(), 16384u);
    EXPECT_EQ(
        messageOf<QVXNotImplementedException>([&] { stream.seek(0, 0); }), u"Seeking not permitted on this stream");
}

TEST(DecompressingInputStream, throwsOnDamagedData)
{
    const std::string text =
        "a text with enough different words that its compressed data can be truncated in many places";
    const std::string packed = readAll(QVXCompressingInputStream(streamOf(text), 6), 100);
    for (std::size_t length = 1; length < packed.size(); ++length) {
        std::string rest;
        const std::u16string message = messageOf<QVXZlibDataException>(
            [&] { rest = readAll(QVXDecompressingInputStream(streamOf(packed.substr(0, length))), 100); });
        // The text can be complete although the end marker is missing.
        EXPECT_TRUE(message == u"ZLIB data error occured" || rest == text) << "truncated to " << length << " bytes";
    }
    EXPECT_THROW(readAll(QVXDecompressingInputStream(streamOf("\xFF\xFF\xFF")), 100), QVXZlibDataException);
    char out[1];
    const std::string half = packed.substr(0, 50);
    QVXDecompressingInputStream cut(streamOf(half));
    EXPECT_THROW(while (cut.available() > 0) cut.read(out, 1), QVXZlibDataException);
    EXPECT_EQ(messageOf<QVXIOException>([&] { QVXDecompressingInputStream(nullptr).read(out, 1); }),
        u"Decompression stream failed to initialize");
}

TEST(ZipEncryption, canBeDecryptedByOtherPrograms)
{
    const std::string text = "a resource that is protected";
    ZipKeys keys;
    zipInitKeys("secret", keys);
    const std::string bytes =
        readAll(QVXEncryptingInputStream(new QVXCompressingInputStream(streamOf(text), 6), keys), 16384);
    const TempFolder folder;
    writeFile(folder / "resource", bytes);
    EXPECT_EQ(shell("python3 -c 'import sys, zlib, zipfile\n"
                    "bytes = zipfile._ZipDecrypter(b\"secret\")(open(sys.argv[1], \"rb\").read())\n"
                    "print(zlib.decompressobj(-15).decompress(bytes).decode(), end=\"\")' " +
                  folder / "resource"),
        text);
    EXPECT_EQ(readAll(QVXDecompressingInputStream(new QVXDecryptingInputStream(streamOf(bytes), keys)), 16384), text);
    EXPECT_EQ(messageOf<QVXIllegalStateException>([&] { QVXDecryptingInputStream(nullptr, keys).seek(0, 0); }),
        u"An input stream has not been linked to the Decrypting stream.");
}

TEST(ZipEncryption, derivesTheKeyFromEntryNameAndPassword)
{
    const struct {
        const char *name, *password, *text;
    } cases[] = {
        {"manifest.xml", "secret", "secretmanifest.xml\x1e\x04\r\x1b\x03\x11st.xmlmanifest.xml"},
        // Equal characters of name and password cancel out to a zero, which ends the key.
        {"manifest.xml", "manifest", "manifestmanifest.xml"},
        {"a name that is too long to be repeated", "password", "passworda name that is too long to be repeated"},
    };
    for (const auto& c : cases) {
        ZipKeys entry, plain;
        zipEntryKeyString(c.name, c.password, entry);
        zipInitKeys(c.text, plain);
        EXPECT_EQ(entry, plain) << c.text;
    }
}
