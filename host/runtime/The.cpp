#include "host/runtime/The.h"

#include <utility>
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
    while (!endings().empty()) {
        const auto function = endings().back();
        endings().pop_back();
        function();
    }
}

}
