#include "host/runtime/Folders.h"
#include "host/runtime/FileLock.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/Terminal.h"
#include "qvxcore/TempFile.h"
#include "qvxcore/Utf.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <pwd.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <fstream>
#include <utility>

namespace fs = std::filesystem;

namespace host {
namespace {

fs::path home()
{
    if (const char* named = std::getenv("HOME"); named && *named) return named;
    const passwd* user = getpwuid(getuid());
    return user ? user->pw_dir : "/";
}

struct HostFolder {
    fs::path path;

    HostFolder()
    {
        const char* named = std::getenv("ZQHOST_HOME");
        std::error_code ignored;
        path = named && *named ? fs::absolute(named, ignored) : home() / ".config/zqhost";
        fs::create_directories(path.parent_path(), ignored);
        mkdir(path.c_str(), 0700);
    }
};

// The names of temporary folders consist of this, the boot id and some random characters. A host locks its folder while
// it runs. The system releases the lock even if the host is killed, so that the next host can delete the folder.
constexpr char prefix[] = "zqhost-temp.";

// Other computers may have their folders in the same place, but their locks may not be visible here. So folders with
// another boot id are only deleted when they are older than any job. Some of them can be left from before this computer
// was restarted.
constexpr std::time_t longestJob = 30 * 24 * 60 * 60; // seconds

// Identifies the running kernel, which all containers of a computer share. Empty if it cannot be read.
std::string bootId()
{
    std::string id;
    std::ifstream("/proc/sys/kernel/random/boot_id") >> id;
    return id;
}

int openFolder(const fs::path& path) { return open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC); }

class TempFolder {
public:
    ~TempFolder() { remove(); }

    // Creates the folder if it is missing. It can disappear at any time: somebody may clean up the disk, and another
    // host that starts can delete the folder in the moment before it is locked.
    const fs::path& get()
    {
        constexpr int maxTries = 3;
        for (int i = 0; i < maxTries && !isThere(); ++i)
            make();
        return path_;
    }

private:
    bool isThere() const { return lock_ >= 0 && leadsTo(path_, lock_); }

    void make()
    {
        remove();
        std::string name = QVXCore::temporaryFolder() + '/' + prefix + bootId() + ".XXXXXX";
        if (mkdtemp(name.data())) {
            path_ = name;
            lock_ = openFolder(path_);
            flock(lock_, LOCK_EX); // waits if another host is just deleting the folder
            return;
        }
        const char* const why = std::strerror(errno);
        path_ = "/dev/null/no temporary folder"; // no file can be created there, and error messages show the reason
        if (!std::exchange(isReported_, true))
            terminal().printError(u"No folder for temporary files can be created in " +
                QVXCore::toUtf16(QVXCore::temporaryFolder() + ": " + why));
    }

    void remove()
    {
        if (lock_ < 0) return;
        std::error_code ignored;
        fs::remove_all(path_, ignored);
        close(std::exchange(lock_, -1));
    }

    fs::path path_;
    int lock_ = -1; // -1: there is no folder
    bool isReported_ = false;
};

}

const fs::path& folder() { return singleton<HostFolder>().path; }
const fs::path& tempFolder() { return singleton<TempFolder>().get(); }

void removeLeftFolders()
{
    const std::string id = bootId();
    std::error_code ignored;
    for (const auto& left : fs::directory_iterator(QVXCore::temporaryFolder(), ignored)) {
        const std::string name = left.path().filename();
        struct stat status {};
        const bool isOurs =
            name.starts_with(prefix) && lstat(left.path().c_str(), &status) == 0 && status.st_uid == geteuid();
        const bool isOnThisComputer = !id.empty() && name.find(id) != name.npos;
        const bool isOld = std::time(nullptr) - status.st_mtime > longestJob;
        const int lock = isOurs && (isOnThisComputer || isOld) ? openFolder(left.path()) : -1;
        if (lock < 0) continue;
        if (flock(lock, LOCK_EX | LOCK_NB) == 0) fs::remove_all(left.path(), ignored);
        close(lock);
    }
}

fs::path libraryFolder()
{
    Dl_info own{};
    std::error_code ignored;
    if (!dladdr(reinterpret_cast<void*>(&libraryFolder), &own)) return {};
    return fs::absolute(own.dli_fname, ignored).parent_path();
}

}
