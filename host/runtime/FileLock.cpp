#include "host/runtime/FileLock.h"
#include "host/runtime/Terminal.h"
#include "qvxcore/Utf.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <stdexcept>
#include <thread>

namespace host {
namespace {

// Tries to lock the file, and returns whether another program has locked it. Other errors do not count. The error is
// EACCES if the file is on an SMB share and another computer has locked it.
bool isLockedByOthers(int file)
{
    return flock(file, LOCK_EX | LOCK_NB) != 0 && (errno == EWOULDBLOCK || errno == EACCES);
}

// Returns the locked file, or -1 if it cannot be opened. Throws if another program keeps it locked.
int openLocked(const std::filesystem::path& path)
{
    std::error_code ignored;
    if (std::filesystem::is_fifo(path, ignored)) return -1; // do not look like a reader to programs that write to it
    constexpr std::chrono::milliseconds timeout(5000), pause(20);
    const auto end = std::chrono::steady_clock::now() + timeout;
    for (bool isWaiting = false;; isWaiting = true) {
        const bool isTooLate = std::chrono::steady_clock::now() > end;
        const int file = open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
        // Another program may replace the file before it is locked. On SMB shares, it is then missing for a moment.
        const bool isDone = file < 0 ? !isWaiting || isTooLate : !isLockedByOthers(file) && leadsTo(path, file);
        if (isDone) {
            if (isWaiting) terminal().showProgress({});
            return file;
        }
        if (file >= 0) close(file);
        if (interrupted()) throw std::runtime_error("cancelled while another program had it locked");
        if (isTooLate) throw std::runtime_error("another program keeps it locked");
        if (!isWaiting)
            terminal().showProgress(
                QVXCore::toUtf16("Waiting for " + path.native() + ", which another program has locked"));
        std::this_thread::sleep_for(pause);
    }
}

}

bool leadsTo(const std::filesystem::path& path, int file)
{
    struct stat own, current;
    return fstat(file, &own) == 0 && stat(path.c_str(), &current) == 0 && own.st_dev == current.st_dev &&
        own.st_ino == current.st_ino;
}

FileLock::FileLock(const std::filesystem::path& path) : file_(openLocked(path)) {}

FileLock::~FileLock()
{
    if (file_ >= 0) close(file_);
}

}
