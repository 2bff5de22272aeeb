// One read of a stream may bring less than it was asked for.
#pragma once

#include "qvxcore/InputStream.h"

#include <cstdint>

namespace QVXCore {

// Goes on until all is read or the stream ends. Returns the bytes read.
inline std::uint64_t readAll(QVXInputStream& stream, void* buffer, std::uint64_t bytes)
{
    std::uint64_t done = 0;
    while (done < bytes) {
        const std::uint64_t count = stream.read(static_cast<char*>(buffer) + done, bytes - done);
        if (count == 0) break;
        done += count;
    }
    return done;
}

}
