#include "qvxcore/SavedFile.h"

#include "qvxcore/TempFile.h"
#include "qvxcore/posix/Io.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <endian.h>
#include <fcntl.h>
#include <filesystem>
#include <linux/limits.h>
#include <linux/magic.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <map>
#include <random>
#include <strings.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <sys/xattr.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace QVXCore {
namespace {

constexpr std::size_t bufferSize = 64 * 1024;
constexpr int maxLinks = 40; // as many as the system itself follows

// Resolves symbolic links, even if the file that they lead to does not exist yet. In a shared folder, others can
// replace a file with a link after its name was checked. So a link of another user is followed only to a file with the
// same extension. Otherwise the path that is returned is empty.
std::filesystem::path followLinks(std::filesystem::path path)
{
    for (int i = 0; i < maxLinks; ++i) {
        const int link = ::open(path.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
        if (link < 0) break;
        struct ::stat status;
        // In a container, root's link /dev/stdout can belong to an unknown user.
        const bool isTrusted = path.parent_path() == "/dev" ||
            (fstat(link, &status) == 0 && (status.st_uid == geteuid() || status.st_uid == 0));
        char text[PATH_MAX];
        const ssize_t length = readlinkat(link, "", text, sizeof text); // -1 if the path is not a link
        ::close(link);
        if (length < 0) break;
        const std::filesystem::path next = path.parent_path() / std::string(text, static_cast<std::size_t>(length));
        const std::string extension = next.extension();
        if (!isTrusted && (extension.empty() || strcasecmp(extension.c_str(), path.extension().c_str()) != 0))
            return {};
        path = next;
    }
    return path;
}

// Copies the list that gives rights to single users and groups, and returns the mode for the new file. If the new file
// has another owner or group, its list also contains the old ones, so that everybody keeps the same rights.
mode_t copyAccessList(const std::string& from, int to, const struct ::stat& old)
{
    constexpr const char* attribute = "system.posix_acl_access";
    const mode_t mode = old.st_mode & 07777;
    std::string list(XATTR_SIZE_MAX, '\0');
    const ssize_t size = lgetxattr(from.c_str(), attribute, list.data(), list.size());
    if (size < 0) {
        if (errno == ENODATA) fremovexattr(to, attribute); // the new file can have got a list from its folder
        return mode;
    }

    std::map<std::pair<unsigned, unsigned>, unsigned> rights; // by tag and id, the order that the system requires
    posix_acl_xattr_entry entry;
    for (std::size_t at = sizeof(posix_acl_xattr_header); at + sizeof entry <= std::size_t(size); at += sizeof entry) {
        std::memcpy(&entry, &list[at], sizeof entry);
        rights[{le16toh(entry.e_tag), le32toh(entry.e_id)}] = le16toh(entry.e_perm);
    }
    unsigned& group = rights[{ACL_GROUP_OBJ, ACL_UNDEFINED_ID}];
    struct ::stat current;
    if (fstat(to, &current) != 0) return mode;
    if (current.st_uid != old.st_uid) rights[{ACL_USER, old.st_uid}] = rights[{ACL_USER_OBJ, ACL_UNDEFINED_ID}];
    if (current.st_gid != old.st_gid) {
        rights[{ACL_GROUP, old.st_gid}] |= group;
        // Before, the members of the new group had the rights of its entry or, if there is none, those of all others.
        const std::pair<unsigned, unsigned> newGroup{ACL_GROUP, current.st_gid}, others{ACL_OTHER, ACL_UNDEFINED_ID};
        group = rights[rights.contains(newGroup) ? newGroup : others];
    }

    list.resize(sizeof(posix_acl_xattr_header));
    for (const auto& [who, permissions] : rights) {
        entry = {htole16(who.first), htole16(permissions), htole32(who.second)};
        list.append(reinterpret_cast<const char*>(&entry), sizeof entry);
    }
    if (fsetxattr(to, attribute, list.data(), list.size(), 0) == 0) return mode;
    // In a container, users in the list can be unknown. The new file then keeps the list of its folder, if any.
    if (fgetxattr(to, attribute, nullptr, 0) > 0) return mode;
    // If a file has a list, the group's part of its mode says what all users and groups in the list may do at most.
    // Without the list, that part must not give the group more rights than it had.
    return mode & (~S_IRWXG | group << 3);
}

// Returns a path in the same folder. Its name begins with the given text.
std::string temporaryName(const std::string& path, std::string name)
{
    static constexpr char letters[] = "abcdefghijklmnopqrstuvwxyz0123456789";
    std::random_device random;
    for (int i = 0; i < 8; ++i)
        name += letters[random() % (sizeof letters - 1)];
    return std::filesystem::path(path).replace_filename(name);
}

// Temporary files need not survive a power failure, so they are not synced.
bool isInTemporaryFolder(const std::string& path)
{
    std::error_code failure;
    const std::string all = std::filesystem::canonical(temporaryFolder(), failure);
    if (failure) return false;
    const std::string folder = std::filesystem::canonical(std::filesystem::path(path).parent_path(), failure);
    return (folder + '/').starts_with(all + '/');
}

// Makes a renamed file permanent. If the file system cannot do this, a power failure may bring back the old file, but
// never leaves half of a new one.
void syncFolderOf(const std::string& path)
{
    const int folder = ::open(std::filesystem::path(path).parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0) return;
    fsync(folder);
    ::close(folder);
}

bool rename(const std::string& from, const std::string& to) { return std::rename(from.c_str(), to.c_str()) == 0; }

bool isOnSmbShare(const std::string& path)
{
    struct ::statfs system;
    if (::statfs(path.c_str(), &system) != 0) return false;
    const auto type = static_cast<std::uint32_t>(system.f_type);
    return type == CIFS_SUPER_MAGIC || type == SMB2_SUPER_MAGIC;
}

// Gives the new file its name. Returns false on failure and sets errno; the old file then stays.
bool replace(const std::string& from, const std::string& to)
{
    if (!isOnSmbShare(from)) return rename(from, to);
    // If another program has the old file open, replacing it on a share can fail and still delete it. So rename the old
    // file first.
    std::string name = std::filesystem::path(to).filename();
    if (name.size() > 240) name.clear(); // file names may have 255 bytes
    const std::string old = temporaryName(to, name + ".old-");
    for (int tries = 50; !rename(to, old); --tries) {
        // EBUSY: another program has the file open and does not allow renaming it. Many servers still replace it.
        if (errno == ENOENT || errno == EBUSY) break;
        // EIO: the server is still notifying another computer that has the file open.
        if (errno != EIO || tries == 0) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    if (rename(from, to)) {
        unlink(old.c_str());
        return true;
    }
    const int error = errno;
    rename(old, to);
    errno = error;
    return false;
}

}

bool (*SavedFile::isCancelled)() = nullptr;

SavedFile::~SavedFile() { discard(); }

bool SavedFile::open(const std::string& path)
{
    discard();
    error_ = 0;
    struct ::stat old;
    const bool exists = stat(path.c_str(), &old) == 0;
    if (!exists && errno != ENOENT) return fail(errno);
    // Open the given path without resolving it: a link such as /dev/stdout may lead to a pipe, which has no path.
    if (exists && !S_ISREG(old.st_mode)) {
        do { // opening a named pipe waits for its reader
            descriptor_ = ::open(path.c_str(), O_WRONLY | O_CLOEXEC);
        } while (!isOpen() && errno == EINTR && !(isCancelled && isCancelled()));
        if (!isOpen()) return fail(errno);
        // In a shared folder, others may have replaced a pipe with a link to a private file, or to a disk.
        if (fstat(descriptor_, &old) != 0 || S_ISREG(old.st_mode) || S_ISBLK(old.st_mode)) {
            discard();
            return fail(EPERM);
        }
    } else {
        std::error_code failure;
        target_ = followLinks(std::filesystem::absolute(path, failure)); // the working folder may change until close
        if (failure) return fail(failure.value());
        if (target_.empty()) return fail(EACCES);
        if (!openTemporary()) return false;
    }

    if (!buffer_) buffer_ = std::make_unique<char[]>(bufferSize);
    bufferStart_ = end_ = 0;
    return true;
}

// Creates the new file. It gets the owner, the group and the rights of the old one as far as the system allows that.
// Many network shares do not.
bool SavedFile::openTemporary()
{
    struct ::stat old;
    // Do not follow links here: the old file must be the one that is replaced.
    const bool exists = lstat(target_.c_str(), &old) == 0 && S_ISREG(old.st_mode);
    if (exists && faccessat(AT_FDCWD, target_.c_str(), W_OK, AT_EACCESS) != 0 && errno != ENOENT) return fail(errno);
    if (!createTemporary(exists ? 0600 : 0666)) return false;
    if (!exists) return true;
    // Set the owner first, because this clears special bits of the mode.
    if (fchown(descriptor_, old.st_uid, old.st_gid) != 0)
        static_cast<void>(fchown(descriptor_, static_cast<uid_t>(-1), old.st_gid) != 0);
    const mode_t mode = copyAccessList(target_, descriptor_, old);
    if (fchmod(descriptor_, mode) == 0) return true;
    // Some servers accept a mode only for new files. Without it, nobody else could read the file any more.
    discard();
    return createTemporary(mode & 0777);
}

bool SavedFile::createTemporary(unsigned mode)
{
    do {
        temporary_ = temporaryName(target_, ".new-");
        descriptor_ = ::open(temporary_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    } while (!isOpen() && errno == EEXIST);
    if (isOpen()) return true;
    temporary_.clear();
    return fail(errno);
}

bool SavedFile::write(const void* data, std::size_t bytes)
{
    if (error_ || !isOpen()) return fail(EBADF);
    if (bytes > bufferSize - cursor_ && !flush()) return false;
    if (bytes > bufferSize) return writeThrough(static_cast<const char*>(data), bytes);
    std::copy_n(static_cast<const char*>(data), bytes, buffer_.get() + cursor_);
    cursor_ += bytes;
    used_ = std::max(used_, cursor_);
    return true;
}

bool SavedFile::seek(std::uint64_t position)
{
    if (error_ || !isOpen()) return fail(EBADF);
    if (position >= bufferStart_ && position <= bufferStart_ + used_) { // archives go back to each entry's header
        cursor_ = position - bufferStart_;
        return true;
    }
    return flush() && moveTo(position);
}

bool SavedFile::moveTo(std::uint64_t position)
{
    if (lseek(descriptor_, static_cast<off_t>(position), SEEK_SET) < 0) return fail(errno);
    bufferStart_ = position;
    return true;
}

bool SavedFile::close()
{
    if (!isOpen()) fail(EBADF);
    if (!error_ && flush()) {
        const bool mustSync = !temporary_.empty() && !isInTemporaryFolder(target_);
        // EINVAL means that the file system does not support fsync.
        if (mustSync && fsync(descriptor_) != 0 && errno != EINVAL) fail(errno);
        if (::close(std::exchange(descriptor_, -1)) != 0) fail(errno);
        if (!error_ && !temporary_.empty() && !replace(temporary_, target_)) fail(errno);
        if (!error_) temporary_.clear();
        if (!error_ && mustSync) syncFolderOf(target_);
    }
    discard();
    return !error_;
}

void SavedFile::discard()
{
    if (isOpen()) ::close(std::exchange(descriptor_, -1));
    if (!temporary_.empty()) unlink(temporary_.c_str());
    temporary_.clear();
    used_ = cursor_ = 0;
}

// Keeps the first error, because later ones are only consequences.
bool SavedFile::fail(int error)
{
    if (!error_) error_ = error;
    return false;
}

bool SavedFile::flush()
{
    const std::uint64_t next = position();
    cursor_ = 0;
    if (used_ > 0 && !writeThrough(buffer_.get(), std::exchange(used_, 0))) return false;
    return next == bufferStart_ || moveTo(next);
}

bool SavedFile::writeThrough(const char* data, std::size_t bytes)
{
    const bool isSpecialFile = temporary_.empty();
    if (!writeAll(descriptor_, data, bytes, isSpecialFile ? isCancelled : nullptr)) return fail(errno);
    bufferStart_ += bytes;
    end_ = std::max(end_, bufferStart_);
    return true;
}

}
