#include "host/runtime/The.h"
#include "host/runtime/Folders.h"
#include "host/runtime/Linker.h"
#include "host/runtime/Terminal.h"

#include <unistd.h>

#include <cstdio>
#include <vector>

namespace host {
namespace {

std::vector<void (*)()>& endings()
{
    static std::vector<void (*)()> functions;
    return functions;
}

}

void atEnd(void (*function)()) { endings().push_back(function); }

void end()
{
    // While all that modules stand on is there. Open drawings may hold entities of theirs, so the libraries go last.
    const auto libraries = the<Linker>().unloadAll();
    while (!endings().empty()) {
        const auto function = endings().back();
        endings().pop_back();
        function();
    }
}

}

// Nothing is taken apart, since nobody knows what is still sound.
void zqrx_abort(ZqText message)
{
    host::terminal().complain(message);
    std::error_code none;
    std::filesystem::remove_all(host::tempFolder(), none);
    std::fflush(stdout);
    _exit(3);
}
