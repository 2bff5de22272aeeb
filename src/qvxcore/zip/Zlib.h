// zlib's streams for raw deflate data, released with their object.
#pragma once

#include <zlib.h>

namespace QVXCore {

struct Deflater : z_stream {
    Deflater() : z_stream{} {}
    ~Deflater() { deflateEnd(this); }
    Deflater(const Deflater&) = delete; // zlib keeps the address
    Deflater& operator=(const Deflater&) = delete;

    int start(int level, int memoryLevel)
    {
        return deflateInit2(this, level, Z_DEFLATED, -MAX_WBITS, memoryLevel, Z_DEFAULT_STRATEGY);
    }
};

struct Inflater : z_stream {
    Inflater() : z_stream{} {}
    ~Inflater() { inflateEnd(this); }
    Inflater(const Inflater&) = delete;
    Inflater& operator=(const Inflater&) = delete;

    int start() { return inflateInit2(this, -MAX_WBITS); }
};

}
