// A source of bytes. A stream that reads from another stream deletes it only if `owns` was set, or if its comment
// says that it takes ownership.
#pragma once

#include <cstdint>

namespace QVXCore {

// Where a seek counts from.
enum QVXSeekOrigin { fromStart = 0, fromCurrent = 1, fromEnd = 2 };

class QVXInputStream {
public:
    virtual ~QVXInputStream() = default;

    virtual std::uint64_t available() = 0;                             // bytes left; for compressed data an estimate
    virtual std::uint64_t read(void* buffer, std::uint64_t bytes) = 0; // 0 at the end
    virtual std::int64_t seek(int origin, std::int64_t offset) = 0;    // the returned position depends on the stream
};

}
