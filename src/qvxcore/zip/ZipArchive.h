// Reads and writes zip archives entry by entry. QVXZipFileDescriptor and its streams are built on these functions,
// which return zipOk or an error code: one from this file or one of zlib. Exceptions of the underlying files and
// streams pass through when an archive is opened or read. While it is written, they are stored in ZipWriter, because a
// destructor may finish an entry.
#pragma once

#include "qvxcore/FileDescriptor.h"
#include "qvxcore/InputStream.h"
#include "qvxcore/PerhapsOwned.h"
#include "qvxcore/TextHash.h"
#include "qvxcore/Throw.h"
#include "qvxcore/ZipEncryption.h"
#include "qvxcore/ZipFileDescriptor.h"
#include "qvxcore/zip/Zlib.h"

#include <algorithm>
#include <exception>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace QVXCore {

constexpr int zipOk = 0;
constexpr int zipShort = -1; // incomplete read or write
constexpr int zipNoEntry = -100;
constexpr int zipBadParameter = -102;
constexpr int zipBadFile = -103;
constexpr int zipBadSum = -105;
constexpr int zipBadPassword = -106;
constexpr int zipFull = -107; // too large for the format

struct ZipWriter {
    struct Entry {
        std::uint64_t header;
        std::size_t record; // where its record begins in `directory`
        std::uint64_t size = 0;
        std::uint64_t compressedSize = 0;
        std::uint32_t crc = 0;
        bool encrypted;
        ZipKeys keys = {};
    };

    PerhapsOwned<QVXFileDescriptor> file; // null once the archive is closed
    std::uint64_t position = 0;
    int error = zipOk;          // the first error; after it nothing more is written
    std::exception_ptr failure; // exception of the file, if this was the first error
    std::string directory;
    std::uint32_t entries = 0;
    Deflater zlib; // used for all entries, like the buffer
    unsigned char buffer[16384];
    std::optional<Entry> entry; // the open one
    std::uint64_t opened = 0;   // number of entries opened so far; streams use it to recognise their own entry
};

// Create an archive that begins with `header`. Return null if the header cannot be written. The old file is replaced
// only if zipCloseArchive finds no errors.
std::shared_ptr<ZipWriter> zipOpenPackage(const QVXFile& file, int major, int minor);
std::shared_ptr<ZipWriter> zipOpen(const QVXFile& file, std::string_view header);
std::shared_ptr<ZipWriter> zipOpenDescriptor(QVXFileDescriptor* descriptor);
std::shared_ptr<ZipWriter> zipOpenArchive(QVXFileDescriptor* descriptor, bool owned, std::string_view header);

// Starts an entry and finishes the previous one. The new entry is encrypted if there is a password.
int zipOpenNewFileInZip(ZipWriter* archive, const QVXString& name, std::string_view extra, const QVXString& comment,
    int level, const QVXString& password);
int zipWriteInFileInZip(ZipWriter* archive, const void* data, std::uint64_t bytes);
int zipCloseFileInZip(ZipWriter* archive);
// Returns the first error that occurred since the archive was opened.
int zipCloseArchive(ZipWriter* archive);
// Returns the message for an exception about this result: `usual`, unless there is a better one. If the file threw an
// exception, this is thrown again instead.
const char16_t* zipErrorMessage(const ZipWriter& archive, int result, const char16_t* usual);

struct ZipDirectory {
    struct Entry {
        std::uint32_t flags, method, crc, compressedSize, size, nameLength;
        std::uint64_t header; // offset of the entry's header from archiveStart
    };

    std::string bytes;      // the raw directory
    TextMap<Entry> entries; // by name, without leading slashes and with "\" for each "/"
    const Entry* first = nullptr;
    std::uint64_t archiveStart = 0; // bytes in front of the archive, which its offsets don't include

    // The names by their lower-case form. Created when they are first needed.
    mutable TextMap<std::u16string_view> lowerCaseNames;
    mutable std::once_flag lowerCaseOnce;
};

// Grows with the size of the entries, because many archives are opened only to read a small one.
struct ZipBuffer {
    std::size_t maxSize;
    std::size_t size = 0;
    std::unique_ptr<unsigned char[]> bytes = {};

    void reserve(std::uint64_t wanted)
    {
        const std::size_t now = std::min<std::uint64_t>(wanted, maxSize);
        if (now <= size) return;
        bytes = std::make_unique_for_overwrite<unsigned char[]>(now);
        size = now;
    }
};

struct ZipReader {
    struct Entry {
        Inflater zlib;
        ZipDirectory::Entry info;
        std::uint64_t position; // of the compressed data that is still to be read
        std::uint64_t compressedLeft;
        std::uint64_t left;                    // still to be unpacked
        std::span<const unsigned char> unread; // unpacked, but not returned yet
        std::uint32_t crc = 0;
        ZipKeys keys;
        int error = zipOk; // the first error; all further reads return it again

        std::uint64_t bytesRead() const { return info.size - left - unread.size(); }
    };

    PerhapsOwned<QVXInputStream> stream;
    std::string file; // name for error messages
    ZipNameIndex index;
    const ZipDirectory::Entry* current = nullptr;
    std::unique_ptr<Entry> entry; // the open one
    std::uint64_t opened = 0;     // see ZipWriter
    ZipBuffer packed{256 * 1024}, unpacked{512 * 1024};
};

// Open an archive. Return null if there is none in the last 64 KB, and throw if it is damaged. If `index` is empty, it
// is filled. Otherwise the directory is taken from it: for a stream without a check, for a file only if the archive
// still has the same directory, because it may have been saved again.
std::shared_ptr<ZipReader> unzLocal_OpenFile(const QVXOperation& caller, const QVXFile& file, ZipNameIndex& index);
std::shared_ptr<ZipReader> unzLocal_OpenStream(
    const QVXOperation& caller, QVXInputStream* stream, const QVXFile& file, ZipNameIndex& index);

int unzLocateFile(ZipReader* archive, const QVXString& name);                // makes it the current entry
QVXString unzNameInAnyCase(const ZipReader& archive, const QVXString& name); // empty when there is none
// Makes the first entry the current one. Returns 1 if it is encrypted, otherwise 0.
int unzFirstEntryEncrypted(ZipReader* archive);

// Opens the current entry, and closes the one before.
int unzOpenCurrentFile(ZipReader* archive, const QVXString& password);
// Returns the number of bytes read, or an error code.
std::int64_t unzReadCurrentFile(ZipReader* archive, void* buffer, std::uint64_t bytes);
int unzCloseCurrentFile(ZipReader* archive);

}
