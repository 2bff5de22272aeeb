#include "host/api/Dialogs.h"
#include "host/api/Paths.h"

#include <csignal>
#include <fcntl.h>
#include <future>
#include <spawn.h>
#include <sys/wait.h>
#include <thread>

namespace {

enum Result { noFile = 2, noFolder = 3, otherFailure = 5, noMemory = 8, noProgram = 31, isOpen = 33 };

// Starts a program in a session of its own, so that it does not receive our Ctrl-C, and discards its output.
int spawnDetached(pid_t& child, const char* const arguments[])
{
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGDEF);
    sigset_t all;
    sigfillset(&all); // otherwise the program would also ignore the signals that we ignore, such as SIGPIPE
    posix_spawnattr_setsigdefault(&attributes, &all);
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    for (const int stream : {0, 1, 2})
        posix_spawn_file_actions_addopen(&files, stream, "/dev/null", O_RDWR, 0);
    const int error = posix_spawnp(&child, arguments[0], &files, &attributes, const_cast<char**>(arguments), environ);
    posix_spawn_file_actions_destroy(&files);
    posix_spawnattr_destroy(&attributes);
    return error;
}

}

int zqShellOpen(ZqText path)
{
    std::error_code ignored;
    const std::filesystem::path file = std::filesystem::absolute(zqNativePath(path), ignored);
    if (!exists(file, ignored)) return exists(file.parent_path(), ignored) ? noFile : noFolder;

    // The desktop knows the right program for the file. On some desktops, xdg-open does not return before that program
    // ends. So if it is still running after two seconds, the file counts as open.
    pid_t child = 0;
    const char* const arguments[] = {"xdg-open", file.c_str(), nullptr};
    if (const int error = spawnDetached(child, arguments))
        return error == ENOENT ? noProgram : error == ENOMEM || error == EAGAIN ? noMemory : otherFailure;
    std::promise<int> ended;
    auto end = ended.get_future();
    std::thread([child, ended = std::move(ended)]() mutable {
        int status = 0;
        waitpid(child, &status, 0);
        ended.set_value(WIFEXITED(status) ? WEXITSTATUS(status) : -1);
    }).detach();
    if (end.wait_for(std::chrono::seconds(2)) != std::future_status::ready) return isOpen;
    const int status = end.get();
    return status == 0 ? isOpen : status == 2 ? noFile : status == 3 ? noProgram : otherFailure;
}
