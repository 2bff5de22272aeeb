#include "qvxcore/zip/ZipArchive.h"
#include "qvxcore/qvxcore.h"

#include "MessageOf.h"
#include "Shell.h"
#include "TempFolder.h"
#include "WriteLimit.h"

#include <gtest/gtest.h>

#include <map>
#include <memory>

using namespace QVXCore;
using QVXToolkit::QVXPackageFileDescriptor;

namespace {

using Contents = std::map<std::u16string, std::string>; // the bytes of each entry

QVXFile fileOf(const std::string& path) { return QVXFile(path.c_str()); }

std::string noise(std::size_t bytes)
{
    std::string text;
    for (std::uint32_t n = 1; text.size() < bytes; n = n * 1664525 + 1013904223)
        text += static_cast<char>(n >> 24);
    return text;
}

const Contents& sample()
{
    static const Contents contents{{u"manifest.xml", "<Manifest/>"}, {u"é\\page.txt", std::string(300'000, 'a')},
        {u"é\\image", noise(100'000)}, {u"nothing", ""}};
    return contents;
}

void zipAll(QVXZipFileDescriptor& archive, const Contents& contents, const QVXString& password, bool plain)
{
    for (const auto& [name, bytes] : contents) {
        const std::unique_ptr<QVXZippingOutputStream> entry(
            archive.zip(QVXString(name), archive.mode(), password, plain));
        const std::size_t half = bytes.size() / 2;
        entry->write(bytes.data(), half);
        entry->write(bytes.data() + half, bytes.size() - half);
    }
}

std::string readEntry(QVXZipFileDescriptor& archive, const QVXString& name, const QVXString& password = QVXString())
{
    const std::unique_ptr<QVXUnzippingInputStream> entry(archive.unzip(name, password));
    const std::uint64_t size = entry->available();
    std::string bytes, part(10'000, '\0');
    try {
        while (const std::uint64_t count = entry->read(part.data(), part.size()))
            bytes.append(part, 0, count);
    } catch (const QVXException&) {
        EXPECT_THROW(entry->read(part.data(), part.size()), QVXException) << "reading on after an error must fail, too";
        throw;
    }
    EXPECT_EQ(bytes.size(), size);
    return bytes;
}

// Reads an archive in Python, with the code from docs/archive.md, and compares each entry with a file of the same name.
constexpr char compare[] = R"(
import sys, zipfile
exec(open('docs/archive.md').read().split('```python')[1].split('```')[0])
archive = zipfile.ZipFile(sys.argv[1])
print(archive.infolist()[0].header_offset, end='')
for entry in archive.infolist():
    name = entry.filename.encode('cp437')
    key = {'': None, 'own': own_key(name, b'secret')}.get(sys.argv[3], sys.argv[3].encode())
    same = archive.read(entry, key) == open(sys.argv[2].encode() + b'/' + name, 'rb').read()
    print('', entry.flag_bits, entry.compress_type if same else 'differs', end='')
)";

std::string compareInPython(const std::string& archive, const std::string& key)
{
    const TempFolder folder;
    for (const auto& [name, bytes] : sample())
        writeFile(folder / toUtf8(name), bytes);
    writeFile(folder / "compare", compare);
    return shell("python3 " + folder / "compare" + " " + archive + " " + folder.path().string() + " '" + key + "'");
}

// Returns the bytes of an archive.
std::string archiveBytes(const Contents& contents, const QVXString& password, bool ownKeys = false)
{
    QVXStreamOutputBufferDescriptor memory;
    const auto archive = zipOpenDescriptor(&memory);
    for (const auto& [name, bytes] : contents) {
        EXPECT_EQ(
            zipOpenNewFileInZip(archive.get(), QVXString(name), ownKeys ? "QVX\x80" : "", QVXString(), 6, password),
            zipOk);
        EXPECT_EQ(zipWriteInFileInZip(archive.get(), bytes.data(), bytes.size()), zipOk);
    }
    EXPECT_EQ(zipCloseArchive(archive.get()), zipOk);
    return {memory.data(), memory.size()};
}

}

TEST(ZipArchive, canBeReadByOtherPrograms)
{
    const struct {
        int level;
        std::string password;
        bool plain;
        std::string flags; // 1: encrypted, 2 and 4: compression level, 8: the sizes follow the data
        std::string key;   // for other programs; "own": derived from the password and the name of the entry
    } cases[] = {
        {6, "", true, "0", ""},
        {0, "", true, "0", ""},
        {1, "secret", true, "15", "secret"},
        {9, "secret", true, "11", "secret"},
        {6, "", false, "0", ""},
        {6, "secret", false, "9", "own"},
    };
    for (const auto& c : cases) {
        const TempFolder folder;
        const std::string path = folder / "archive";
        QVXPackageFileDescriptor archive(fileOf(path), c.level, 6, 21);
        archive.open();
        zipAll(archive, sample(), c.password.c_str(), c.plain);
        archive.close();
        EXPECT_TRUE(readFile(path).starts_with("(QVX V06.21)PK\3\4"));

        std::string expected = "12"; // offset of the first entry, after the version
        for (std::size_t i = 0; i < sample().size(); ++i)
            expected += " " + c.flags + " 8";
        EXPECT_EQ(compareInPython(path, c.key), expected);
        if (c.plain) {
            EXPECT_EQ(shell("unzip -tqq -P '" + c.password + "' " + path), "");
            EXPECT_NE(
                shell(sevenZip + " t -p'" + c.password + "' " + path).find("Everything is Ok\n"), std::string::npos);
            EXPECT_EQ(shell("python3 -c 'import sys, time, zipfile\n"
                            "made = zipfile.ZipFile(sys.argv[1]).infolist()[0].date_time + (0, 0, -1)\n"
                            "print(abs(time.mktime(made) - time.time()) < 60)' " +
                          path),
                "True\n");
        }

        ZipNameIndex index;
        EXPECT_EQ(
            unzFirstEntryEncrypted(unzLocal_OpenFile(QVX_OPERATION, fileOf(path), index).get()), !c.password.empty());
        QVXZipFileDescriptor back(fileOf(path), unzipMode);
        back.openIndexed(index);
        for (const auto& [name, bytes] : sample())
            EXPECT_TRUE(readEntry(back, QVXString(name), c.password.c_str()) == bytes);
        EXPECT_TRUE(back.locate(u"/é/page.txt"));
        EXPECT_EQ(readEntry(back, u"/é/page.txt", c.password.c_str()).size(), 300'000u);
        EXPECT_FALSE(back.locate(u"Manifest.xml"));
        EXPECT_EQ(back.encryption(), c.password.empty() ? entriesPlain : entriesEncrypted);
    }
}

TEST(ZipArchive, readsArchivesOfOtherPrograms)
{
    const TempFolder folder;
    std::filesystem::create_directory(folder / "in");
    Contents contents{{u"in/text", std::string(100'000, 'a')}, {u"in/image", noise(50'000)}, {u"in/é😀", ""}};
    for (const auto& [name, bytes] : contents)
        writeFile(folder / toUtf8(name), bytes);
    for (const std::string command :
        {"zip -qr a.zip in", "zip -qr -0 a.zip in", "zip -qr -P secret a.zip in", "zip -qr -0 -P secret a.zip in",
            "zip -qr a.zip in && echo a comment | zip -qz a.zip", "zip -qr - in | cat >a.zip",
            "zip -qr b.zip in && cat in/image b.zip >a.zip && rm b.zip", "python3 -m zipfile -c a.zip in"}) {
        ASSERT_EQ(shell("cd " + (folder.path().string() + " && rm -f a.zip && ") + command), "");
        QVXZipFileDescriptor archive(fileOf(folder / "a.zip"), unzipMode);
        archive.open();
        for (const auto& [name, bytes] : contents)
            EXPECT_TRUE(readEntry(archive, QVXString(name), u"secret") == bytes) << command << ": " << toUtf8(name);
    }
}

// However an archive is damaged, reading an entry returns the original bytes or throws.
TEST(ZipArchive, neverReturnsDamagedEntries)
{
    const Contents contents{
        {u"text", "some text, some text, and some more of it"}, {u"image", noise(30)}, {u"none", ""}};
    // Returns how many entries can be read.
    const auto check = [&](const std::string& bytes, const QVXString& password) {
        int good = 0;
        for (const auto& [name, text] : contents)
            try {
                QVXBufferInputStream stream(bytes.data(), bytes.size());
                QVXZipFileDescriptor archive(&stream);
                archive.open();
                EXPECT_EQ(readEntry(archive, QVXString(name), password), text);
                ++good;
            } catch (const QVXException&) {
            }
        return good;
    };
    for (const QVXString& password : {QVXString(), QVXString(u"secret")}) {
        const std::string whole = archiveBytes(contents, password, true);
        EXPECT_EQ(check(whole, password), 3);
        for (std::size_t i = 0; i < whole.size(); ++i) {
            SCOPED_TRACE("truncated or damaged at byte " + std::to_string(i));
            EXPECT_EQ(check(whole.substr(0, i), password), 0);
            for (const int change : {1, 0x80, 0xFF}) {
                std::string damaged = whole;
                damaged[i] = static_cast<char>(damaged[i] ^ change);
                check(damaged, password);
            }
        }
    }
}

TEST(ZipArchive, throwsOnAWrongPassword)
{
    Contents contents; // so many entries that a weak check would accept a wrong password for some of them
    for (char16_t i = 0; i < 500; ++i)
        contents[std::u16string(1, u'一' + i)] = noise(i + 10);
    const std::string bytes = archiveBytes(contents, u"secret");
    QVXBufferInputStream stream(bytes.data(), bytes.size());
    QVXZipFileDescriptor archive(&stream);
    archive.open();
    for (const auto& entry : contents)
        for (const QVXString& wrong : {QVXString(), QVXString(u"Secret")})
            EXPECT_EQ(
                messageOf<QVXInvalidPasswordException>([&] { readEntry(archive, QVXString(entry.first), wrong); }),
                u"Bad password provided");
}

TEST(ZipArchive, replacesTheOldFileOnlyWhenComplete)
{
    const auto errorOnClosing = [](QVXZipFileDescriptor& archive) {
        try {
            archive.close();
        } catch (const QVXIOException& e) {
            return e.cause().error;
        }
        return 0;
    };
    const TempFolder folder;
    const std::string path = folder / "archive";
    writeFile(path, "old");
    const std::string bytes = noise(300'000);
    for (const std::size_t room : {0, 50'000, 299'000, 300'100}) {
        QVXZipFileDescriptor archive(fileOf(path), 6);
        archive.open();
        const WriteLimit limit(room);
        try {
            zipAll(archive, {{u"image", bytes}, {u"next", ""}}, QVXString(), true);
        } catch (const QVXIOException& e) {
            EXPECT_EQ(e.cause().error, EFBIG);
        }
        EXPECT_EQ(errorOnClosing(archive), EFBIG) << "with room for " << room << " bytes";
        EXPECT_EQ(readFile(path), "old");
        EXPECT_EQ(folder.files(), 1u);
    }
    {
        QVXZipFileDescriptor archive(fileOf(path), 6);
        archive.open();
        zipAll(archive, sample(), QVXString(), true);
    }
    EXPECT_EQ(readFile(path), "old"); // it was never closed
    EXPECT_EQ(folder.files(), 1u);

    QVXZipFileDescriptor full(fileOf("/dev/full"), 6);
    full.open();
    EXPECT_EQ(errorOnClosing(full), ENOSPC);
    EXPECT_TRUE(std::filesystem::is_character_file("/dev/full"));
    QVXZipFileDescriptor nowhere(fileOf(folder / "missing/archive"), 6);
    EXPECT_EQ(messageOf<QVXIOException>([&] { nowhere.open(); }), u"Failed to open file");
}

TEST(ZipArchive, canBeReopenedAfterItsFileWasReplaced)
{
    const TempFolder folder;
    const QVXFile file = fileOf(folder / "archive");
    const auto save = [&](const Contents& contents, const QVXString& password) {
        QVXZipFileDescriptor archive(file, 6);
        archive.open();
        zipAll(archive, contents, password, false);
        archive.close();
    };
    save({{u"a", "one"}, {u"b", "two"}}, u"secret");
    QVXZipFileDescriptor archive(file, unzipMode);
    archive.open();
    EXPECT_EQ(readEntry(archive, u"b", u"secret"), "two");
    // An open archive still shows the old file. Once reopened, it shows the new one, even if all sizes are equal.
    const Contents next[] = {{{u"a", "six"}, {u"b", "ten"}}, {{u"c", "three"}, {u"a", noise(1000)}}};
    for (const Contents& contents : next) {
        save(contents, u"other");
        EXPECT_TRUE(archive.locate(u"a"));
        archive.close();
        archive.open();
        for (const auto& [name, bytes] : contents)
            EXPECT_EQ(readEntry(archive, QVXString(name), u"other"), bytes);
    }
    EXPECT_FALSE(archive.locate(u"b"));
}

TEST(ZipArchive, failsBeyondTheLimitsOfTheFormat)
{
    QVXStreamOutputBufferDescriptor memory;
    const auto archive = zipOpenDescriptor(&memory);
    const auto add = [&](const QVXString& name = QVXString()) {
        return zipOpenNewFileInZip(archive.get(), name, "", QVXString(), 1, QVXString());
    };
    EXPECT_EQ(add(QVXString(std::u16string(65536, u'a'))), zipBadParameter);
    EXPECT_EQ(add(QVXString(std::u16string(65535, u'a'))), zipOk);
    for (int i = 1; i < 65535; ++i)
        ASSERT_EQ(add(), zipOk);
    EXPECT_EQ(zipCloseFileInZip(archive.get()), zipOk);
    EXPECT_EQ(messageOf<QVXIOException>([&] { QVXZippingOutputStream(archive, 1).open(u"a", QVXString(), true); }),
        u"An archive has room for 65,535 entries and 4 GB");

    archive->entries = 1;
    ASSERT_EQ(add(), zipOk);
    archive->entry->size = 0xFFFFFFF0;
    EXPECT_EQ(zipWriteInFileInZip(archive.get(), "0123456789", 10), zipOk);
    EXPECT_EQ(zipWriteInFileInZip(archive.get(), "0123456789", 10), zipFull);
    EXPECT_EQ(zipCloseArchive(archive.get()), zipFull); // closing reports the failed write again

    // The directory would begin beyond 4 GB, where no reader could find it, so the old file stays.
    const TempFolder folder;
    writeFile(folder / "archive", "old");
    const auto large = zipOpen(fileOf(folder / "archive"), {});
    ASSERT_EQ(zipOpenNewFileInZip(large.get(), u"a", "", QVXString(), 1, QVXString()), zipOk);
    EXPECT_EQ(zipCloseFileInZip(large.get()), zipOk);
    large->position = 0xFFFFFFFF;
    EXPECT_EQ(zipCloseArchive(large.get()), zipFull);
    EXPECT_EQ(readFile(folder / "archive"), "old");
}

TEST(ZipFileDescriptor, hasOnlyOneOpenEntryAtATime)
{
    const TempFolder folder;
    QVXZipFileDescriptor archive(fileOf(folder / "archive"), 6);
    EXPECT_EQ(
        messageOf<QVXIOException>([&] { archive.zip(u"a", 6, QVXString(), true); }), u"No archive open for zipping");
    archive.open();
    EXPECT_EQ(messageOf<QVXIOException>([&] { archive.open(); }), u"Zip archive already open for zipping");
    std::unique_ptr<QVXZippingOutputStream> first(archive.zip(u"a", 6, QVXString(), true));
    first->write("one", 3);
    std::unique_ptr<QVXZippingOutputStream> second(archive.zip(QVXString(), 6, u"secret", false));
    EXPECT_EQ(messageOf<QVXIOException>([&] { first->write("one", 3); }), u"No file open for zipping");
    first.reset();
    second->write("two", 3);
    EXPECT_EQ(messageOf<QVXIOException>([&] { archive.read(nullptr, 0); }), u"No archive open for unzipping");
    archive.close();
    EXPECT_EQ(messageOf<QVXIOException>([&] { second->write("two", 3); }), u"No file open for zipping");

    QVXZipFileDescriptor back(fileOf(folder / "archive"), unzipMode);
    EXPECT_EQ(messageOf<QVXIOException>([&] { back.locate(u"a"); }), u"No archive open for unzipping");
    back.open();
    EXPECT_EQ(messageOf<QVXIOException>([&] { back.open(); }), u"Zip archive already open for unzipping");
    EXPECT_EQ(messageOf<QVXIOException>([&] { back.unzip(u"b", QVXString()); }), u"File not found in archive");
    EXPECT_EQ(messageOf<QVXNotImplementedException>([&] { back.size(); }), u"Not implemented for all cases");
    EXPECT_EQ(back.encryption(), encryptionUnknown);

    char text[4] = "";
    std::unique_ptr<QVXUnzippingInputStream> one(back.unzip(u"a", QVXString()));
    EXPECT_EQ(one->read(text, 1), 1u);
    EXPECT_EQ(back.seek(fromStart, 0), 1); // the position in the entry
    EXPECT_EQ(back.read(text, 2), 2u);     // reads from the start of the archive file
    EXPECT_STREQ(text, "PK");
    EXPECT_EQ(one->read(text, 4), 2u);
    EXPECT_STREQ(text, "ne");
    const std::unique_ptr<QVXUnzippingInputStream> two(back.unzip(u"-", u"secret"));
    EXPECT_EQ(messageOf<QVXIOException>([&] { one->read(text, 1); }), u"No file open for unzipping");
    one.reset();
    EXPECT_EQ(two->read(text, 4), 3u);
    EXPECT_STREQ(text, "two");
    back.close();
    EXPECT_EQ(messageOf<QVXIOException>([&] { two->available(); }), u"No file open for unzipping");

    auto unsaved = std::make_unique<QVXZipFileDescriptor>(fileOf(folder / "archive"), 6);
    unsaved->open();
    second.reset(unsaved->zip(u"a", 6, QVXString(), true));
    unsaved.reset();
    EXPECT_EQ(messageOf<QVXIOException>([&] { second->write("one", 3); }), u"No file open for zipping");
}

TEST(ZipFileDescriptor, livesAsLongAsTheStreamThatOwnsIt)
{
    const std::string bytes = archiveBytes(sample(), QVXString());
    QVXBufferInputStream source(bytes.data(), bytes.size());
    auto* const archive = new QVXZipFileDescriptor(&source);
    archive->open();
    const std::unique_ptr<QVXUnzippingInputStream> owner(archive->unzip(u"manifest.xml", QVXString()));
    for (const bool owns : {true, true, false, true})
        owner->attachArchive(archive, owns);
    char text[20] = "";
    EXPECT_EQ(owner->read(text, sizeof text), 11u);

    auto other = std::make_unique<QVXZipFileDescriptor>(&source);
    other->open();
    const std::unique_ptr<QVXUnzippingInputStream> observer(other->unzip(u"manifest.xml", QVXString()));
    observer->attachArchive(other.get(), false);
    other.reset();
    EXPECT_EQ(messageOf<QVXIOException>([&] { observer->available(); }), u"No file open for unzipping");
}

TEST(PackageFileDescriptor, canBeEmpty)
{
    const TempFolder folder;
    QVXPackageFileDescriptor package(fileOf(folder / "package"), 6, 6, 21);
    package.open();
    EXPECT_EQ(messageOf<QVXIOException>([&] { package.open(); }), u"Zip archive already open for zipping");
    package.close();
    EXPECT_EQ(readFile(folder / "package"),
        std::string("(QVX V06.21)PK\5\6") + std::string(12, '\0') + std::string("\14\0\0\0\0\0", 6));
    QVXZipFileDescriptor back(fileOf(folder / "package"), unzipMode);
    back.open();
    EXPECT_FALSE(back.locate(u"manifest.xml"));
    QVXPackageFileDescriptor wrong(fileOf(folder / "package"), 6, 100, 0);
    EXPECT_EQ(messageOf<QVXIOException>([&] { wrong.open(); }), u"Failed to open QVX package for writing");
}
