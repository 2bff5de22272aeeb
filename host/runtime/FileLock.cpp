#include "host/runtime/FileLock.h"
#include "host/runtime/Terminal.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

namespace host {

FileLock::FileLock(const std::filesystem::path& path) : file_(open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC))
{
    while (file_ >= 0 && flock(file_, LOCK_EX) != 0 && errno == EINTR && !interrupted()) {}
}

FileLock::~FileLock()
{
    if (file_ >= 0) close(file_);
}

}
