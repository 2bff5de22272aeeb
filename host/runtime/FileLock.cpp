#include "host/runtime/FileLock.h"
#include "host/runtime/Terminal.h"
#include "qvxcore/Utf.h"

#include <fcntl.h>
#include <sys/file.h>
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

int openFile(const std::filesystem::path& path) { return open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC); }

// Returns the locked file, or -1 if it cannot be opened. Throws if another program keeps it locked.
int openLocked(const std::filesystem::path& path)
{
    int file = openFile(path);
    if (file < 0 || !isLockedByOthers(file)) return file;
    terminal().showProgress(QVXCore::toUtf16("Waiting for " + path.native() + ", which another program has locked"));
    constexpr std::chrono::milliseconds timeout(5000), pause(20);
    const auto end = std::chrono::steady_clock::now() + timeout;
    while (!interrupted() && std::chrono::steady_clock::now() < end) {
        std::this_thread::sleep_for(pause);
        // Open the file again, because the other program may replace it. On SMB shares, it is missing for a moment then.
        if (file >= 0) close(file);
        file = openFile(path);
        if (file < 0 || isLockedByOthers(file)) continue;
        terminal().showProgress({});
        return file;
    }
    if (file >= 0) close(file);
    throw std::runtime_error(
        interrupted() ? "cancelled while another program had it locked" : "another program keeps it locked");
}

}

FileLock::FileLock(const std::filesystem::path& path) : file_(openLocked(path)) {}

FileLock::~FileLock()
{
    if (file_ >= 0) close(file_);
}

}
