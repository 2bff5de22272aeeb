#include "host/runtime/Folders.h"
#include "host/runtime/The.h"

#include <dlfcn.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>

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
        std::error_code none;
        path = named && *named ? fs::absolute(named, none) : home() / ".config/zqhost";
        fs::create_directories(path.parent_path(), none);
        mkdir(path.c_str(), 0700);
    }
};

struct TempFolder {
    fs::path path;

    TempFolder()
    {
        std::error_code none;
        std::string name = fs::temp_directory_path(none) / "zqhost-XXXXXX";
        if (mkdtemp(name.data())) path = name;
    }
    ~TempFolder()
    {
        std::error_code none;
        if (!path.empty()) fs::remove_all(path, none);
    }
};

}

const fs::path& folder() { return the<HostFolder>().path; }
const fs::path& tempFolder() { return the<TempFolder>().path; }

fs::path libraryFolder()
{
    Dl_info own{};
    std::error_code none;
    if (!dladdr(reinterpret_cast<void*>(&libraryFolder), &own)) return {};
    return fs::absolute(own.dli_fname, none).parent_path();
}

}
