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

// Tries to lock the file, and returns whether another program has locked it. Other errors do not count.
bool isLockedByOthers(int file) { return flock(file, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; }

// Returns false if another program keeps the file locked.
bool lock(int file, const std::filesystem::path& path)
{
    if (!isLockedByOthers(file)) return true;
    terminal().showProgress(QVXCore::toUtf16("Waiting for " + path.native() + ", which another program has locked"));
    constexpr std::chrono::milliseconds timeout(5000), pause(20);
    const auto end = std::chrono::steady_clock::now() + timeout;
    while (!interrupted() && std::chrono::steady_clock::now() < end) {
        std::this_thread::sleep_for(pause);
        if (isLockedByOthers(file)) continue;
        terminal().showProgress({});
        return true;
    }
    return false;
}

}

FileLock::FileLock(const std::filesystem::path& path) : file_(open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC))
{
    if (file_ < 0 || lock(file_, path)) return;
    close(file_);
    throw std::runtime_error(
        interrupted() ? "cancelled while another program had it locked" : "another program keeps it locked");
}

FileLock::~FileLock()
{
    if (file_ >= 0) close(file_);
}

}
