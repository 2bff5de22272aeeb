// Objects that live from the module's loading to its unloading.
#pragma once

#include "host/api/Types.h"

#include <memory>

namespace publish {

bool isLoaded();
ZqModule ownModule(); // commands make its resources current

void beginLife();
void endLife();

// The functions are called at unloading, the last one first.
void atUnload(void (*function)());

// The loaded module's T. It is made when it is first asked for. What a file has to remember between calls is kept in
// one of these, so that the next loading starts afresh.
template<class T> T& the()
{
    static std::unique_ptr<T> object;
    if (!object) {
        object = std::make_unique<T>();
        atUnload([] { object.reset(); });
    }
    return *object;
}

}
