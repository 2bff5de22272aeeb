// Collects what is written to it. Over another stream it hands the bytes on in large pieces.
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
    ~QVXBufferOutputStream() override; // hands on the rest, but only flush can tell when that fails

    void flush() override;
    std::uint64_t write(const void* data, std::uint64_t bytes) override;

    virtual std::uint64_t bytes() { return used_; }
    // Gives a copy, which the caller releases with delete[], or null when nothing was written. Returns its size.
    virtual std::uint64_t buffer(char** copy);
    virtual char* rawBuffer() { return buffer_.get(); }

private:
    bool handOn();

    std::unique_ptr<char[]> buffer_;
    std::uint64_t used_ = 0;
    std::uint64_t capacity_;
    std::int32_t maximum_ = -1;
    PerhapsOwned<QVXOutputStream> stream_;
};

}
