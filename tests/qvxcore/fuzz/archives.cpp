// Reads arbitrary bytes as an archive and as compressed data. Only exceptions of the toolkit are allowed.
#include "qvxcore/BufferInputStream.h"
#include "qvxcore/CompressionStreams.h"
#include "qvxcore/Exception.h"
#include "qvxcore/StreamOutputBufferDescriptor.h"
#include "qvxcore/ZipStreams.h"
#include "qvxcore/zip/ZipArchive.h"

#include <fstream>

using namespace QVXCore;

// Adds valid archives, one for each kind of encryption, to the first folder on the command line.
extern "C" int LLVMFuzzerInitialize(int* count, char*** arguments)
{
    const struct {
        const char *name, *extra, *password;
    } examples[] = {{"/plain", "", ""}, {"/encrypted", "", "secret"}, {"/own-keys", "QVX\x80", "secret"}};
    for (const auto& example : examples) {
        if (*count < 2) break;
        QVXStreamOutputBufferDescriptor memory;
        const auto archive = zipOpenDescriptor(&memory);
        for (const char* name : {"one", "two"}) {
            zipOpenNewFileInZip(archive.get(), name, example.extra, QVXString(), 6, example.password);
            zipWriteInFileInZip(archive.get(), "text, text, and more text", 25);
        }
        zipCloseArchive(archive.get());
        std::ofstream((*arguments)[1] + std::string(example.name), std::ios::binary)
            .write(memory.data(), memory.size());
    }
    return 0;
}

static void readSome(QVXInputStream& stream)
{
    char buffer[5000];
    for (int i = 0; i < 1000 && stream.read(buffer, sizeof buffer) > 0; ++i) {}
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    try {
        QVXBufferInputStream source(bytes, size);
        QVXZipFileDescriptor archive(&source);
        ZipNameIndex index;
        archive.openIndexed(index);
        for (const auto& [name, entry] : index->entries)
            try {
                readSome(*std::unique_ptr<QVXInputStream>(archive.unzip(QVXString(name), u"secret")));
            } catch (const QVXException&) {
            }
    } catch (const QVXException&) {
    }
    try {
        QVXDecompressingInputStream stream(new QVXBufferInputStream(bytes, size));
        readSome(stream);
    } catch (const QVXException&) {
    }
    return 0;
}
