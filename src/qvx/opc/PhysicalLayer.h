// Where the parts of a package lie: in a zip archive, or wherever a caller's own layer puts them.
#pragma once

#include "qvx/xml/Bytes.h"
#include "qvxcore/SharedFile.h"
#include "qvxcore/ZipFileDescriptor.h"

namespace QVXToolkit {

// Whether the name leads beside the folder that an archive is unpacked to.
bool leadsOut(const QVXCore::QVXString& entry);

class OPCPhysicalLayerWriter {
public:
    virtual ~OPCPhysicalLayerWriter() = default;

    virtual void open() = 0;
    virtual void write(const QVXCore::QVXString& part, QVXCore::QVXInputStream& stream) = 0; // to the stream's end
    virtual void writeBytes(const QVXCore::QVXString& part, const Bytes& bytes) { write(part, *streamOf(bytes, true)); }
    virtual void close() = 0;
};

class OPCPhysicalLayerReader {
public:
    virtual ~OPCPhysicalLayerReader() = default;

    virtual void open() = 0;
    // The caller's; null when there is no such part.
    virtual QVXCore::QVXInputStream* read(const QVXCore::QVXString& part) = 0;
    virtual void close() = 0;
};

// Both own their archive. Names stand in it without the slash in front, and nothing is encrypted.
class OPCZipWriter : public OPCPhysicalLayerWriter {
public:
    explicit OPCZipWriter(QVXCore::QVXZipFileDescriptor* archive) : archive_(archive) {}

    void open() override;
    void write(const QVXCore::QVXString& part, QVXCore::QVXInputStream& stream) override;
    virtual void write(const QVXCore::QVXString& part, QVXCore::QVXInputStream& stream, int level);
    void writeBytes(const QVXCore::QVXString& part, const Bytes& bytes) override;
    void close() override; // only then the file is saved

private:
    void write(const QVXCore::QVXString& part, int level, const Bytes& bytes);

    std::unique_ptr<QVXCore::QVXZipFileDescriptor> archive_;
};

class OPCZipFileReader : public OPCPhysicalLayerReader {
public:
    explicit OPCZipFileReader(QVXCore::QVXZipFileDescriptor* archive) : archive_(archive) {}

    void open() override;
    // A stream works until the next part is read, and as long as this reader lives; unless it takes over the archive.
    QVXCore::QVXInputStream* read(const QVXCore::QVXString& part) override { return read(part, false); }
    virtual QVXCore::QVXInputStream* read(const QVXCore::QVXString& part, bool handOver);
    void close() override;

private:
    std::unique_ptr<QVXCore::QVXZipFileDescriptor> archive_;
};

// An archive with a place of its own in a file that several read. The first one fills the index for the others.
std::unique_ptr<QVXCore::QVXZipFileDescriptor> openArchive(
    std::shared_ptr<const QVXCore::SharedFile> file, QVXCore::ZipNameIndex& index);

}
