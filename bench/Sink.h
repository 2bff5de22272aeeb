// An output stream that only computes a checksum.
#pragma once

#include "qvxcore/OutputStream.h"

#include <cstdint>
#include <zlib.h>

namespace bench {

struct Sink : QVXCore::QVXOutputStream {
    std::uint64_t sum = 1;
    std::uint64_t write(const void* data, std::uint64_t bytes) override
    {
        sum = adler32(sum, static_cast<const Bytef*>(data), static_cast<uInt>(bytes));
        return bytes;
    }
    void flush() override {}
};

}
