#include "qvxcore/SavedFile.h"

#include "qvxcore/TempFile.h"
#include "qvxcore/posix/Io.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <random>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace QVXCore {
namespace {

constexpr std::size_t bufferSize = 64 * 1024;
constexpr int maxLinks = 40; // as many as the system itself follows

// Resolves symbolic links, even if the file that they lead to does not exist yet.
std::filesystem::path followLinks(std::filesystem::path path)
{
    std::error_code failure;
    for (int i = 0; i < maxLinks; ++i) {
        const std::filesystem::path next = std::filesystem::read_symlink(path, failure);
        if (failure) break;
        path = path.parent_path() / next;
    }
    return path;
}

std::string temporaryName(const std::string& path)
{
    static constexpr char letters[] = "abcdefghijklmnopqrstuvwxyz0123456789";
    std::random_device random;
    std::string name = ".new-";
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

}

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
    } else {
        std::error_code failure;
        target_ = followLinks(std::filesystem::absolute(path, failure)); // the working folder may change until close
        if (failure) return fail(failure.value());
        if (exists && faccessat(AT_FDCWD, target_.c_str(), W_OK, AT_EACCESS) != 0) return fail(errno);
        if (!openTemporary(exists ? &old : nullptr)) return false;
    }

    if (!buffer_) buffer_ = std::make_unique<char[]>(bufferSize);
    bufferStart_ = end_ = 0;
    return true;
}

// Creates the new file. It gets the mode of the old one, and its owner and group if the system allows that.
bool SavedFile::openTemporary(const struct ::stat* old)
{
    do {
        temporary_ = temporaryName(target_);
        descriptor_ = ::open(temporary_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, old ? 0600 : 0666);
    } while (!isOpen() && errno == EEXIST);
    if (!isOpen()) {
        temporary_.clear();
        return fail(errno);
    }
    // Set the owner first, because this clears special bits of the mode.
    if (old && fchown(descriptor_, old->st_uid, old->st_gid) != 0)
        static_cast<void>(fchown(descriptor_, static_cast<uid_t>(-1), old->st_gid) != 0);
    if (old && fchmod(descriptor_, old->st_mode & 07777) != 0) {
        fail(errno);
        discard();
        return false;
    }
    return true;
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
        if (!error_ && !temporary_.empty() && std::rename(temporary_.c_str(), target_.c_str()) != 0) fail(errno);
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
