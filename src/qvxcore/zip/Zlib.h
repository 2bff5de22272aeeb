// zlib's streams for raw deflate data, with destructors that release them.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <zlib.h>

namespace QVXCore {

// Copies up to `room` bytes from `unread`, removes them there, and returns their number.
inline std::uint64_t readFrom(std::span<const unsigned char>& unread, void* to, std::uint64_t room)
{
    const std::uint64_t count = std::min<std::uint64_t>(unread.size(), room);
    std::copy_n(unread.data(), count, static_cast<unsigned char*>(to));
    unread = unread.subspan(count);
    return count;
}

struct Deflater : z_stream {
    Deflater() : z_stream{} {}
    ~Deflater() { deflateEnd(this); }
    Deflater(const Deflater&) = delete; // zlib stores the address of the stream
    Deflater& operator=(const Deflater&) = delete;

    // Call it again for new data. This is much cheaper if the level stays the same.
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
