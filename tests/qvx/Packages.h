// Helpers that create sheets, and write them to packages of both formats.
#pragma once

#include "qvx/package/Content.h"
#include "qvx/package/reader/PackageReader.h"
#include "qvx/package/writer/QVX6PackageWriter.h"
#include "qvx/package/writer/QVXXPackageWriter.h"
#include "qvx/qvxx/Constants.h"

#include "PrintString.h"
#include "TempFolder.h"
#include "qvxcore/BufferInputStream.h"
#include "qvxcore/ZipStreams.h"

using namespace QVXCore;
using namespace QVXToolkit;

// A PNG image of one red pixel.
inline const std::string pixel(
    "\211PNG\015\012\032\012\000\000\000\015IHDR\000\000\000\001\000\000\000\001\010\002\000\000"
    "\000\220wS\336\000\000\000\014"
    "IDATx\332c\370\317\300\000\000\003\001\001\000\367\003AC\000\000\000\000IEND\256B`\202",
    69);

inline QVXFile fileOf(const std::string& path) { return QVXFile(path.c_str()); }

inline QVXInputStream* streamOf(const std::string& bytes)
{
    auto copy = std::make_unique<char[]>(bytes.size());
    std::ranges::copy(bytes, copy.get());
    return new QVXBufferInputStream(copy.release(), bytes.size(), true);
}

// Reads a stream to its end, and deletes it.
inline std::string readAll(QVXInputStream* stream)
{
    const std::unique_ptr<QVXInputStream> owned(stream);
    std::string all;
    char buffer[1000];
    while (const std::uint64_t count = stream ? stream->read(buffer, sizeof buffer) : 0)
        all.append(buffer, count);
    return all;
}

template<class T> T* addFile(QVXResourceContainer& section, T* resource, const std::string& bytes)
{
    resource->setInputStream(streamOf(bytes), bytes.size());
    return section.addResource(std::unique_ptr<T>(resource));
}

inline std::string fragment(int sheet)
{
    return "<Canvas/><Path Fill=\"#0000ff\" Data=\"M 96,96 L 192,96 192," + std::to_string(192 + 96 * sheet) +
        " 96,192 z\"/>";
}

// A sheet of 4 by 3 inches with a blue shape, a red square and a thumbnail.
inline std::unique_ptr<QVXFolioSection> sheet(int number, const QVXString& content = {})
{
    QVXPaper paper;
    paper.units = 1;
    paper.width = 4;
    paper.height = 3;
    const QVXString title(("Sheet " + std::to_string(number)).c_str());
    auto section = std::make_unique<QVXFolioSection>(title, QVXString(), 0, QVXSource(u"house", u"test", {}), &paper);
    auto* const graphic = new QVXGraphicResource({}, u"2d streaming graphics", mimes::fixedPage, {});
    graphic->transform[0] = graphic->transform[5] = 1 / 96.;
    addFile(*section, graphic, fragment(number));
    auto* const image = new QVXImageResource({}, u"raster overlay", u"image/png", {});
    image->originalExtents[2] = image->originalExtents[3] = 1;
    image->transform[0] = image->transform[5] = 48 / 96.;
    addFile(*section, image, pixel);
    auto* const thumbnail = addFile(*section, new QVXResource(u"<&>", u"thumbnail", u"image/png", {}), pixel);
    thumbnail->setObjectID(QVXString(("thumbnail-" + std::to_string(number)).c_str()));
    if (!content.empty()) thumbnail->addContentID(content);
    section->QVXPropertyContainer::addProperty(u"Scale", u"1:100", {}, {}, {});
    return section;
}

inline void fill(QVXPackageWriter& writer)
{
    auto* const shared = new QVXFolioGlobalSection(u"Shared", u"For all sheets", nullptr);
    addFile(*shared, new QVXResource({}, u"metadata", u"text/plain", {}), std::string(100'000, 'x'));
    writer.addGlobalSection(shared);
    writer.addSection(sheet(1).release());
    writer.addSection(sheet(2).release());
    QVXContent* const library = writer.getContentManager()->addContent(u"library");
    library->addObject(library->addEntity(u"door"), nullptr, u"front-door");
    auto presentation = std::make_unique<QVXContentPresentation>();
    presentation->setLabel(u"Rooms");
    writer.addPresentation(presentation.release());
    writer.getPackageProperties()->addProperty(u"title", u"House", u"6B241FB3-E174-4B01-9685-60381F320DA7", {}, {});
    writer.getPackageProperties()->addProperty(u"Client", u"Smith & Co", {}, {}, {});
}

inline void write(QVXPackageWriter& writer) { writer.write(u"Vendor", u"Product", u"1.0", u"Vendor", u"2.0", 9); }

inline std::unique_ptr<QVXPackageWriter> writerOf(bool xps, const std::string& path, const char16_t* password = u"")
{
    if (xps) return std::make_unique<QVXXPackageWriter>(fileOf(path), password);
    return std::make_unique<QVX6PackageWriter>(fileOf(path), password);
}

// For messages of tests that fail.
inline std::string formatName(bool xps) { return xps ? "XPS package" : "QVX 6 package"; }

inline int run(const std::string& command) { return std::system((command + " > /dev/null 2>&1").c_str()); }

inline std::string outputOf(const std::string& command)
{
    std::string output;
    FILE* const pipe = popen((command + " 2>&1").c_str(), "r");
    char bytes[4096];
    for (std::size_t count; (count = fread(bytes, 1, sizeof bytes, pipe)) > 0;)
        output.append(bytes, count);
    pclose(pipe);
    return output;
}

// Returns what is wrong with the parts and links of an XPS package, or an empty text.
inline std::string errorsInXPS(const std::string& path)
{
    return outputOf("python3 tests/qvx/check_package.py " + path);
}

inline void writeArchive(const std::string& path, std::initializer_list<std::pair<const char*, std::string>> entries)
{
    QVXZipFileDescriptor archive(fileOf(path), 9);
    archive.open();
    for (const auto& [name, bytes] : entries) {
        const std::unique_ptr<QVXOutputStream> entry(archive.zip(name, 9, {}, true));
        entry->write(bytes.data(), bytes.size());
    }
    archive.close();
}
