#include "qvxcore/StreamFileDescriptor.h"

#include "qvxcore/Throw.h"
#include "qvxcore/Utf.h"
#include "qvxcore/posix/Io.h"

#include <sys/stat.h>
#include <utility>

namespace QVXCore {

QVXStreamFileDescriptor::QVXStreamFileDescriptor(const QVXFile& file, const QVXString& mode)
    : QVXFileDescriptor(file),
      mode_(mode)
{
}

QVXStreamFileDescriptor::~QVXStreamFileDescriptor()
{
    if (stream_) std::fclose(stream_);
}

void QVXStreamFileDescriptor::open()
{
    if (stream_) QVX_THROW(QVXIOException, u"File already open");
    const std::u16string_view name = file().name().view();
    if (!isValidUtf16(name)) QVX_THROW(QVXStringException, u"Failed to convert filename using local ANSI code page");
    // Mode 'e': programs that this process starts do not inherit the file.
    stream_ = std::fopen(toUtf8(name).c_str(), (toUtf8(mode_.view()) + 'e').c_str());
    if (stream_ && isFolder(fileno(stream_))) std::fclose(std::exchange(stream_, nullptr));
    if (!stream_) QVX_THROW(QVXIOException, u"Failed to open file", causeOf(file()));
    struct stat status;
    if (fstat(fileno(stream_), &status) != 0) QVX_THROW(QVXIOException, u"Failed to stat file", causeOf(file()));
    size_ = static_cast<std::uint64_t>(status.st_size);
}

void QVXStreamFileDescriptor::close()
{
    size_ = 0;
    if (stream_ && std::fclose(std::exchange(stream_, nullptr)) != 0)
        QVX_THROW(QVXIOException, u"File flush error", causeOf(file()));
}

std::uint64_t QVXStreamFileDescriptor::size()
{
    if (!stream_) QVX_THROW(QVXIOException, u"No file currently open");
    return size_;
}

std::uint64_t QVXStreamFileDescriptor::read(void* buffer, std::uint64_t bytes)
{
    if (!stream_) QVX_THROW(QVXIOException, u"No file currently open");
    const std::size_t count = std::fread(buffer, 1, bytes, stream_);
    if (count < bytes && std::ferror(stream_)) QVX_THROW(QVXIOException, u"File read error", causeOf(file()));
    return count;
}

std::int64_t QVXStreamFileDescriptor::seek(int origin, std::int64_t offset)
{
    if (!stream_) QVX_THROW(QVXIOException, u"No file currently open");
    const std::int64_t before = ftello(stream_);
    if (fseeko(stream_, offset, origin) != 0) QVX_THROW(QVXIOException, u"Failed to seek", causeOf(file()));
    return before;
}

std::uint64_t QVXStreamFileDescriptor::write(const void* data, std::uint64_t bytes)
{
    if (!stream_) QVX_THROW(QVXIOException, u"No file currently open");
    const std::size_t count = std::fwrite(data, 1, bytes, stream_);
    if (count < bytes && std::ferror(stream_)) QVX_THROW(QVXIOException, u"File write error", causeOf(file()));
    return count;
}

void QVXStreamFileDescriptor::flush()
{
    if (!stream_) QVX_THROW(QVXIOException, u"No file currently open");
    if (std::fflush(stream_) != 0) QVX_THROW(QVXIOException, u"File flush error", causeOf(file()));
}

}
