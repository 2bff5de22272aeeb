// Objects that live from the module's loading to its unloading.
#pragma once

#include "host/api/Types.h"

#include <memory>

namespace publish {

bool isLoaded();
ZqModule ownModule(); // the handle of this shared library

void setLoaded();
void unload(); // calls the functions that atUnload has registered

// Registers a function to call when the module is unloaded. The functions are called in reverse order.
void atUnload(void (*function)());

// Returns the module's only object of type T. It is created by the first call and destroyed when the module is
// unloaded. Use it instead of static variables, so that no state survives when the module is loaded again.
template<class T> T& singleton()
{
    static std::unique_ptr<T> object;
    if (!object) {
        object = std::make_unique<T>();
        atUnload([] { object.reset(); });
    }
    return *object;
}

}
