// A zip archive: opened for zipping it gives an output stream for each new entry, for unzipping an input stream for
// each entry sought. One entry is open at a time; its stream stops working when the next is opened.
#pragma once

#include "qvxcore/FileDescriptor.h"
#include "qvxcore/Ownable.h"

#include <memory>

namespace QVXCore {

class QVXUnzippingInputStream;
class QVXZippingOutputStream;
struct ZipReader;
struct ZipWriter;

// The names in an archive, null before it was first opened. Who opens the same one often keeps it.
using ZipNameIndex = std::shared_ptr<const struct ZipDirectory>;

constexpr int unzipMode = -2; // any other mode is for zipping, as the level at which the entries are meant to be packed

enum QVXZipEncryption { entriesEncrypted = 0, entriesPlain = 1, encryptionUnknown = 2 };

class QVXZipFileDescriptor : public QVXFileDescriptor, public QVXOwnable {
public:
    QVXZipFileDescriptor(const QVXFile& file, int mode);
    // Unzips what stays the caller's. Errors name the file.
    explicit QVXZipFileDescriptor(QVXInputStream* source, const QVXFile& file = QVXFile(QVXString()));
    ~QVXZipFileDescriptor() override; // an archive that was not closed is not saved

    int mode() const { return mode_; }
    QVXZipEncryption encryption() const { return encryption_; } // known once locate has found something

    void open() override { openIndexed(index_); }
    virtual void openIndexed(ZipNameIndex& index);
    void close() override; // gives the new archive its place, and throws if anything went wrong on the way
    std::uint64_t size() override;

    // The bytes of the archive itself. A seek returns how much of the open entry has been read.
    std::uint64_t read(void* buffer, std::uint64_t bytes) override;
    std::int64_t seek(int origin, std::int64_t offset) override;

    // Leading slashes don't count, and "/" is the same as "\".
    bool locate(const QVXString& name);
    // The name of an entry that differs at most in the case of ASCII letters; empty when there is none.
    QVXString nameInAnyCase(const QVXString& name) const;
    // The streams belong to the caller.
    QVXUnzippingInputStream* unzip(const QVXString& name, const QVXString& password);
    // With a password the entry is encrypted: plainly, so that any program can read it, or with a key of its own.
    QVXZippingOutputStream* zip(const QVXString& name, int level, const QVXString& password, bool plain);

protected:
    std::shared_ptr<ZipWriter> writer_;

private:
    int mode_;
    QVXZipEncryption encryption_ = encryptionUnknown;
    QVXInputStream* source_ = nullptr;
    std::shared_ptr<ZipReader> reader_;
    ZipNameIndex index_;
};

}
