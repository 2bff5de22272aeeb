#include "qvxcore/BufferInputStream.h"

#include <algorithm>

namespace QVXCore {

QVXBufferInputStream::QVXBufferInputStream(const void* buffer, std::uint64_t size, bool owns)
    : buffer_(static_cast<const char*>(buffer)),
      size_(size),
      ownedBuffer_(owns ? buffer_ : nullptr)
{
}

QVXBufferInputStream::QVXBufferInputStream(QVXInputStream* stream, bool owns) : stream_(stream, owns) {}

std::uint64_t QVXBufferInputStream::available() { return stream_ ? stream_->available() : size_ - position_; }

std::uint64_t QVXBufferInputStream::read(void* buffer, std::uint64_t bytes)
{
    if (stream_) return stream_->read(buffer, bytes);
    const std::uint64_t count = std::min(bytes, size_ - position_);
    std::copy_n(buffer_ + position_, count, static_cast<char*>(buffer));
    position_ += count;
    return count;
}

std::int64_t QVXBufferInputStream::seek(int origin, std::int64_t offset)
{
    if (stream_) return stream_->seek(origin, offset);
    const auto before = static_cast<std::int64_t>(position_), size = static_cast<std::int64_t>(size_);
    const std::int64_t base = origin == fromStart ? 0 : origin == fromCurrent ? before : size;
    position_ = static_cast<std::uint64_t>(base + std::clamp(offset, -base, size - base));
    return before;
}

}
