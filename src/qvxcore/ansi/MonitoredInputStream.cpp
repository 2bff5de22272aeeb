#include "qvxcore/MonitoredInputStream.h"

#include "qvxcore/Throw.h"

namespace QVXCore {

QVXMonitoredInputStream::QVXMonitoredInputStream(QVXInputStream* source, bool owns) : source_(source, owns) {}

void QVXMonitoredInputStream::attachOutputStream(QVXOutputStream* copy, bool owns) { copy_ = {copy, owns}; }

std::uint64_t QVXMonitoredInputStream::read(void* buffer, std::uint64_t bytes)
{
    if (!source_) QVX_THROW(QVXNullPointerException, u"No underlying input stream");
    const std::uint64_t count = source_->read(buffer, bytes);
    if (monitor_) monitor_->notify(buffer, bytes, count);
    if (copy_) {
        if (copy_->write(buffer, count) != count) QVX_THROW(QVXIOException, u"Failed to write to the output stream");
        copy_->flush();
    }
    return count;
}

}
