// A destination for bytes. A stream that writes to another stream deletes it only if `owns` was set.
#pragma once

#include <cstdint>

namespace QVXCore {

class QVXOutputStream {
public:
    virtual ~QVXOutputStream() = default;

    virtual void flush() = 0;
    virtual std::uint64_t write(const void* buffer, std::uint64_t bytes) = 0; // returns the number of bytes accepted
};

}
