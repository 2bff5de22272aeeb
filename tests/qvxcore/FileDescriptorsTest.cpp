#include "qvxcore/FileStreams.h"
#include "qvxcore/SharedFile.h"
#include "qvxcore/StandardFileDescriptor.h"
#include "qvxcore/StreamFileDescriptor.h"
#include "qvxcore/StreamOutputBufferDescriptor.h"
#include "qvxcore/TempFile.h"
#include "qvxcore/Utf.h"

#include "MessageOf.h"
#include "TempFolder.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <fstream>
#include <sys/stat.h>
#include <thread>
#include <vector>

using namespace QVXCore;

namespace {

QVXFile fileOf(const std::string& path) { return QVXFile(path.c_str()); }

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
    const QVXFile file = fileOf(folder / "é😀");
    QVXStreamFileDescriptor out(file, u"wb");
    out.open();
    EXPECT_EQ(messageOf<QVXIOException>([&] { out.open(); }), u"File already open");
    out.write(std::string(60, 'a').data(), 60);
    EXPECT_EQ(out.size(), 0u); // the size when the file was opened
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
        EXPECT_EQ(in->seek(fromStart, 10), in == &buffered ? 60 : 10); // the old position, or the new one
        EXPECT_EQ(in->read(bytes, 1), 1u);
        EXPECT_EQ(bytes[0], 'b');
        EXPECT_EQ(messageOf<QVXIOException>([&] { in->seek(fromStart, -1); }), u"Failed to seek");
        in->close();
        EXPECT_EQ(messageOf<QVXIOException>([&] { in->read(bytes, 1); }), u"No file currently open");
    }
}

TEST(FileDescriptors, throwIfAFileCannotBeOpened)
{
    const TempFolder folder;
    const char16_t half[] = {0xD800, 0};
    for (const QVXFile& file : {fileOf(folder.path()), fileOf(folder / "missing"), QVXFile(half)}) {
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
    QVXStandardFileDescriptor fresh(fileOf(folder / "there"), writeAccess, createNew);
    EXPECT_THROW(fresh.open(), QVXIOException);
    EXPECT_EQ(readFile(folder / "there"), "text");
}

// The message only says that opening or writing failed. The explanation adds the path and the reason of the system.
TEST(FileDescriptors, reportThePathAndTheSystemError)
{
    const TempFolder folder;
    const std::string missing = folder / "missing/file", taken = folder.path();
    const struct {
        std::string path;
        std::u16string explanation;
    } cases[] = {
        {missing, u"Failed to open file: " + toUtf16(missing) + u": No such file or directory"},
        {taken, u"Failed to open file: " + toUtf16(taken) + u": Is a directory"},
        {"/dev/full", u": /dev/full: No space left on device"},
    };
    for (const auto& c : cases) {
        const QVXFile file = fileOf(c.path);
        QVXStreamFileDescriptor buffered(file, u"r+b");
        QVXStandardFileDescriptor direct(file, readAccess | writeAccess, openExisting);
        for (QVXFileDescriptor* out :
            {static_cast<QVXFileDescriptor*>(&buffered), static_cast<QVXFileDescriptor*>(&direct)})
            try {
                out->open();
                out->write("x", 1);
                out->flush();
                ADD_FAILURE() << c.path;
            } catch (const QVXIOException& e) {
                EXPECT_EQ(e.cause().path, c.path);
                EXPECT_TRUE(e.explanation().ends_with(c.explanation)) << toUtf8(e.explanation());
            }
    }
    try {
        SharedFile folderAsFile(fileOf(taken));
        FAIL();
    } catch (const QVXIOException& e) {
        EXPECT_EQ(e.cause().error, EISDIR);
    }
}

TEST(FileDescriptors, throwWhenTheDiskIsFull)
{
    const std::string much(100'000, 'x');
    QVXStreamFileDescriptor buffered(fileOf("/dev/full"), u"wb");
    buffered.open();
    EXPECT_EQ(messageOf<QVXIOException>([&] { buffered.write(much.data(), much.size()); }), u"File write error");
    buffered.close();
    buffered.open();
    buffered.write("x", 1);
    EXPECT_EQ(messageOf<QVXIOException>([&] { buffered.flush(); }), u"File flush error");
    buffered.write("x", 1);
    EXPECT_EQ(messageOf<QVXIOException>([&] { buffered.close(); }), u"File flush error");

    QVXStandardFileDescriptor direct(fileOf("/dev/full"), writeAccess, openExisting);
    direct.open();
    EXPECT_EQ(messageOf<QVXIOException>([&] { direct.write("x", 1); }), u"File write error");
    EXPECT_TRUE(std::filesystem::is_character_file("/dev/full"));
}

TEST(FileDescriptors, canWriteAndSeekInMemory)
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

TEST(FileStreams, returnTheNumberOfRemainingBytes)
{
    QVXFileInputStream in;
    EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&] { in.available(); }), u"No file currently attached");
    EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&] { in.attach(nullptr); }), u"No file provided");
    EXPECT_EQ(
        messageOf<QVXInvalidArgumentException>([] { QVXFileOutputStream().flush(); }), u"No file currently attached");

    const TempFolder folder;
    writeFile(folder / "digits", "0123456789");
    auto* const file = new QVXStreamFileDescriptor(fileOf(folder / "digits"), u"rb");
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

TEST(LazyFileStream, keepsItsFileOpenOnlyWhileReading)
{
    const SystemTempFolder folder;
    const auto openFiles = [] {
        return std::distance(
            std::filesystem::directory_iterator("/proc/self/fd"), std::filesystem::directory_iterator());
    };
    const auto before = openFiles();
    std::vector<std::unique_ptr<QVXInputStream>> streams;
    for (int i = 0; i < 100; ++i) {
        std::unique_ptr<QVXTempFile> file(QVXTempFile::Create(u"file"));
        const std::string text = std::to_string(i);
        file->getOutputStream()->write(text.data(), text.size());
        streams.push_back(QVXTempFile::lazyStream(std::move(file)));
        EXPECT_EQ(streams.back()->available(), text.size());
    }
    EXPECT_EQ(openFiles(), before);
    char c;
    EXPECT_EQ(streams[42]->read(&c, 1), 1u);
    EXPECT_EQ(openFiles(), before + 1);
    EXPECT_EQ(streams[42]->seek(fromStart, 10), 1);
    EXPECT_EQ(streams[42]->seek(fromEnd, -1), 10);
    for (int i = 0; i < 100; ++i)
        EXPECT_EQ(readRest(*streams[i]), i == 42 ? "2" : std::to_string(i));
    EXPECT_EQ(openFiles(), before);
    streams.clear();
    EXPECT_EQ(folder.files(), 0u);
}

TEST(TempFile, staysAccessibleWhenTheWorkingFolderChanges)
{
    const TempFolder folder;
    std::filesystem::create_directory(folder / "inner");
    std::filesystem::create_directory(folder / "\xFF");
    const std::filesystem::path before = std::filesystem::current_path();
    for (const std::string name : {"inner", "\xFF"}) { // the second is not UTF-8, so the default folder is used
        std::filesystem::current_path(folder.path());
        setenv("TMP", name.c_str(), 1);
        std::unique_ptr<QVXTempFile> file(QVXTempFile::Create(u"file"));
        const std::string path = toUtf8(file->file().name().view());
        unsetenv("TMP");
        std::filesystem::current_path(before);
        EXPECT_EQ(path.starts_with(folder / "inner/"), name == "inner");
        file->getOutputStream()->write("text", 4);
        EXPECT_EQ(readRest(*std::unique_ptr<QVXInputStream>(file->getInputStream())), "text");
        file.reset();
        EXPECT_FALSE(std::filesystem::exists(path));
    }
}

TEST(SharedFile, canBeReadByManyThreadsAlsoAfterItHasGrown)
{
    const TempFolder folder;
    std::ofstream out(folder / "file", std::ios::binary);
    std::string text;
    const auto grow = [&] {
        for (int i = 0; i < 5000; ++i)
            text += std::to_string(text.size()) + ' ';
        out.write(text.data(), static_cast<std::streamsize>(text.size())).flush().seekp(0);
    };
    grow();
    const auto file = std::make_shared<SharedFile>(fileOf(folder / "file"));
    const auto readAll = [&](std::size_t step) {
        for (std::size_t at = 0; at < text.size(); at += step) {
            SharedFileStream stream(file, at, std::min(step, text.size() - at));
            ASSERT_EQ(readRest(stream), text.substr(at, step)) << at;
        }
    };
    for (int round = 0; round < 2; ++round, grow()) {
        std::vector<std::jthread> threads;
        for (const std::size_t step : {7, 30, 1700, 5000, 10'000})
            threads.emplace_back(readAll, step);
    }
}

TEST(TempFile, isPrivateAndDeletedWithItsObject)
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
    // The names may come from packages, and must not lead to another folder.
    for (const std::u16string& name : {std::u16string(u"../../a\\b\n"), std::u16string(500, u'é')}) {
        const std::unique_ptr<QVXTempFile> file(QVXTempFile::Create(QVXString(name)));
        EXPECT_EQ(folder.files(), 1u);
    }
    EXPECT_EQ(folder.files(), 0u);
}
