#include "publish/base/Lifetime.h"
#include "host/api/Resources.h"

#include <vector>

namespace publish {
namespace {

bool loaded = false;

std::vector<void (*)()>& unloadFunctions()
{
    static std::vector<void (*)()> functions;
    return functions;
}

}

bool isLoaded() { return loaded; }
ZqModule ownModule() { return zqModuleHandle(u"libzqpublish.so"); }

void setLoaded() { loaded = true; }

void unload()
{
    while (!unloadFunctions().empty()) {
        const auto function = unloadFunctions().back();
        unloadFunctions().pop_back();
        function();
    }
    loaded = false;
}

void atUnload(void (*function)()) { unloadFunctions().push_back(function); }

}
