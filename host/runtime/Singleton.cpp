#include "host/runtime/Singleton.h"
#include "host/runtime/Folders.h"
#include "host/runtime/Linker.h"
#include "host/runtime/Terminal.h"

#include <unistd.h>

#include <cstdio>
#include <vector>

namespace host {
namespace {

std::vector<void (*)()>& exitFunctions()
{
    static std::vector<void (*)()> functions;
    return functions;
}

}

void atEnd(void (*function)()) { exitFunctions().push_back(function); }

void end()
{
    // The modules end first, while everything that they use still exists. Open drawings may contain entities of the
    // modules, so the libraries are released last.
    const auto libraries = singleton<Linker>().unloadAll();
    while (!exitFunctions().empty()) {
        const auto function = exitFunctions().back();
        exitFunctions().pop_back();
        function();
    }
}

}

// Only deletes the temporary files. Nothing else is cleaned up, because the state of the program may be invalid.
void zqrx_abort(ZqText message)
{
    host::terminal().printError(message);
    std::error_code ignored;
    std::filesystem::remove_all(host::tempFolder(), ignored);
    std::fflush(stdout);
    _exit(3);
}
