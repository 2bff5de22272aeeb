// Reads from a block of memory, or forwards every call to another stream.
#pragma once

#include "qvxcore/CoreMemory.h"
#include "qvxcore/InputStream.h"
#include "qvxcore/PerhapsOwned.h"

#include <memory>

namespace QVXCore {

class QVXBufferInputStream : public QVXInputStream, public virtual QVXCoreMemory {
public:
    // A buffer that the stream owns is released with delete[].
    QVXBufferInputStream(const void* buffer, std::uint64_t size, bool owns = false);
    explicit QVXBufferInputStream(QVXInputStream* stream, bool owns = false);

    std::uint64_t available() override;
    std::uint64_t read(void* buffer, std::uint64_t bytes) override;
    // Returns the position before the move. From the end, a negative offset counts back.
    std::int64_t seek(int origin, std::int64_t offset) override;

private:
    const char* buffer_ = nullptr;
    std::uint64_t position_ = 0;
    std::uint64_t size_ = 0;
    std::unique_ptr<const char[]> ownedBuffer_;
    PerhapsOwned<QVXInputStream> stream_;
};

}
