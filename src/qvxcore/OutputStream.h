// A sink of bytes. A stream that works on another one deletes it only when it was told to own it.
#pragma once

#include <cstdint>

namespace QVXCore {

class QVXOutputStream {
public:
    virtual ~QVXOutputStream() = default;

    virtual void flush() = 0;
    virtual std::uint64_t write(const void* buffer, std::uint64_t bytes) = 0; // how many were taken
};

}
