// A source of bytes. A stream that works on another one deletes it only when it was told to own it.
#pragma once

#include <cstdint>

namespace QVXCore {

// Where a seek counts from.
enum QVXSeekOrigin { fromStart = 0, fromCurrent = 1, fromEnd = 2 };

class QVXInputStream {
public:
    virtual ~QVXInputStream() = default;

    virtual std::uint64_t available() = 0;                             // bytes still to come; when packed, roughly
    virtual std::uint64_t read(void* buffer, std::uint64_t bytes) = 0; // 0 at the end
    virtual std::int64_t seek(int origin, std::int64_t offset) = 0;    // each stream says which position it returns
};

}
