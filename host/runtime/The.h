// Objects that live as long as the host runs. Another host may start in the same process when one has ended, as tests
// do; each then has its own.
#pragma once

#include <memory>

namespace host {

// Ends the running host: the functions given are called, the last one first.
void end();
void atEnd(void (*function)());

// The running host's T. It is made when it is first asked for.
template<class T> T& the()
{
    static std::unique_ptr<T> object;
    if (!object) {
        object = std::make_unique<T>();
        atEnd([] { object.reset(); });
    }
    return *object;
}

}
