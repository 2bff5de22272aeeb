// Archives entry by entry, below QVXZipFileDescriptor and its streams. The operations answer zipOk or what went wrong:
// a code from here, or zlib's. What the files and streams below throw passes through when an archive is opened or read.
// An archive that is written keeps it, so that the end of an entry may come in a destructor.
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
constexpr int zipShort = -1; // the file below took or gave too little
constexpr int zipNoEntry = -100;
constexpr int zipBadParameter = -102;
constexpr int zipBadFile = -103;
constexpr int zipBadSum = -105;
constexpr int zipBadPassword = -106;
constexpr int zipFull = -107; // the format has no room for more

struct ZipWriter {
    struct Entry {
        std::uint64_t header;
        std::size_t record; // where it begins in the directory
        std::uint64_t size = 0;
        std::uint64_t compressedSize = 0;
        std::uint32_t crc = 0;
        bool encrypted;
        ZipKeys keys = {};
    };

    PerhapsOwned<QVXFileDescriptor> file; // null once the archive is closed
    std::uint64_t position = 0;
    int error = zipOk;          // the first one stays, since the archive can no longer become whole
    std::exception_ptr failure; // thrown by the file, if that was the first error
    std::string directory;
    std::uint32_t entries = 0;
    Deflater zlib; // serves one entry after the other, as the buffer does
    unsigned char buffer[16384];
    std::optional<Entry> entry; // the open one
    std::uint64_t opened = 0;   // how many have been, by which a stream knows its own
};

// Null when the header cannot be written. The archive replaces the file when zipCloseArchive finds it whole.
std::shared_ptr<ZipWriter> zipOpenPackage(const QVXFile& file, int major, int minor);
std::shared_ptr<ZipWriter> zipOpen(const QVXFile& file, std::string_view header);
std::shared_ptr<ZipWriter> zipOpenDescriptor(QVXFileDescriptor* descriptor);
std::shared_ptr<ZipWriter> zipOpenArchive(QVXFileDescriptor* descriptor, bool owned, std::string_view header);

// Finishes the entry before. With a password the entry is encrypted.
int zipOpenNewFileInZip(ZipWriter* archive, const QVXString& name, std::string_view extra, const QVXString& comment,
    int level, const QVXString& password);
int zipWriteInFileInZip(ZipWriter* archive, const void* data, std::uint64_t bytes);
int zipCloseFileInZip(ZipWriter* archive);
// Answers the first error of all that was done with the archive.
int zipCloseArchive(ZipWriter* archive);
// For whoever throws because of a result: throws what the file threw, or gives the message, which is the usual one unless
// more is known.
const char16_t* zipComplaint(const ZipWriter& archive, int result, const char16_t* usual);

struct ZipDirectory {
    struct Entry {
        std::uint32_t flags, method, crc, compressedSize, size, nameLength;
        std::uint64_t header; // where the archive says that it stands
    };

    std::string bytes;      // as they stand in the archive
    TextMap<Entry> entries; // by name, without a slash in front and "\" for each "/"
    const Entry* first = nullptr;
    std::uint64_t before = 0; // bytes in front of the archive that its own positions don't count

    // The names by what they are in lower case, made when they are first needed.
    mutable TextMap<std::u16string_view> inLowerCase;
    mutable std::once_flag lowered;
};

// Grows with the entries that are read, since many archives are opened for a small one only.
struct ZipBuffer {
    std::size_t most;
    std::size_t size = 0;
    std::unique_ptr<unsigned char[]> bytes = {};

    void makeRoom(std::uint64_t wanted)
    {
        const std::size_t now = std::min<std::uint64_t>(wanted, most);
        if (now <= size) return;
        bytes = std::make_unique_for_overwrite<unsigned char[]>(now);
        size = now;
    }
};

struct ZipReader {
    struct Entry {
        Inflater zlib;
        ZipDirectory::Entry about;
        std::uint64_t position; // of the compressed data that is still to be read
        std::uint64_t compressedLeft;
        std::uint64_t left;                     // still to be unpacked
        std::span<const unsigned char> waiting; // unpacked, and still to be given out
        std::uint32_t crc = 0;
        ZipKeys keys;
        int error = zipOk; // the first one stays, so that no damaged entry seems to have ended

        std::uint64_t given() const { return about.size - left - waiting.size(); }
    };

    PerhapsOwned<QVXInputStream> stream;
    std::string file; // errors tell its name
    ZipNameIndex index;
    const ZipDirectory::Entry* current = nullptr;
    std::unique_ptr<Entry> entry; // the open one
    std::uint64_t opened = 0;     // as in ZipWriter
    ZipBuffer packed{256 * 1024}, unpacked{512 * 1024};
};

// Null when no archive is found in the last 64 KB; a damaged one throws. An empty index is filled. Any other is used: for
// a stream as it is, for a file if the archive, which may have been saved again, still has the same directory.
std::shared_ptr<ZipReader> unzLocal_OpenFile(const QVXOperation& by, const QVXFile& file, ZipNameIndex& index);
std::shared_ptr<ZipReader> unzLocal_OpenStream(
    const QVXOperation& by, QVXInputStream* stream, const QVXFile& file, ZipNameIndex& index);

int unzLocateFile(ZipReader* archive, const QVXString& name);                // makes it the current entry
QVXString unzNameInAnyCase(const ZipReader& archive, const QVXString& name); // empty when there is none
int unzFirstEntryEncrypted(ZipReader* archive);                              // likewise; 1 or 0

// Opens the current entry, and closes the one before.
int unzOpenCurrentFile(ZipReader* archive, const QVXString& password);
// Returns the bytes read, or a code.
std::int64_t unzReadCurrentFile(ZipReader* archive, void* buffer, std::uint64_t bytes);
int unzCloseCurrentFile(ZipReader* archive);

}
