#include "qvxcore/posix/Io.h"

#include "qvxcore/Utf.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <sys/stat.h>
#include <unistd.h>

namespace QVXCore {

ssize_t readAll(int descriptor, void* buffer, std::size_t bytes)
{
    std::size_t done = 0;
    while (done < bytes) {
        const ssize_t count = ::read(descriptor, static_cast<char*>(buffer) + done, bytes - done);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return -1;
        if (count == 0) break;
        done += static_cast<std::size_t>(count);
    }
    return static_cast<ssize_t>(done);
}

bool writeAll(int descriptor, const void* data, std::size_t bytes, bool (*isCancelled)())
{
    const char* next = static_cast<const char*>(data);
    while (bytes > 0) {
        // A pipe accepts up to PIPE_BUF bytes completely or not at all. So if a signal arrives while the pipe is full,
        // write fails. A larger write might be half done, and this loop would wait for the pipe again.
        const ssize_t count = ::write(descriptor, next, isCancelled ? std::min<std::size_t>(bytes, PIPE_BUF) : bytes);
        if (count < 0 && errno == EINTR && !(isCancelled && isCancelled())) continue;
        if (count == 0) errno = ENOSPC;
        if (count <= 0) return false;
        next += count;
        bytes -= static_cast<std::size_t>(count);
    }
    return true;
}

bool isFolder(int descriptor)
{
    struct stat status;
    if (fstat(descriptor, &status) != 0 || !S_ISDIR(status.st_mode)) return false;
    errno = EISDIR;
    return true;
}

QVXCause causeOf(const QVXFile& file)
{
    const int error = errno;
    return {error, toUtf8(file.name().view())};
}

}
