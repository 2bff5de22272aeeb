#include "qvxcore/SavedFileDescriptor.h"
#include "qvxcore/zip/Format.h"
#include "qvxcore/zip/ZipArchive.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <utility>

namespace QVXCore {
namespace {

// The largest size or position. 0xFFFFFFFF would mean that an extra field contains the value.
constexpr std::uint64_t maxSize = 0xFFFFFFFE;
constexpr std::uint32_t maxEntries = 0xFFFF;
constexpr std::uint64_t chunkSize = 256 * 1024; // small enough to stay in the cache between checksum and compression

// Runs an action on the file, and records an error or exception. Does nothing after the first error.
bool attempt(ZipWriter& archive, auto&& action)
{
    if (archive.error) return false;
    archive.error = zipShort;
    try {
        if (action(*archive.file)) archive.error = zipOk;
    } catch (...) {
        archive.failure = std::current_exception();
    }
    return archive.error == zipOk;
}

bool write(ZipWriter& archive, std::string_view bytes)
{
    archive.position += bytes.size();
    return attempt(archive, [&](auto& file) { return file.write(bytes.data(), bytes.size()) == bytes.size(); });
}

void moveTo(ZipWriter& archive, std::uint64_t position)
{
    archive.position = position;
    attempt(archive, [&](auto& file) {
        file.seek(fromStart, static_cast<std::int64_t>(position));
        return true;
    });
}

// Compresses the input that zlib was given. With Z_FINISH, also writes everything that is left.
int compress(ZipWriter& archive, ZipWriter::Entry& entry, int flush)
{
    z_stream& zlib = archive.zlib;
    int result = Z_OK;
    while (flush == Z_FINISH ? result != Z_STREAM_END : zlib.avail_in > 0) {
        result = deflate(&zlib, flush);
        if (result < 0) return archive.error = result;
        if (zlib.avail_out > 0 && result != Z_STREAM_END) continue;
        const std::size_t bytes = sizeof archive.buffer - zlib.avail_out;
        if (entry.encrypted) zipEncryptBuffer(archive.buffer, bytes, entry.keys);
        if (!write(archive, {reinterpret_cast<const char*>(archive.buffer), bytes})) return archive.error;
        entry.compressedSize += bytes;
        zlib.next_out = archive.buffer;
        zlib.avail_out = sizeof archive.buffer;
    }
    if (std::max(entry.size, entry.compressedSize) > maxSize) archive.error = zipFull;
    return archive.error;
}

// The current time in the form of the zip format: the date in the upper 16 bits, and the time in steps of two seconds
// in the lower ones.
std::uint32_t localTime()
{
    const std::time_t now = std::time(nullptr);
    std::tm t{};
    localtime_r(&now, &t);
    const int time = t.tm_hour << 11 | t.tm_min << 5 | t.tm_sec / 2;
    const int date = (t.tm_year - 80) << 9 | (t.tm_mon + 1) << 5 | t.tm_mday;
    return static_cast<std::uint32_t>(date) << 16 | static_cast<std::uint32_t>(time);
}

std::uint32_t flagsOf(int level, bool encrypted)
{
    const std::uint32_t effort = level >= 8 ? 2 : level == 2 ? 4 : level == 1 ? 6 : 0;
    return encrypted ? effort | zip::encryptedFlag | zip::dataDescriptorFlag : effort;
}

}

std::shared_ptr<ZipWriter> zipOpenPackage(const QVXFile& file, int major, int minor)
{
    char header[32];
    const int length = std::snprintf(header, sizeof header, "(QVX V%02d.%02d)", major, minor);
    return length == 12 ? zipOpen(file, header) : nullptr;
}

std::shared_ptr<ZipWriter> zipOpen(const QVXFile& file, std::string_view header)
{
    return zipOpenArchive(new SavedFileDescriptor(file), true, header);
}

std::shared_ptr<ZipWriter> zipOpenDescriptor(QVXFileDescriptor* descriptor)
{
    return zipOpenArchive(descriptor, false, {});
}

std::shared_ptr<ZipWriter> zipOpenArchive(QVXFileDescriptor* descriptor, bool owned, std::string_view header)
{
    PerhapsOwned<QVXFileDescriptor> file(descriptor, owned);
    auto archive = std::make_shared<ZipWriter>();
    archive->file = std::move(file);
    descriptor->open();
    if (write(*archive, header)) return archive;
    if (!owned) descriptor->close();
    if (archive->failure) std::rethrow_exception(archive->failure);
    return nullptr;
}

int zipOpenNewFileInZip(ZipWriter* archive, const QVXString& name, std::string_view extra, const QVXString& comment,
    int level, const QVXString& password)
{
    if (!archive || !archive->file) return zipBadParameter;
    if (archive->entry) zipCloseFileInZip(archive);
    if (archive->error) return archive->error;

    const std::string storedName = name.empty() ? "-" : zip::encoded(name);
    const std::string storedComment = zip::encoded(comment), secret = zip::encoded(password);
    if (std::max({storedName.size(), extra.size(), storedComment.size()}) > 0xFFFF) return zipBadParameter;
    if (archive->position > maxSize || archive->entries == maxEntries) return zipFull;

    if (const int result = archive->zlib.start(level, 8); result != Z_OK) return result;
    archive->zlib.next_out = archive->buffer;
    archive->zlib.avail_out = sizeof archive->buffer;
    ZipWriter::Entry entry{
        .header = archive->position, .record = archive->directory.size(), .encrypted = !secret.empty()};

    const std::uint32_t time = localTime();
    // The part that the entry's header and its record in the directory have in common. Checksum and sizes are filled in
    // when the entry is finished.
    std::string common;
    zip::put(common, {{2, 20}, {2, flagsOf(level, entry.encrypted)}, {2, zip::deflated}, {4, time}});
    zip::put(common, {{4, 0}, {4, 0}, {4, 0}, {2, storedName.size()}});

    std::string record;
    zip::put(record, {{4, zip::recordSignature}, {2, 20}});
    record += common;
    zip::put(record, {{2, 0}, {2, storedComment.size()}, {2, 0}, {2, 0}, {4, 32}, {4, entry.header}});
    record += storedName + storedComment;

    std::string header;
    zip::put(header, {{4, zip::entrySignature}});
    header += common;
    zip::put(header, {{2, extra.size()}});
    header += storedName;
    header += extra;
    if (entry.encrypted) {
        entry.keys = zip::keysOf(storedName, extra, secret);
        unsigned char random[zipCryptHeaderSize];
        zipCryptHeader(time << 16, random, entry.keys);
        header.append(reinterpret_cast<const char*>(random), sizeof random);
        entry.compressedSize = sizeof random;
    }
    archive->directory += record; // now, because finishing an entry must not allocate
    ++archive->entries;
    if (!write(*archive, header)) return archive->error;
    archive->entry = entry;
    ++archive->opened;
    return zipOk;
}

int zipWriteInFileInZip(ZipWriter* archive, const void* data, std::uint64_t bytes)
{
    if (!archive || !archive->entry) return zipBadParameter;
    ZipWriter::Entry& entry = *archive->entry;
    for (auto* next = static_cast<const Bytef*>(data); bytes > 0;) {
        const auto count = static_cast<uInt>(std::min(bytes, chunkSize));
        entry.crc = static_cast<std::uint32_t>(crc32(entry.crc, next, count));
        entry.size += count;
        archive->zlib.next_in = const_cast<Bytef*>(next);
        archive->zlib.avail_in = count;
        if (const int result = compress(*archive, entry, Z_NO_FLUSH); result != zipOk) return result;
        next += count;
        bytes -= count;
    }
    return zipOk;
}

int zipCloseFileInZip(ZipWriter* archive)
{
    if (!archive || !archive->entry) return zipBadParameter;
    ZipWriter::Entry entry = *std::exchange(archive->entry, std::nullopt);
    if (const int result = compress(*archive, entry, Z_FINISH); result != zipOk) return result;

    char sums[16];
    zip::set(sums, {{4, zip::dataDescriptorSignature}, {4, entry.crc}, {4, entry.compressedSize}, {4, entry.size}});
    if (entry.encrypted) write(*archive, {sums, sizeof sums});
    const std::string_view plain(sums + 4, sizeof sums - 4);
    plain.copy(archive->directory.data() + entry.record + zip::sumsInRecord, plain.size());
    const std::uint64_t end = archive->position;
    moveTo(*archive, entry.header + zip::sumsInEntryHeader);
    write(*archive, plain);
    moveTo(*archive, end);
    return archive->error;
}

int zipCloseArchive(ZipWriter* archive)
{
    if (!archive || !archive->file) return zipBadParameter;
    if (archive->entry) zipCloseFileInZip(archive);
    const std::uint64_t start = archive->position, size = archive->directory.size();
    if (std::max(start, size) > maxSize && !archive->error) archive->error = zipFull;
    char end[zip::endSize];
    zip::set(end,
        {{4, zip::endSignature}, {2, 0}, {2, 0}, {2, archive->entries}, {2, archive->entries}, {4, size}, {4, start},
            {2, 0}});
    write(*archive, archive->directory);
    write(*archive, {end, sizeof end});

    const PerhapsOwned<QVXFileDescriptor> file = std::move(archive->file);
    // Closing a saved file replaces the old one, so a damaged archive is discarded instead.
    if (!file.get_deleter().owns || archive->error == zipOk) file->close();
    return archive->error;
}

const char16_t* zipErrorMessage(const ZipWriter& archive, int result, const char16_t* usual)
{
    if (archive.failure) std::rethrow_exception(archive.failure);
    return result == zipFull ? u"An archive has room for 65,535 entries and 4 GB" : usual;
}

}
