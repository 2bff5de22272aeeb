// Where the parts of a package are stored: in a zip archive, or in any other place for which a caller implements these
// interfaces.
#pragma once

#include "qvx/xml/ByteSource.h"
#include "qvxcore/SharedFile.h"
#include "qvxcore/ZipFileDescriptor.h"

namespace QVXToolkit {

// Whether the name has a segment "..", so that unpacking the archive could create a file outside of the target folder.
bool hasParentSegment(const QVXCore::QVXString& entry);

class OPCPhysicalLayerWriter {
public:
    virtual ~OPCPhysicalLayerWriter() = default;

    virtual void open() = 0;
    virtual void write(const QVXCore::QVXString& part, QVXCore::QVXInputStream& stream) = 0; // reads the whole stream
    virtual void writeBytes(const QVXCore::QVXString& part, const ByteSource& bytes)
    {
        write(part, *streamOf(bytes, true));
    }
    virtual void close() = 0;
};

class OPCPhysicalLayerReader {
public:
    virtual ~OPCPhysicalLayerReader() = default;

    virtual void open() = 0;
    // The caller deletes the stream. Null if there is no such part.
    virtual QVXCore::QVXInputStream* read(const QVXCore::QVXString& part) = 0;
    virtual void close() = 0;
};

// The reader and the writer own their archive. Entry names have no leading slash, and entries are not encrypted.
class OPCZipWriter : public OPCPhysicalLayerWriter {
public:
    explicit OPCZipWriter(QVXCore::QVXZipFileDescriptor* archive) : archive_(archive) {}

    void open() override;
    void write(const QVXCore::QVXString& part, QVXCore::QVXInputStream& stream) override;
    virtual void write(const QVXCore::QVXString& part, QVXCore::QVXInputStream& stream, int level);
    void writeBytes(const QVXCore::QVXString& part, const ByteSource& bytes) override;
    void close() override; // saves the file

private:
    void write(const QVXCore::QVXString& part, int level, const ByteSource& bytes);

    std::unique_ptr<QVXCore::QVXZipFileDescriptor> archive_;
};

class OPCZipFileReader : public OPCPhysicalLayerReader {
public:
    explicit OPCZipFileReader(QVXCore::QVXZipFileDescriptor* archive) : archive_(archive) {}

    void open() override;
    // The stream is valid until the next part is read or this reader is deleted. With `handOver`, the stream takes over
    // the archive and remains valid, but this reader can no longer be used.
    QVXCore::QVXInputStream* read(const QVXCore::QVXString& part) override { return read(part, false); }
    virtual QVXCore::QVXInputStream* read(const QVXCore::QVXString& part, bool handOver);
    void close() override;

private:
    std::unique_ptr<QVXCore::QVXZipFileDescriptor> archive_;
};

// Opens an archive in a file that is shared by several readers. Each archive has its own position. The first call fills
// `index`, and later ones use it to open the archive faster.
std::unique_ptr<QVXCore::QVXZipFileDescriptor> openArchive(
    std::shared_ptr<const QVXCore::SharedFile> file, QVXCore::ZipNameIndex& index);

}
