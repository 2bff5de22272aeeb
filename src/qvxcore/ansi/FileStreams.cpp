#include "qvxcore/FileStreams.h"

#include "qvxcore/Throw.h"

#include <algorithm>

namespace QVXCore {

void QVXFileInputStream::attach(QVXFileDescriptor* descriptor)
{
    if (!descriptor) QVX_THROW(QVXInvalidArgumentException, u"No file provided");
    size_ = static_cast<std::int64_t>(descriptor->size());
    descriptor_.reset(descriptor);
}

std::uint64_t QVXFileInputStream::available()
{
    if (!descriptor_) QVX_THROW(QVXInvalidArgumentException, u"No file currently attached");
    return static_cast<std::uint64_t>(std::max<std::int64_t>(size_ - position_, 0));
}

std::uint64_t QVXFileInputStream::read(void* buffer, std::uint64_t bytes)
{
    if (!descriptor_) QVX_THROW(QVXInvalidArgumentException, u"No file currently attached");
    const std::uint64_t count = descriptor_->read(buffer, bytes);
    position_ += static_cast<std::int64_t>(count);
    return count;
}

std::int64_t QVXFileInputStream::seek(int origin, std::int64_t offset)
{
    if (!descriptor_) QVX_THROW(QVXInvalidArgumentException, u"No file currently attached");
    const std::int64_t result = descriptor_->seek(origin, offset);
    size_ = static_cast<std::int64_t>(descriptor_->size());
    position_ = offset + (origin == fromStart ? 0 : origin == fromCurrent ? position_ : size_);
    return result;
}

void QVXFileOutputStream::attach(QVXFileDescriptor* descriptor, bool owns) { descriptor_ = {descriptor, owns}; }

void QVXFileOutputStream::flush()
{
    if (!descriptor_) QVX_THROW(QVXInvalidArgumentException, u"No file currently attached");
    descriptor_->flush();
}

std::uint64_t QVXFileOutputStream::write(const void* data, std::uint64_t bytes)
{
    if (!descriptor_) QVX_THROW(QVXInvalidArgumentException, u"No file currently attached");
    return descriptor_->write(data, bytes);
}

}
