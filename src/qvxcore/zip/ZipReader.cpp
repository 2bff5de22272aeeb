#include "qvxcore/FileStreams.h"
#include "qvxcore/StreamFileDescriptor.h"
#include "qvxcore/Throw.h"
#include "qvxcore/Utf.h"
#include "qvxcore/ansi/ReadAll.h"
#include "qvxcore/zip/Format.h"
#include "qvxcore/zip/ZipArchive.h"

#include <algorithm>
#include <cassert>
#include <utility>

namespace QVXCore {
namespace {

constexpr std::uint64_t endSearchSize = 0xFFFF; // how much of the file's end is searched for the end record

std::size_t readAt(ZipReader& archive, std::uint64_t position, void* buffer, std::size_t bytes)
{
    archive.stream->seek(fromStart, static_cast<std::int64_t>(position));
    return readAll(*archive.stream, buffer, bytes);
}

std::string readAt(ZipReader& archive, std::uint64_t position, std::size_t bytes)
{
    std::string text(bytes, '\0');
    text.resize(readAt(archive, position, text.data(), bytes));
    return text;
}

std::u16string normalised(std::u16string name)
{
    name.erase(0, name.find_first_not_of(u"/\\"));
    std::replace(name.begin(), name.end(), u'/', u'\\');
    return name;
}

// Returns null if the directory is damaged.
ZipNameIndex readDirectory(std::string text, std::uint32_t entries, std::uint64_t archiveStart)
{
    auto directory = std::make_shared<ZipDirectory>();
    directory->archiveStart = archiveStart;
    directory->bytes = std::move(text);
    std::string_view bytes = directory->bytes;
    while (entries-- > 0) { // at most 65,535
        if (bytes.size() < zip::recordSize || zip::get(bytes, 0, 4) != zip::recordSignature) return nullptr;
        const std::uint32_t nameLength = zip::get(bytes, 28, 2);
        const std::size_t length = zip::recordSize + nameLength + zip::get(bytes, 30, 2) + zip::get(bytes, 32, 2);
        if (bytes.size() < length) return nullptr;
        const ZipDirectory::Entry entry{.flags = zip::get(bytes, 8, 2),
            .method = zip::get(bytes, 10, 2),
            .crc = zip::get(bytes, 16, 4),
            .compressedSize = zip::get(bytes, 20, 4),
            .size = zip::get(bytes, 24, 4),
            .nameLength = nameLength,
            .header = zip::get(bytes, 42, 4)};
        const auto place =
            directory->entries.emplace(normalised(toUtf16(bytes.substr(zip::recordSize, nameLength))), entry).first;
        if (!directory->first) directory->first = &place->second;
        bytes.remove_prefix(length);
    }
    return directory;
}

// Reads the directory into `index`, unless it is already there.
int readIndex(ZipReader& archive, ZipNameIndex& index)
{
    archive.stream->seek(fromStart, 0);
    const std::uint64_t size = archive.stream->available();
    const std::uint64_t start = size - std::min(size, endSearchSize);
    const std::string tail = readAt(archive, start, size - start);
    const std::size_t at = tail.rfind("PK\5\6");
    if (at == std::string::npos) return zipShort;
    const std::string_view end = std::string_view(tail).substr(at);
    if (end.size() < zip::endSize || zip::get(end, 4, 4) != 0) return zipBadFile; // one of several volumes
    const std::uint32_t entries = zip::get(end, 8, 2), directorySize = zip::get(end, 12, 4);
    const std::uint64_t directoryStart = zip::get(end, 16, 4), directoryEnd = start + at;
    if (zip::get(end, 10, 2) != entries || directoryStart + directorySize > directoryEnd) return zipBadFile;
    std::string directory = readAt(archive, directoryEnd - directorySize, directorySize);
    const std::uint64_t archiveStart = directoryEnd - directorySize - directoryStart;
    if (index && index->archiveStart == archiveStart && index->bytes == directory) return zipOk;
    index = readDirectory(std::move(directory), entries, archiveStart);
    return index ? zipOk : zipBadFile;
}

// Null when there is no archive.
std::shared_ptr<ZipReader> openArchive(const QVXOperation& caller, PerhapsOwned<QVXInputStream> stream,
    const QVXFile& file, ZipNameIndex& index, bool mayHaveChanged)
{
    auto archive = std::make_shared<ZipReader>();
    archive->stream = std::move(stream);
    archive->file = toUtf8(file.name().view());
    const int result = index && !mayHaveChanged ? zipOk : readIndex(*archive, index);
    if (result == zipBadFile) QVX_THROW_FOR(caller, QVXInvalidTypeException, u"Bad zip file", {0, archive->file});
    if (result != zipOk) return nullptr;
    archive->index = index;
    archive->current = index->first;
    return archive;
}

// Whether an entry's header says the same as the directory.
bool matches(std::string_view header, const ZipDirectory::Entry& info)
{
    if (header.size() < zip::entryHeaderSize || zip::get(header, 0, 4) != zip::entrySignature) return false;
    if (zip::get(header, 8, 2) != info.method || zip::get(header, 26, 2) != info.nameLength) return false;
    const bool sumsMatch = zip::get(header, 14, 4) == info.crc && zip::get(header, 18, 4) == info.compressedSize &&
        zip::get(header, 22, 4) == info.size;
    return sumsMatch || info.flags & zip::dataDescriptorFlag;
}

// Replaces inflate for entries that are not compressed.
int copy(z_stream& stream)
{
    const uInt count = std::min(stream.avail_in, stream.avail_out);
    stream.next_out = std::copy_n(stream.next_in, count, stream.next_out);
    stream.next_in += count;
    stream.avail_in -= count;
    stream.avail_out -= count;
    return count > 0 ? Z_OK : Z_BUF_ERROR;
}

// Reads and decrypts the next piece of the entry. Returns false if the file ends too early.
bool refill(ZipReader& archive, ZipReader::Entry& entry)
{
    const std::size_t bytes = std::min<std::uint64_t>(entry.compressedLeft, archive.packed.size);
    if (readAt(archive, entry.position, archive.packed.bytes.get(), bytes) != bytes) return false;
    if (entry.info.flags & zip::encryptedFlag) zipDecryptBuffer(archive.packed.bytes.get(), bytes, entry.keys);
    entry.position += bytes;
    entry.compressedLeft -= bytes;
    entry.zlib.next_in = archive.packed.bytes.get();
    entry.zlib.avail_in = static_cast<uInt>(bytes);
    return true;
}

// Unpacks exactly `room` bytes. The entry must have as many left.
int unpack(ZipReader& archive, ZipReader::Entry& entry, unsigned char* to, std::uint64_t room)
{
    assert(room <= entry.left);
    const bool encrypted = entry.info.flags & zip::encryptedFlag;
    z_stream& zlib = entry.zlib;
    zlib.next_out = to;
    zlib.avail_out = static_cast<uInt>(room); // fits, because the format has 32 bits for sizes
    // This loop ends: each round unpacks or reads some bytes, or is the last one.
    while (zlib.avail_out > 0) {
        if (zlib.avail_in == 0 && !refill(archive, entry)) return zipShort;
        const Bytef* const from = zlib.next_out;
        // With Z_FINISH, zlib need not keep a copy of its output for the next call.
        const bool isLast = entry.compressedLeft == 0 && room == entry.left;
        const int result =
            entry.info.method == zip::stored ? copy(zlib) : inflate(&zlib, isLast ? Z_FINISH : Z_SYNC_FLUSH);
        entry.crc = static_cast<std::uint32_t>(crc32(entry.crc, from, static_cast<uInt>(zlib.next_out - from)));
        if (result == Z_OK || zlib.avail_out == 0) continue;
        // The data is damaged or ends too early. In an encrypted entry, this mostly means a wrong password.
        if (encrypted && (result != Z_DATA_ERROR || entry.bytesRead() == 0)) return zipBadPassword;
        return result == Z_STREAM_END ? zipBadFile : result;
    }
    entry.left -= room;
    if (entry.left > 0 || entry.crc == entry.info.crc) return zipOk;
    return encrypted ? zipBadPassword : zipBadSum;
}

}

std::shared_ptr<ZipReader> unzLocal_OpenFile(const QVXOperation& caller, const QVXFile& file, ZipNameIndex& index)
{
    std::unique_ptr<QVXStreamFileDescriptor> descriptor;
    std::unique_ptr<QVXFileInputStream> stream;
    try {
        descriptor = std::make_unique<QVXStreamFileDescriptor>(file, u"rb");
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate file descriptor")
    descriptor->open();
    try {
        stream = std::make_unique<QVXFileInputStream>();
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate file stream")
    stream->attach(descriptor.get());
    descriptor.release();
    return openArchive(caller, {stream.release(), true}, file, index, true);
}

std::shared_ptr<ZipReader> unzLocal_OpenStream(
    const QVXOperation& caller, QVXInputStream* stream, const QVXFile& file, ZipNameIndex& index)
{
    return openArchive(caller, stream, file, index, false);
}

int unzLocateFile(ZipReader* archive, const QVXString& name)
{
    if (!archive) return zipBadParameter;
    const auto found = archive->index->entries.find(normalised(std::u16string(name.view())));
    if (found == archive->index->entries.end()) return zipNoEntry;
    archive->current = &found->second;
    return zipOk;
}

QVXString unzNameInAnyCase(const ZipReader& archive, const QVXString& name)
{
    const ZipDirectory& directory = *archive.index;
    const std::u16string sought = normalised(std::u16string(name.view()));
    if (directory.entries.contains(sought)) return name;
    std::call_once(directory.lowerCaseOnce, [&] {
        for (const auto& [stored, info] : directory.entries)
            directory.lowerCaseNames.emplace(lowerCase(stored), stored);
    });
    const auto found = directory.lowerCaseNames.find(lowerCase(sought));
    return found == directory.lowerCaseNames.end() ? QVXString() : QVXString(found->second);
}

int unzFirstEntryEncrypted(ZipReader* archive)
{
    if (!archive) return zipBadParameter;
    archive->current = archive->index->first;
    return archive->current ? static_cast<int>(archive->current->flags & zip::encryptedFlag) : zipNoEntry;
}

int unzOpenCurrentFile(ZipReader* archive, const QVXString& password)
{
    if (!archive || !archive->current) return zipBadParameter;
    archive->entry.reset();
    auto entry = std::make_unique<ZipReader::Entry>();
    const ZipDirectory::Entry& info = entry->info = *archive->current;
    entry->position = archive->index->archiveStart + info.header;
    entry->compressedLeft = info.compressedSize;
    entry->left = info.size;

    const std::string header = readAt(*archive, entry->position, zip::entryHeaderSize);
    if (!matches(header, info)) return zipBadFile;
    if (info.method != zip::stored && info.method != zip::deflated) return zipBadFile;
    const std::uint64_t name = entry->position + header.size(), extra = name + info.nameLength;
    const std::uint32_t extraLength = zip::get(header, 28, 2);
    entry->position = extra + extraLength;
    if (info.flags & zip::encryptedFlag) {
        entry->keys = zip::keysOf(
            readAt(*archive, name, info.nameLength), readAt(*archive, extra, extraLength), zip::encoded(password));
        unsigned char random[zipCryptHeaderSize];
        if (entry->compressedLeft < sizeof random) return zipBadFile;
        if (readAt(*archive, entry->position, random, sizeof random) != sizeof random) return zipBadFile;
        zipDecryptBuffer(random, sizeof random, entry->keys);
        entry->position += sizeof random;
        entry->compressedLeft -= sizeof random;
    }
    if (const int result = entry->zlib.start(); result != Z_OK) return result;
    archive->packed.reserve(entry->compressedLeft);
    archive->entry = std::move(entry);
    ++archive->opened;
    return zipOk;
}

std::int64_t unzReadCurrentFile(ZipReader* archive, void* buffer, std::uint64_t bytes)
{
    if (!archive || !archive->entry) return zipBadParameter;
    ZipReader::Entry& entry = *archive->entry;
    if (entry.error != zipOk) return entry.error;
    auto* const out = static_cast<unsigned char*>(buffer);
    std::uint64_t done = readFrom(entry.unread, out, bytes);
    while (done < bytes && entry.left > 0) {
        // zlib is fastest with large pieces. So small reads get their bytes from a larger piece that was unpacked at
        // once.
        const std::uint64_t room = bytes - done;
        const std::uint64_t piece = std::min<std::uint64_t>(archive->unpacked.maxSize, entry.left);
        const bool direct = room >= piece;
        if (!direct) archive->unpacked.reserve(piece);
        const std::uint64_t count = direct ? std::min(room, entry.left) : piece;
        unsigned char* const to = direct ? out + done : archive->unpacked.bytes.get();
        if (entry.error = unpack(*archive, entry, to, count); entry.error != zipOk) return entry.error;
        if (!direct) entry.unread = {to, count};
        done += direct ? count : readFrom(entry.unread, out + done, room);
    }
    return static_cast<std::int64_t>(done);
}

int unzCloseCurrentFile(ZipReader* archive)
{
    if (!archive || !archive->entry) return zipBadParameter;
    const std::unique_ptr<ZipReader::Entry> entry = std::move(archive->entry);
    return entry->left == 0 && entry->crc != entry->info.crc ? zipBadSum : zipOk;
}

}
