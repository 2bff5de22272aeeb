#include "qvxcore/StreamOutputBufferDescriptor.h"

#include "qvxcore/Throw.h"

#include <algorithm>

namespace QVXCore {

void QVXStreamOutputBufferDescriptor::open()
{
    data_.clear();
    cursor_ = 0;
}

std::uint64_t QVXStreamOutputBufferDescriptor::read(void*, std::uint64_t)
{
    QVX_THROW(QVXNotImplementedException, u"Not implemented.");
}

std::int64_t QVXStreamOutputBufferDescriptor::seek(int origin, std::int64_t offset)
{
    const auto before = static_cast<std::int64_t>(cursor_), end = static_cast<std::int64_t>(data_.size());
    if (origin == fromEnd)
        cursor_ = static_cast<std::size_t>(end - std::clamp<std::int64_t>(offset, 0, end));
    else {
        const std::int64_t base = origin == fromStart ? 0 : before;
        cursor_ = static_cast<std::size_t>(base + std::clamp(offset, -base, end - base));
    }
    return before;
}

std::uint64_t QVXStreamOutputBufferDescriptor::write(const void* data, std::uint64_t bytes)
{
    try {
        if (bytes > data_.size() - cursor_) data_.resize(cursor_ + bytes);
    }
    QVX_OUT_OF_MEMORY(u"Failed to allocate buffer")
    std::copy_n(static_cast<const char*>(data), bytes, data_.data() + cursor_);
    cursor_ += bytes;
    return bytes;
}

}
