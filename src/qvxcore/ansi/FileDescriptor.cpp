#include "qvxcore/FileDescriptor.h"

#include "qvxcore/Throw.h"

namespace QVXCore {

std::uint64_t QVXFileDescriptor::read(void*, std::uint64_t)
{
    QVX_THROW(QVXNotImplementedException, u"Read operation not implemented for this descriptor");
}

std::int64_t QVXFileDescriptor::seek(int, std::int64_t)
{
    QVX_THROW(QVXNotImplementedException, u"Seek operation not implemented for this descriptor");
}

std::uint64_t QVXFileDescriptor::write(const void*, std::uint64_t)
{
    QVX_THROW(QVXNotImplementedException, u"Write operation not implemented for this descriptor");
}

void QVXFileDescriptor::flush()
{
    QVX_THROW(QVXNotImplementedException, u"Flush operation not implemented for this descriptor");
}

}
