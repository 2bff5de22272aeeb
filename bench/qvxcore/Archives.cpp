#include "bench/Bench.h"
#include "bench/Zlib.h"
#include "qvxcore/ZipFileDescriptor.h"
#include "qvxcore/ZipStreams.h"
#include "qvxcore/zip/Format.h"
#include "tests/TempFolder.h"

#include <memory>
#include <vector>

using namespace QVXCore;

namespace {

constexpr int level = 6;
constexpr std::size_t total = 500'000'000;

struct Entry {
    QVXString name;
    std::string bytes;
    std::string packed;
    std::uint32_t crc;
};

// XML documents, coordinates and images, from a few kilobytes to some megabytes.
std::vector<Entry> mixedEntries()
{
    std::vector<Entry> entries;
    std::uint32_t n = 1;
    const auto random = [&] { return (n = n * 1664525 + 1013904223) >> 8; };
    for (std::size_t done = 0; done < total; done += entries.back().bytes.size()) {
        const std::size_t size = std::min<std::size_t>(total - done, 2000ull << random() % 12);
        const std::uint32_t kind = random() % 20;
        std::string bytes;
        bytes.reserve(size + 100);
        while (bytes.size() < size)
            if (kind < 17)
                bytes += "<Property name=\"Layer " + std::to_string(random() % 50) +
                    "\" value=\"visible\" type=\"string\" category=\"Geometry\"/>";
            else if (kind < 19) {
                const float value = static_cast<float>(random() % 10'000) / 8;
                bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
            } else
                bytes += static_cast<char>(random());
        bytes.resize(size);
        entries.push_back({std::to_string(entries.size()).c_str(), bytes, {}, 0});
    }
    return entries;
}

struct Job {
    TempFolder folder;
    QVXFile file{(folder / "archive").c_str()};
    std::vector<Entry> entries = mixedEntries();

    std::uint64_t write()
    {
        QVXZipFileDescriptor archive(file, level);
        archive.open();
        for (const Entry& entry : entries)
            std::unique_ptr<QVXZippingOutputStream>(archive.zip(entry.name, level, QVXString(), true))
                ->write(entry.bytes.data(), entry.bytes.size());
        archive.close();
        std::uint64_t overhead = zip::endSize;
        for (const Entry& entry : entries)
            overhead += zip::entryHeaderSize + zip::recordSize + 2 * entry.name.length();
        return std::filesystem::file_size(folder / "archive") - overhead;
    }
    std::uint64_t packAll()
    {
        std::uint64_t bytes = 0;
        for (Entry& entry : entries) {
            entry.crc = bench::sum(entry.bytes);
            entry.packed = bench::pack(entry.bytes, level);
            bytes += entry.packed.size();
        }
        return bytes;
    }

    std::uint64_t read()
    {
        QVXZipFileDescriptor archive(file, unzipMode);
        archive.open();
        std::vector<char> block(65536);
        std::uint64_t bytes = 0;
        for (const Entry& entry : entries) {
            const std::unique_ptr<QVXUnzippingInputStream> stream(archive.unzip(entry.name, QVXString()));
            while (const std::uint64_t count = stream->read(block.data(), block.size()))
                bytes += count; // the stream compares the checksum
        }
        return bytes;
    }
    std::uint64_t unpackAll()
    {
        std::uint64_t bytes = 0;
        std::string out;
        for (const Entry& entry : entries) {
            out.resize(entry.bytes.size());
            bench::unpack(entry.packed, out);
            if (bench::sum(out) == entry.crc) bytes += out.size();
        }
        return bytes;
    }
};

Job& job()
{
    static Job job;
    return job;
}

const bench::Row writing("write an archive of 500 MB", "deflate and crc32", 1.05, [] {
    return bench::Pair{[] { return job().write(); }, [] { return job().packAll(); }};
});

const bench::Row reading("read an archive of 500 MB", "inflate and crc32", 1.05, [] {
    job().write();
    job().packAll();
    return bench::Pair{[] { return job().read(); }, [] { return job().unpackAll(); }};
});

}
