// Collects written bytes in memory. If it was created for another stream, it forwards them to that stream in large
// blocks.
#pragma once

#include "qvxcore/CoreMemory.h"
#include "qvxcore/OutputStream.h"
#include "qvxcore/PerhapsOwned.h"

#include <memory>

namespace QVXCore {

class QVXBufferOutputStream : public QVXOutputStream, public virtual QVXCoreMemory {
public:
    // A maximum above 0 limits how far the buffer grows.
    explicit QVXBufferOutputStream(std::uint64_t initialSize, std::int32_t maximum = -1);
    explicit QVXBufferOutputStream(QVXOutputStream* stream, bool owns = false, std::uint64_t initialSize = 16384);
    ~QVXBufferOutputStream() override; // flushes, but ignores errors: call flush() to notice them

    void flush() override;
    std::uint64_t write(const void* data, std::uint64_t bytes) override;

    virtual std::uint64_t bytes() { return used_; }
    // Sets `copy` to a copy of the bytes, which the caller releases with delete[], or to null if nothing was written.
    // Returns the number of bytes.
    virtual std::uint64_t buffer(char** copy);
    virtual char* rawBuffer() { return buffer_.get(); }

private:
    bool writeBuffer();

    std::unique_ptr<char[]> buffer_;
    std::uint64_t used_ = 0;
    std::uint64_t capacity_;
    std::int32_t maximum_ = -1;
    PerhapsOwned<QVXOutputStream> stream_;
};

}
