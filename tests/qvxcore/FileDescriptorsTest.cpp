#include "qvxcore/FileStreams.h"
#include "qvxcore/StandardFileDescriptor.h"
#include "qvxcore/StreamFileDescriptor.h"
#include "qvxcore/StreamOutputBufferDescriptor.h"
#include "qvxcore/TempFile.h"
#include "qvxcore/Utf.h"

#include "MessageOf.h"
#include "TempFolder.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

using namespace QVXCore;

namespace {

QVXFile named(const std::string& path) { return QVXFile(path.c_str()); }

std::string readRest(QVXInputStream& stream)
{
    std::string text(stream.available(), '?');
    text.resize(stream.read(text.data(), text.size() + 1));
    return text;
}

}

TEST(FileDescriptors, readWriteAndSeek)
{
    const TempFolder folder;
    const QVXFile file = named(folder / "é😀");
    QVXStreamFileDescriptor out(file, u"wb");
    out.open();
    EXPECT_EQ(messageOf<QVXIOException>([&] { out.open(); }), u"File already open");
    out.write(std::string(60, 'a').data(), 60);
    EXPECT_EQ(out.size(), 0u); // as it was when opened
    EXPECT_EQ(out.seek(fromStart, 10), 60);
    out.write("b", 1);
    out.close();
    const std::string text = std::string(10, 'a') + 'b' + std::string(49, 'a');
    EXPECT_EQ(readFile(folder / "é😀"), text);

    QVXStreamFileDescriptor buffered(file, u"rb");
    QVXStandardFileDescriptor direct(file, readAccess, openExisting);
    for (QVXFileDescriptor* in :
        {static_cast<QVXFileDescriptor*>(&buffered), static_cast<QVXFileDescriptor*>(&direct)}) {
        char bytes[100];
        in->open();
        EXPECT_EQ(in->size(), 60u);
        EXPECT_EQ(std::string_view(bytes, in->read(bytes, 100)), text);
        EXPECT_EQ(in->read(bytes, 100), 0u);
        EXPECT_EQ(in->seek(fromCurrent, 0), 60);
        EXPECT_EQ(in->seek(fromStart, 10), in == &buffered ? 60 : 10); // one tells the old position, one the new
        EXPECT_EQ(in->read(bytes, 1), 1u);
        EXPECT_EQ(bytes[0], 'b');
        EXPECT_EQ(messageOf<QVXIOException>([&] { in->seek(fromStart, -1); }), u"Failed to seek");
        in->close();
        EXPECT_EQ(messageOf<QVXIOException>([&] { in->read(bytes, 1); }), u"No file currently open");
    }
}

TEST(FileDescriptors, refuseWhatIsNoFile)
{
    const TempFolder folder;
    const char16_t half[] = {0xD800, 0};
    for (const QVXFile& file : {named(folder.path()), named(folder / "missing"), QVXFile(half)}) {
        QVXStreamFileDescriptor buffered(file, u"rb");
        QVXStandardFileDescriptor direct(file, readAccess, openExisting);
        for (QVXFileDescriptor* in :
            {static_cast<QVXFileDescriptor*>(&buffered), static_cast<QVXFileDescriptor*>(&direct)}) {
            if (file.name() == half)
                EXPECT_THROW(in->open(), QVXStringException);
            else
                EXPECT_EQ(messageOf<QVXIOException>([&] { in->open(); }), u"Failed to open file");
            EXPECT_EQ(messageOf<QVXIOException>([&] { in->size(); }), u"No file currently open");
        }
    }
    writeFile(folder / "there", "text");
    QVXStandardFileDescriptor fresh(named(folder / "there"), writeAccess, createNew);
    EXPECT_THROW(fresh.open(), QVXIOException);
    EXPECT_EQ(readFile(folder / "there"), "text");
}

TEST(FileDescriptors, tellWhenTheDiskIsFull)
{
    const std::string much(100'000, 'x');
    QVXStreamFileDescriptor buffered(named("/dev/full"), u"wb");
    buffered.open();
    EXPECT_EQ(messageOf<QVXIOException>([&] { buffered.write(much.data(), much.size()); }), u"File write error");
    buffered.close();
    buffered.open();
    buffered.write("x", 1);
    EXPECT_EQ(messageOf<QVXIOException>([&] { buffered.flush(); }), u"File flush error");
    buffered.write("x", 1);
    EXPECT_EQ(messageOf<QVXIOException>([&] { buffered.close(); }), u"File flush error");

    QVXStandardFileDescriptor direct(named("/dev/full"), writeAccess, openExisting);
    direct.open();
    EXPECT_EQ(messageOf<QVXIOException>([&] { direct.write("x", 1); }), u"File write error");
    EXPECT_TRUE(std::filesystem::is_character_file("/dev/full"));
}

TEST(FileDescriptors, keepWhatIsWrittenInMemory)
{
    QVXStreamOutputBufferDescriptor memory;
    memory.open();
    memory.write("0123456789", 10);
    const struct {
        int origin;
        std::int64_t offset, after;
    } cases[] = {{fromStart, 5, 5}, {fromCurrent, -9, 0}, {fromCurrent, 20, 10}, {fromEnd, 7, 3}, {fromEnd, -7, 10}};
    for (const auto& c : cases) {
        memory.seek(c.origin, c.offset);
        EXPECT_EQ(memory.seek(fromCurrent, 0), c.after);
    }
    memory.seek(fromStart, 8);
    memory.write("abc", 3);
    EXPECT_EQ(std::string_view(memory.data(), memory.size()), "01234567abc");
}

TEST(FileStreams, countWhatIsLeft)
{
    QVXFileInputStream in;
    EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&] { in.available(); }), u"No file currently attached");
    EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&] { in.attach(nullptr); }), u"No file provided");
    EXPECT_EQ(
        messageOf<QVXInvalidArgumentException>([] { QVXFileOutputStream().flush(); }), u"No file currently attached");

    const TempFolder folder;
    writeFile(folder / "digits", "0123456789");
    auto* const file = new QVXStreamFileDescriptor(named(folder / "digits"), u"rb");
    file->open();
    in.attach(file);
    const struct {
        int origin;
        std::int64_t offset;
        std::string_view rest;
    } cases[] = {{fromStart, 7, "789"}, {fromCurrent, -4, "6789"}, {fromEnd, -2, "89"}, {fromCurrent, 50, ""}};
    for (const auto& c : cases) {
        in.seek(c.origin, c.offset);
        EXPECT_EQ(readRest(in), c.rest);
        EXPECT_EQ(in.available(), 0u);
    }
}

TEST(TempFile, isPrivateAndGoesWithItsObject)
{
    const SystemTempFolder folder;
    {
        std::unique_ptr<QVXTempFile> one(QVXTempFile::Create(u"font")), other(QVXTempFile::Create(u"font"));
        EXPECT_EQ(folder.files(), 2u);
        const std::string path = toUtf8(one->file().name().view());
        EXPECT_TRUE(path.starts_with(folder / "font"));
        struct stat status;
        stat(path.c_str(), &status);
        EXPECT_EQ(status.st_mode & 0777, 0600u);

        one->getOutputStream()->write("text", 4);
        const std::unique_ptr<QVXFileInputStream> first(one->getInputStream()), second(one->getInputStream());
        EXPECT_EQ(messageOf<QVXIOException>([&] { one->getOutputStream(); }), u"No valid output stream is available");
        EXPECT_EQ(readRest(*first), "text");
        one.reset();
        EXPECT_EQ(folder.files(), 1u);
        EXPECT_EQ(readRest(*second), "text");
    }
    // Names out of packages become templates, and must not leave the folder.
    for (const std::u16string& name : {std::u16string(u"../../a\\b\n"), std::u16string(500, u'é')}) {
        const std::unique_ptr<QVXTempFile> file(QVXTempFile::Create(QVXString(name)));
        EXPECT_EQ(folder.files(), 1u);
    }
    EXPECT_EQ(folder.files(), 0u);
}
