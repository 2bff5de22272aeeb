#include "bench/Bench.h"
#include "bench/Zlib.h"
#include "qvx/package/reader/PackageReader.h"
#include "qvx/package/writer/QVX6PackageWriter.h"
#include "qvx/package/writer/QVXXPackageWriter.h"
#include "qvxcore/BufferInputStream.h"
#include "qvxcore/ZipStreams.h"
#include "qvxcore/zip/ZipArchive.h"
#include "tests/TempFolder.h"

#include <expat.h>
#include <fstream>
#include <zip.h>

using namespace QVXCore;
using namespace QVXToolkit;

namespace {

constexpr int level = 6;

std::string drawing(std::size_t size)
{
    static std::uint32_t n = 1;
    const auto random = [&] { return std::to_string((n = n * 1664525 + 1013904223) >> 18); };
    std::string text;
    while (text.size() < size)
        text += "M " + random() + "," + random() + " L ";
    text.resize(size);
    return text;
}

// A package with one sheet that has `count` files of `size` bytes. `entries` are the contents of all entries in its
// archive.
template<class Writer, std::size_t count, std::size_t size> struct Job {
    TempFolder folder;
    std::string path = folder / "package";
    QVXFile file{path.c_str()};
    std::vector<std::string> files, entries;
    std::vector<std::size_t> packedSizes;
    std::unique_ptr<QVXPackageReader> reader;

    Job()
    {
        for (std::size_t i = 0; i < count; ++i)
            files.push_back(drawing(size));
        write();
        QVXZipFileDescriptor archive(file, unzipMode);
        ZipNameIndex index;
        archive.openIndexed(index);
        for (const auto& [name, about] : index->entries) {
            const std::unique_ptr<QVXInputStream> stream(archive.unzip(QVXString(name), {}));
            entries.emplace_back(about.size, '\0');
            stream->read(entries.back().data(), about.size);
        }
        std::ofstream out(folder / "files", std::ios::binary);
        for (const std::string& bytes : files) {
            const std::string result = bench::pack(bytes, level);
            out.write(result.data(), static_cast<std::streamsize>(result.size()));
            packedSizes.push_back(result.size());
        }
    }

    // The identifiers in the package differ each time, but their length does not.
    std::uint64_t write()
    {
        Writer writer(file, {});
        auto* const section = new QVXFolioSection(u"sheet", {}, 0, {}, nullptr);
        for (const std::string& bytes : files) {
            auto resource = std::make_unique<QVXResource>(QVXString(), u"metadata", u"text/plain", QVXString());
            resource->setInputStream(new QVXBufferInputStream(bytes.data(), bytes.size()), bytes.size());
            section->addResource(std::move(resource));
        }
        writer.addSection(section);
        writer.write({}, {}, {}, {}, {}, level);
        return written();
    }
    std::uint64_t packAll() const
    {
        std::uint64_t bytes = 0;
        std::ofstream out(folder / "packed", std::ios::binary);
        for (const std::string& entry : entries) {
            const std::uint32_t sum = bench::sum(entry);
            const std::string result = bench::pack(entry, level);
            out.write(reinterpret_cast<const char*>(&sum), sizeof sum);
            out.write(result.data(), static_cast<std::streamsize>(result.size()));
            bytes += entry.size();
        }
        return written() == bytes ? bytes : 0;
    }
    // Returns the total size of all entries. Both sides call this, so it adds the same time to both.
    std::uint64_t written() const
    {
        QVXZipFileDescriptor archive(file, unzipMode);
        ZipNameIndex index;
        archive.openIndexed(index);
        std::uint64_t bytes = 0;
        for (const auto& [name, about] : index->entries)
            bytes += about.size;
        return bytes;
    }

    // Opening the package and reading its manifest are not measured, except in the first round.
    std::uint64_t read()
    {
        if (!reader) reader = std::make_unique<QVXPackageReader>(file, QVXString());
        std::string bytes(size, '\0');
        std::uint64_t sums = 0;
        for (QVXResource* const resource : reader->getManifest()->sections()[0]->resourcesByRole()) {
            if (resource->role() == u"descriptor") continue;
            const std::unique_ptr<QVXInputStream> stream(resource->getInputStream());
            stream->read(bytes.data(), size); // compares the checksum
            sums += static_cast<unsigned char>(bytes[size / 2]);
        }
        return sums;
    }
    std::uint64_t unpackAll() const
    {
        std::string bytes(size, '\0');
        std::uint64_t sums = 0, checked = 0;
        std::ifstream in(folder / "files", std::ios::binary);
        std::string entry;
        for (const std::size_t packed : packedSizes) {
            entry.resize(packed);
            in.read(entry.data(), static_cast<std::streamsize>(packed));
            bench::unpack(entry, bytes);
            checked += bench::sum(bytes);
            sums += static_cast<unsigned char>(bytes[size / 2]);
        }
        return checked > 0 ? sums : 0;
    }

    // Reads the manifest into its object model, and one resource.
    std::uint64_t open()
    {
        QVXPackageReader reader(file, {});
        const std::vector<QVXResource*> resources = reader.getManifest()->sections()[0]->resourcesByRole();
        std::string bytes(size, '\0');
        return std::unique_ptr<QVXInputStream>(resources.back()->getInputStream())->read(bytes.data(), size);
    }
    // Parses the manifest without creating objects, and reads one resource.
    std::uint64_t openWithLibzip() const
    {
        zip_t* const archive = zip_open(path.c_str(), ZIP_RDONLY, nullptr);
        const auto entry = [&](zip_int64_t number) {
            zip_stat_t about;
            zip_stat_index(archive, number, 0, &about);
            std::string bytes(about.size, '\0');
            zip_file_t* const stream = zip_fopen_index(archive, number, 0);
            zip_fread(stream, bytes.data(), about.size);
            zip_fclose(stream);
            return bytes;
        };
        const std::string manifest = entry(zip_name_locate(archive, "manifest.xml", ZIP_FL_NODIR));
        const XML_Parser parser = XML_ParserCreate(nullptr);
        XML_SetStartElementHandler(parser, [](void*, const char*, const char**) {});
        XML_Parse(parser, manifest.data(), static_cast<int>(manifest.size()), true);
        XML_ParserFree(parser);
        const std::uint64_t read = entry(zip_get_num_entries(archive, 0) - 1).size();
        zip_close(archive);
        return read;
    }
};

template<class J> J& job()
{
    static J job;
    return job;
}
template<class J> bench::Pair writing()
{
    return {[] { return job<J>().write(); }, [] { return job<J>().packAll(); }};
}
template<class J> bench::Pair reading()
{
    return {[] { return job<J>().read(); }, [] { return job<J>().unpackAll(); }};
}
template<class J> bench::Pair opening()
{
    return {[] { return job<J>().open(); }, [] { return job<J>().openWithLibzip(); }};
}

using Small = Job<QVX6PackageWriter, 10'000, 4'000>;
using SmallXPS = Job<QVXXPackageWriter, 10'000, 4'000>;
using Large = Job<QVX6PackageWriter, 25, 20'000'000>;

const bench::Row rows[] = {
    {"write a package of 10,000 files", "deflate, crc32 and a file", 1.1, writing<Small>},
    {"write an XPS package of 10,000 files", "deflate, crc32 and a file", 1.1, writing<SmallXPS>},
    {"read a package of 10,000 files", "inflate, crc32 and a file", 1.1, reading<Small>},
    {"read an XPS package of 10,000 files", "inflate, crc32 and a file", 1.1, reading<SmallXPS>},
    {"open a package of 10,000 files and read one", "libzip and Expat", 1.5, opening<Small>},
    {"write a package of 500 MB", "deflate, crc32 and a file", 1.1, writing<Large>},
    {"read a package of 500 MB", "inflate, crc32 and a file", 1.1, reading<Large>},
};

}
