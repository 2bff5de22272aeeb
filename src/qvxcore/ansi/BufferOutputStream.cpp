#include "qvxcore/BufferOutputStream.h"

#include "qvxcore/Throw.h"

#include <algorithm>
#include <utility>

namespace QVXCore {

QVXBufferOutputStream::QVXBufferOutputStream(std::uint64_t initialSize, std::int32_t maximum)
    : capacity_(initialSize),
      maximum_(maximum)
{
}

QVXBufferOutputStream::QVXBufferOutputStream(QVXOutputStream* stream, bool owns, std::uint64_t initialSize)
    : capacity_(initialSize),
      stream_(stream, owns)
{
}

QVXBufferOutputStream::~QVXBufferOutputStream()
{
    try {
        QVXBufferOutputStream::flush();
    } catch (...) {
    }
}

// Empties the buffer even if writing fails, so that nothing is written twice.
bool QVXBufferOutputStream::writeBuffer()
{
    const std::uint64_t bytes = std::exchange(used_, 0);
    return stream_->write(buffer_.get(), bytes) == bytes;
}

void QVXBufferOutputStream::flush()
{
    if (!stream_ || !buffer_) return;
    const std::uint64_t bytes = used_;
    if (!writeBuffer()) QVX_THROW(QVXIOException, u"Failed to write to the output stream");
    stream_->flush();
    std::fill_n(buffer_.get(), bytes, '\0'); // so that rawBuffer() does not show old data
}

std::uint64_t QVXBufferOutputStream::write(const void* data, std::uint64_t bytes)
{
    if (!buffer_) {
        try {
            buffer_ = std::make_unique_for_overwrite<char[]>(capacity_);
        }
        QVX_OUT_OF_MEMORY(u"Failed to allocate buffer")
    }
    if (bytes > capacity_ - used_ && stream_ && used_ > 0 && !writeBuffer())
        QVX_THROW(QVXIOException, u"Failed to write to the output stream");
    if (bytes > capacity_ - used_) {
        const std::uint64_t capacity = 2 * std::max(used_ + bytes, capacity_);
        if (maximum_ > 0 && capacity > static_cast<std::uint64_t>(maximum_))
            QVX_THROW(QVXIOException, u"Cannot resize stream buffer - exceeded requested maximum");
        try {
            auto larger = std::make_unique_for_overwrite<char[]>(capacity);
            std::copy_n(buffer_.get(), used_, larger.get());
            buffer_ = std::move(larger);
        }
        QVX_OUT_OF_MEMORY(u"Failed to resize buffer")
        capacity_ = capacity;
    }
    std::copy_n(static_cast<const char*>(data), bytes, buffer_.get() + used_);
    used_ += bytes;
    return bytes;
}

std::uint64_t QVXBufferOutputStream::buffer(char** copy)
{
    if (!copy) QVX_THROW(QVXInvalidArgumentException, u"No buffer provided");
    *copy = nullptr;
    if (!buffer_) return 0;
    try {
        *copy = new char[used_];
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate new buffer")
    std::copy_n(buffer_.get(), used_, *copy);
    return used_;
}

}
