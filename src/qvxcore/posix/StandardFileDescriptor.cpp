#include "qvxcore/StandardFileDescriptor.h"

#include "qvxcore/Throw.h"
#include "qvxcore/Utf.h"
#include "qvxcore/posix/Io.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace QVXCore {
namespace {

int flagsOf(std::uint32_t access, std::uint32_t disposition)
{
    static constexpr int create[] = {0, O_CREAT | O_EXCL, O_CREAT | O_TRUNC, 0, O_CREAT, O_TRUNC};
    const int rights = !(access & writeAccess) ? O_RDONLY : access & readAccess ? O_RDWR : O_WRONLY;
    return O_CLOEXEC | rights | (disposition <= truncateExisting ? create[disposition] : 0);
}

}

QVXStandardFileDescriptor::QVXStandardFileDescriptor(
    const QVXFile& file, std::uint32_t access, std::uint32_t disposition)
    : QVXFileDescriptor(file),
      access_(access),
      disposition_(disposition)
{
}

QVXStandardFileDescriptor::~QVXStandardFileDescriptor()
{
    if (descriptor_ >= 0) ::close(descriptor_);
}

void QVXStandardFileDescriptor::open()
{
    if (descriptor_ >= 0) QVX_THROW(QVXIOException, u"File already open");
    const std::u16string_view name = file().name().view();
    if (!isValidUtf16(name)) QVX_THROW(QVXStringException, u"Failed to convert filename using local ANSI code page");
    descriptor_ = ::open(toUtf8(name).c_str(), flagsOf(access_, disposition_), 0666);
    if (descriptor_ >= 0 && isFolder(descriptor_)) ::close(std::exchange(descriptor_, -1)); // keeps errno
    if (descriptor_ < 0) QVX_THROW(QVXIOException, u"Failed to open file", causeOf(file()));
}

void QVXStandardFileDescriptor::close()
{
    if (descriptor_ >= 0 && ::close(std::exchange(descriptor_, -1)) != 0)
        QVX_THROW(QVXIOException, u"File write error", causeOf(file())); // network disks report some errors only now
}

std::uint64_t QVXStandardFileDescriptor::size()
{
    if (descriptor_ < 0) QVX_THROW(QVXIOException, u"No file currently open");
    struct stat status;
    if (fstat(descriptor_, &status) != 0) QVX_THROW(QVXIOException, u"Failed to stat file", causeOf(file()));
    return static_cast<std::uint64_t>(status.st_size);
}

std::uint64_t QVXStandardFileDescriptor::read(void* buffer, std::uint64_t bytes)
{
    if (descriptor_ < 0) QVX_THROW(QVXIOException, u"No file currently open");
    const ssize_t count = readAll(descriptor_, buffer, bytes);
    if (count < 0) QVX_THROW(QVXIOException, u"File read error", causeOf(file()));
    return static_cast<std::uint64_t>(count);
}

std::int64_t QVXStandardFileDescriptor::seek(int origin, std::int64_t offset)
{
    if (descriptor_ < 0) QVX_THROW(QVXIOException, u"No file currently open");
    const std::int64_t position = lseek(descriptor_, offset, origin);
    if (position < 0) QVX_THROW(QVXIOException, u"Failed to seek", causeOf(file()));
    return position;
}

std::uint64_t QVXStandardFileDescriptor::write(const void* data, std::uint64_t bytes)
{
    if (descriptor_ < 0) QVX_THROW(QVXIOException, u"No file currently open");
    if (!writeAll(descriptor_, data, bytes)) QVX_THROW(QVXIOException, u"File write error", causeOf(file()));
    return bytes;
}

}
