// Streams to read and write single entries of a zip archive. QVXZipFileDescriptor creates them.
#pragma once

#include "qvxcore/CoreMemory.h"
#include "qvxcore/Exception.h"
#include "qvxcore/InputStream.h"
#include "qvxcore/OutputStream.h"
#include "qvxcore/ZipFileDescriptor.h"

#include <memory>

namespace QVXCore {

class QVXUnzippingInputStream : public QVXInputStream, public QVXOwner, public virtual QVXCoreMemory {
public:
    explicit QVXUnzippingInputStream(std::shared_ptr<ZipReader> reader);
    ~QVXUnzippingInputStream() override;

    void open(const QVXString& name, const QVXString& password);
    // With `owns`, the stream deletes the archive in its destructor, or when another archive is attached.
    void attachArchive(QVXZipFileDescriptor* archive, bool owns);

    std::uint64_t available() override;
    std::uint64_t read(void* buffer, std::uint64_t bytes) override; // throws at the end if the entry is damaged
    std::int64_t seek(int origin, std::int64_t offset) override;

    void ownershipReleased(IQVXOwnable*) override { ownedArchive_.release(); }
    void ownedObjectDeleted(IQVXOwnable*) override { archive_ = nullptr; }

private:
    QVXCause cause() const; // archive and entry, for exceptions
    bool isOpen() const;
    void detachArchive(); // also deletes it if it is owned

    std::shared_ptr<ZipReader> reader_;
    std::uint64_t entry_ = 0; // the value of ZipReader::opened for this entry
    QVXString name_;
    std::uint64_t available_ = 0;
    QVXZipFileDescriptor* archive_ = nullptr;
    std::unique_ptr<QVXZipFileDescriptor> ownedArchive_;
};

class QVXZippingOutputStream : public QVXOutputStream, public virtual QVXCoreMemory {
public:
    QVXZippingOutputStream(std::shared_ptr<ZipWriter> writer, int level);
    ~QVXZippingOutputStream() override; // finishes the entry; the archive's next call reports errors

    void open(const QVXString& name, const QVXString& password, bool plain);

    void flush() override {}
    std::uint64_t write(const void* data, std::uint64_t bytes) override;

private:
    QVXCause cause() const; // the archive, for exceptions
    bool isOpen() const;

    std::shared_ptr<ZipWriter> writer_;
    std::uint64_t entry_ = 0;
    int level_;
};

}
