// Reads as many bytes as requested, while a single read of a stream may return fewer.
#pragma once

#include "qvxcore/InputStream.h"

#include <cstdint>

namespace QVXCore {

// Reads until it has all bytes or the stream ends. Returns the number of bytes read.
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
