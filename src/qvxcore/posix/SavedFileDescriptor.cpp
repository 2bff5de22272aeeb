#include "qvxcore/SavedFileDescriptor.h"

#include "qvxcore/Throw.h"
#include "qvxcore/Utf.h"

namespace QVXCore {

void SavedFileDescriptor::open()
{
    if (saved_.isOpen()) QVX_THROW(QVXIOException, u"File already open");
    const std::u16string_view name = file().name().view();
    if (!isValidUtf16(name)) QVX_THROW(QVXStringException, u"Failed to convert filename using local ANSI code page");
    if (!saved_.open(toUtf8(name))) QVX_THROW(QVXIOException, u"Failed to open file", cause());
}

void SavedFileDescriptor::close()
{
    if (!saved_.close()) QVX_THROW(QVXIOException, u"File write error", cause());
}

std::int64_t SavedFileDescriptor::seek(int origin, std::int64_t offset)
{
    const auto before = static_cast<std::int64_t>(saved_.position());
    const auto base = origin == fromStart ? 0 : origin == fromCurrent ? before : static_cast<std::int64_t>(size());
    if (base + offset < 0 || !saved_.seek(static_cast<std::uint64_t>(base + offset)))
        QVX_THROW(QVXIOException, u"Failed to seek", cause());
    return before;
}

std::uint64_t SavedFileDescriptor::write(const void* data, std::uint64_t bytes)
{
    if (!saved_.write(data, bytes)) QVX_THROW(QVXIOException, u"File write error", cause());
    return bytes;
}

QVXCause SavedFileDescriptor::cause() const { return {saved_.error(), toUtf8(file().name().view())}; }

}
