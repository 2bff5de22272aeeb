// Objects that exist once in a host and are deleted when it ends. Tests start several hosts in one process, one after
// the other, and each of them has its own objects.
#pragma once

#include <memory>

namespace host {

// Ends the host: unloads the modules, and then calls the functions that atEnd has received, the last one first.
void end();
void atEnd(void (*function)());

// Returns the host's only object of type T, and creates it at the first call.
template<class T> T& singleton()
{
    static std::unique_ptr<T> object;
    if (!object) {
        object = std::make_unique<T>();
        atEnd([] { object.reset(); });
    }
    return *object;
}

}
