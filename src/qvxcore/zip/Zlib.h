// zlib's streams for raw deflate data, released with their object.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <zlib.h>

namespace QVXCore {

// Gives out what waits, up to the room, and returns the bytes.
inline std::uint64_t give(std::span<const unsigned char>& waiting, void* to, std::uint64_t room)
{
    const std::uint64_t count = std::min<std::uint64_t>(waiting.size(), room);
    std::copy_n(waiting.data(), count, static_cast<unsigned char*>(to));
    waiting = waiting.subspan(count);
    return count;
}

struct Deflater : z_stream {
    Deflater() : z_stream{} {}
    ~Deflater() { deflateEnd(this); }
    Deflater(const Deflater&) = delete; // zlib keeps the address
    Deflater& operator=(const Deflater&) = delete;

    // Again for the next data; at the same level that is much cheaper.
    int start(int level, int memoryLevel)
    {
        avail_in = 0;
        if (state && level == level_) return deflateReset(this);
        if (state) deflateEnd(this);
        level_ = level;
        return deflateInit2(this, level, Z_DEFLATED, -MAX_WBITS, memoryLevel, Z_DEFAULT_STRATEGY);
    }

private:
    int level_ = 0;
};

struct Inflater : z_stream {
    Inflater() : z_stream{} {}
    ~Inflater() { inflateEnd(this); }
    Inflater(const Inflater&) = delete;
    Inflater& operator=(const Inflater&) = delete;

    int start() { return inflateInit2(this, -MAX_WBITS); }
};

}
