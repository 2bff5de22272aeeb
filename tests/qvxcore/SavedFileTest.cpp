#include "qvxcore/SavedFile.h"
#include "qvxcore/SharedFile.h"

#include "TempFolder.h"
#include "WriteLimit.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <deque>
#include <endian.h>
#include <fcntl.h>
#include <grp.h>
#include <linux/magic.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/time.h>
#include <sys/vfs.h>
#include <sys/xattr.h>
#include <thread>
#include <unistd.h>

using QVXCore::SavedFile;

namespace {

bool isOnShare = false;
std::deque<int> renameErrors; // the errors of the next calls of rename; 0: no error

}

// The library calls these functions instead of those of the system. While isOnShare is true, all files seem to be on an
// SMB share whose server cannot change modes.
extern "C" int statfs(const char* path, struct statfs* system) noexcept
{
    const int result = int(syscall(SYS_statfs, path, system));
    if (isOnShare) system->f_type = SMB2_SUPER_MAGIC;
    return result;
}

extern "C" int rename(const char* from, const char* to) noexcept
{
    if (!renameErrors.empty()) {
        errno = renameErrors.front();
        renameErrors.pop_front();
        if (errno != 0) return -1;
    }
    return renameat(AT_FDCWD, from, AT_FDCWD, to);
}

extern "C" int fchmod(int file, mode_t mode) noexcept
{
    if (!isOnShare) return int(syscall(SYS_fchmod, file, mode));
    errno = EPERM;
    return -1;
}

TEST(SavedFile, replacesTheOldFileOnlyWhenClosed)
{
    const TempFolder folder;
    const std::string path = folder / "plan";
    writeFile(path, "old");
    chmod(path.c_str(), 0640);
    {
        SavedFile file;
        ASSERT_TRUE(file.open(path));
        ASSERT_TRUE(file.write("new and longer", 14));
        EXPECT_EQ(readFile(path), "old");
    }
    EXPECT_EQ(readFile(path), "old");
    EXPECT_EQ(folder.files(), 1u);

    SavedFile file;
    ASSERT_TRUE(file.open(path));
    ASSERT_TRUE(file.write("new", 3) && file.seek(100));
    EXPECT_EQ(file.size(), 3u); // seeking does not make the file longer
    ASSERT_TRUE(file.seek(0) && file.write("N", 1));
    EXPECT_EQ(file.size(), 3u);
    ASSERT_TRUE(file.close());
    EXPECT_EQ(readFile(path), "New");
    struct stat status;
    stat(path.c_str(), &status);
    EXPECT_EQ(status.st_mode & 07777, 0640u);
    EXPECT_EQ(folder.files(), 1u);
}

TEST(SavedFile, canWriteAtAnyPosition)
{
    const TempFolder folder;
    const std::string path = folder / "plan";
    SavedFile file;
    ASSERT_TRUE(file.open(path));
    std::string expected(65'536, 'b'); // the size of the write buffer
    ASSERT_TRUE(file.write("a", 1) && file.seek(0) && file.write(expected.data(), expected.size()));
    std::uint32_t n = 1;
    const auto random = [&](std::size_t below) { return (n = n * 1664525 + 1013904223) / 65536 % below; };
    for (int i = 0; i < 2000; ++i) {
        const std::string bytes(random(i % 50 ? 500 : 70'000), static_cast<char>('a' + i % 26));
        const std::size_t back = i % 3 ? std::min(random(3000), expected.size()) : 0;
        const std::size_t at = expected.size() - back;
        expected.replace(at, std::min(bytes.size(), back), bytes);
        ASSERT_TRUE(file.seek(at) && file.write(bytes.data(), bytes.size()));
        ASSERT_EQ(file.position(), at + bytes.size());
        ASSERT_EQ(file.size(), expected.size());
    }
    ASSERT_TRUE(file.close());
    EXPECT_TRUE(readFile(path) == expected);
}

TEST(SavedFile, ignoresChangesOfTheWorkingFolder)
{
    const TempFolder folder;
    const std::filesystem::path before = std::filesystem::current_path();
    SavedFile file;
    std::filesystem::current_path(folder.path());
    const bool opened = file.open("plan");
    QVXCore::LazyFileStream reader(QVXCore::QVXFile("plan"));
    std::filesystem::current_path(before);
    EXPECT_TRUE(opened && file.write("text", 4) && file.close());
    EXPECT_EQ(readFile(folder / "plan"), "text");
    EXPECT_EQ(reader.available(), 4u);
}

TEST(SavedFile, keepsTheOldFileWhenTheDiskIsFull)
{
    const TempFolder folder;
    const std::string path = folder / "plan";
    writeFile(path, "old");
    const std::string much(300'000, 'x');
    SavedFile file;
    ASSERT_TRUE(file.open(path));
    {
        const WriteLimit limit(100'000);
        EXPECT_FALSE(file.write(much.data(), much.size()));
        EXPECT_FALSE(file.close());
    }
    EXPECT_EQ(file.error(), EFBIG);
    EXPECT_EQ(readFile(path), "old");
    EXPECT_EQ(folder.files(), 1u);
}

TEST(SavedFile, followsLinks)
{
    const TempFolder folder;
    std::filesystem::create_directory(folder / "sub");
    std::filesystem::create_symlink("sub/target", folder / "link"); // the target does not exist yet
    std::filesystem::create_symlink("circle", folder / "circle");
    SavedFile file;
    ASSERT_TRUE(file.open(folder / "link") && file.write("text", 4) && file.close());
    EXPECT_EQ(readFile(folder / "sub/target"), "text");
    EXPECT_TRUE(std::filesystem::is_symlink(folder / "link"));
    EXPECT_FALSE(file.open(folder / "circle"));
    EXPECT_EQ(file.error(), ELOOP);
}

TEST(SavedFile, followsLinksOfOthersOnlyToTheSameKindOfFile)
{
    const TempFolder folder;
    const std::string link = folder / "plan.pdf";
    for (const char* const name : {"old.PDF", ".bashrc", "script"}) {
        writeFile(folder / name, "old");
        std::filesystem::remove(link);
        std::filesystem::create_symlink(name, link);
        if (lchown(link.c_str(), 1, 1) != 0) GTEST_SKIP() << "only root can create links of other users";
        const bool isFollowed = std::string(name) == "old.PDF";
        SavedFile file;
        EXPECT_EQ(file.open(link) && file.write("new", 3) && file.close(), isFollowed) << name;
        EXPECT_EQ(file.error(), isFollowed ? 0 : EACCES);
        EXPECT_EQ(readFile(link), isFollowed ? "new" : "old");
        EXPECT_TRUE(std::filesystem::is_symlink(link));
    }
}

TEST(SavedFile, keepsAccessControlLists)
{
    const TempFolder folder;
    const std::string path = folder / "plan";
    writeFile(path, "old");
    const char* const attribute = "system.posix_acl_access";
    const auto save = [&path] {
        SavedFile file;
        EXPECT_TRUE(file.open(path) && file.write("new", 3) && file.close());
    };
    const auto savedList = [&] {
        char list[100];
        const ssize_t size = getxattr(path.c_str(), attribute, list, sizeof list);
        return size < 0 ? "none" : std::string(list, std::size_t(size));
    };
    const auto entry = [](int tag, int rights, int id = ACL_UNDEFINED_ID) {
        const posix_acl_xattr_entry bytes{htole16(tag), htole16(rights), htole32(id)};
        return std::string(reinterpret_cast<const char*>(&bytes), sizeof bytes);
    };
    const std::string version("\2\0\0\0", 4), limitAndOthers = entry(ACL_MASK, 6) + entry(ACL_OTHER, 0);
    const std::string list =
        version + entry(ACL_USER_OBJ, 6) + entry(ACL_USER, 6, 5) + entry(ACL_GROUP_OBJ, 4) + limitAndOthers;
    if (setxattr(path.c_str(), attribute, list.data(), list.size(), 0) != 0)
        GTEST_SKIP() << "the disk has no such lists";
    save();
    EXPECT_EQ(savedList(), list);

    // The list that the folder has for new files must not replace that of the old file.
    ASSERT_EQ(setxattr(folder.path().c_str(), "system.posix_acl_default", list.data(), list.size(), 0), 0);
    std::filesystem::permissions(folder.path(), std::filesystem::perms::all);
    if (setgroups(0, nullptr) == 0 && setegid(5) == 0 && seteuid(5) == 0) { // works only for root
        save();
        EXPECT_TRUE(seteuid(0) == 0 && setegid(0) == 0);
        // The file now belongs to user 5 and group 5. Root and its group keep their rights, and group 5 gets none.
        EXPECT_EQ(savedList(),
            version + entry(ACL_USER_OBJ, 6) + entry(ACL_USER, 6, 0) + entry(ACL_USER, 6, 5) + entry(ACL_GROUP_OBJ, 0) +
                entry(ACL_GROUP, 4, 0) + limitAndOthers);
    }

    // A file without a list must not get the one that its folder has for new files.
    removexattr(path.c_str(), attribute);
    save();
    EXPECT_EQ(savedList(), "none");
}

TEST(SavedFile, replacesFilesOnShares)
{
    for (const std::string& name : {std::string("plan"), std::string(250, 'n')}) {
        const TempFolder folder;
        const std::string path = folder / name;
        writeFile(path, "old");
        chmod(path.c_str(), 0640);
        SavedFile file;
        isOnShare = true;
        renameErrors = {EIO}; // the server is still notifying another computer that has the file open
        EXPECT_TRUE(file.open(path) && file.write("new", 3) && file.close()) << file.error();
        struct stat status;
        EXPECT_EQ(stat(path.c_str(), &status) == 0 ? status.st_mode & 0777 : 0, 0640u);
        EXPECT_EQ(readFile(path), "new");

        renameErrors = {0, EACCES}; // the old file can be moved away, but the new one does not get its name
        EXPECT_FALSE(file.open(path) && file.write("newer", 5) && file.close());
        isOnShare = false;
        EXPECT_EQ(file.error(), EACCES);
        EXPECT_EQ(readFile(path), "new");
        EXPECT_EQ(folder.files(), 1u);
    }
}

// In a shared folder, somebody can replace the file with a link to a private one while it is opened. Then the private
// file may be replaced as a whole, but must not become as accessible as the other one was, or be partly overwritten.
TEST(SavedFile, protectsPrivateFilesIfLinksAppearMeanwhile)
{
    const TempFolder folder;
    const std::string path = folder / "plan", secret = folder / "secret", shared = folder / "shared";
    const std::string pipe = folder / "pipe";
    writeFile(shared, "old text");
    chmod(shared.c_str(), 0666);
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    const int reader = open(pipe.c_str(), O_RDWR);
    std::atomic<bool> ends = false;
    std::thread other([&, next = folder / "next"] {
        while (!ends) {
            std::filesystem::create_symlink(secret, next);
            std::filesystem::rename(next, path);
            for (const std::string& file : {shared, pipe}) {
                std::filesystem::create_hard_link(file, next);
                std::filesystem::rename(next, path);
            }
        }
    });
    int exposed = 0, damaged = 0;
    for (int i = 0; i < 500; ++i) {
        writeFile(secret, "old text");
        chmod(secret.c_str(), 0600);
        SavedFile file;
        file.open(path) && file.write("new", 3) && file.close();
        struct stat status;
        exposed += stat(secret.c_str(), &status) == 0 && (status.st_mode & 0077) != 0;
        const std::string text = readFile(secret);
        damaged += text != "old text" && text != "new";
    }
    ends = true;
    other.join();
    close(reader);
    EXPECT_EQ(exposed, 0);
    EXPECT_EQ(damaged, 0);
}

TEST(SavedFile, writesToDevicesDirectly)
{
    SavedFile file;
    int pipe[2];
    ASSERT_EQ(::pipe(pipe), 0);
    EXPECT_TRUE(file.open("/dev/fd/" + std::to_string(pipe[1])) && file.write("text", 4) && file.close());
    close(pipe[1]);
    char received[8];
    EXPECT_EQ(read(pipe[0], received, sizeof received), 4);
    close(pipe[0]);

    ASSERT_TRUE(file.open("/dev/full"));
    ASSERT_TRUE(file.write("text", 4));
    EXPECT_FALSE(file.close());
    EXPECT_EQ(file.error(), ENOSPC);
    EXPECT_TRUE(std::filesystem::is_character_file("/dev/full"));

    const TempFolder folder;
    EXPECT_FALSE(file.open(folder.path()));
    EXPECT_EQ(file.error(), EISDIR);
    EXPECT_FALSE(file.open(folder / "missing/file"));
    EXPECT_EQ(file.error(), ENOENT);
}

TEST(SavedFile, waitsForPipesAcrossSignals)
{
    const TempFolder folder;
    const std::string path = folder / "pipe";
    ASSERT_EQ(mkfifo(path.c_str(), 0600), 0);
    static std::atomic<int> signals = 0;
    struct sigaction old, action{};
    action.sa_handler = [](int) { ++signals; }; // without SA_RESTART, each signal ends a system call that waits
    sigaction(SIGALRM, &action, &old);
    const itimerval every10ms{{0, 10'000}, {0, 10'000}}, never{};
    setitimer(ITIMER_REAL, &every10ms, nullptr);

    std::size_t received = 0;
    std::thread reader([&] {
        const auto waitForSignals = [] {
            for (const int first = signals; signals < first + 3;)
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
        };
        waitForSignals(); // while the writer waits for a reader
        const int pipe = open(path.c_str(), O_RDONLY | O_NONBLOCK);
        waitForSignals(); // while the pipe is full
        fcntl(pipe, F_SETFL, 0);
        char block[4096];
        for (ssize_t count = 0; (count = read(pipe, block, sizeof block)) > 0;)
            received += static_cast<std::size_t>(count);
        close(pipe);
    });
    const std::string much(300'000, 'x');
    SavedFile file;
    EXPECT_TRUE(file.open(path) && file.write(much.data(), much.size()) && file.close()) << strerror(file.error());
    reader.join();
    setitimer(ITIMER_REAL, &never, nullptr);
    sigaction(SIGALRM, &old, nullptr);
    EXPECT_EQ(received, much.size());
}
