#include "publish/base/Lifetime.h"
#include "host/api/Resources.h"

#include <vector>

namespace publish {
namespace {

bool loaded = false;

std::vector<void (*)()>& endings()
{
    static std::vector<void (*)()> functions;
    return functions;
}

}

bool isLoaded() { return loaded; }
ZqModule ownModule() { return zqModuleHandle(u"libzqpublish.so"); }

void beginLife() { loaded = true; }

void endLife()
{
    while (!endings().empty()) {
        const auto function = endings().back();
        endings().pop_back();
        function();
    }
    loaded = false;
}

void atUnload(void (*function)()) { endings().push_back(function); }

}
