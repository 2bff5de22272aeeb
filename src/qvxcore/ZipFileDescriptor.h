// A zip archive, either for writing or for reading. zip() adds an entry and returns a stream to write it; unzip() finds
// an entry and returns a stream to read it. Only one entry is open at a time: the next one ends the stream of the
// previous one.
#pragma once

#include "qvxcore/FileDescriptor.h"
#include "qvxcore/Ownable.h"

#include <memory>

namespace QVXCore {

class QVXUnzippingInputStream;
class QVXZippingOutputStream;
struct ZipReader;
struct ZipWriter;

// The directory of an archive; null before the archive was opened. Keep it to open the same archive again faster.
using ZipNameIndex = std::shared_ptr<const struct ZipDirectory>;

// The mode for reading. All other modes are for writing, and mean the level at which the entries should be compressed.
constexpr int unzipMode = -2;

enum QVXZipEncryption { entriesEncrypted = 0, entriesPlain = 1, encryptionUnknown = 2 };

class QVXZipFileDescriptor : public QVXFileDescriptor, public QVXOwnable {
public:
    QVXZipFileDescriptor(const QVXFile& file, int mode);
    // Reads the archive from a stream, which is not owned. `file` is only used in error messages.
    explicit QVXZipFileDescriptor(QVXInputStream* source, const QVXFile& file = QVXFile(QVXString()));
    ~QVXZipFileDescriptor() override; // an archive that was not closed is not saved

    int mode() const { return mode_; }
    QVXZipEncryption encryption() const { return encryption_; } // of the entry that locate() found last

    void open() override { openIndexed(index_); }
    virtual void openIndexed(ZipNameIndex& index);
    void close() override; // saves a new archive; throws if any part of it could not be written
    std::uint64_t size() override;

    // Access to the raw bytes of the archive. But seek returns how many bytes of the open entry have been read, not a
    // position.
    std::uint64_t read(void* buffer, std::uint64_t bytes) override;
    std::int64_t seek(int origin, std::int64_t offset) override;

    // Leading slashes don't count, and "/" is the same as "\".
    bool locate(const QVXString& name);
    // Finds an entry regardless of the case of ASCII letters. Returns the name to open it with, or an empty text.
    QVXString nameInAnyCase(const QVXString& name) const;
    // The streams belong to the caller.
    QVXUnzippingInputStream* unzip(const QVXString& name, const QVXString& password);
    // The entry is encrypted if there is a password. With `plain`, the password itself is the key, and any program can
    // read the entry. Otherwise the entry gets its own key.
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
