// Reads from another stream, and copies everything that is read to an output stream.
#pragma once

#include "qvxcore/CoreMemory.h"
#include "qvxcore/InputStream.h"
#include "qvxcore/OutputStream.h"
#include "qvxcore/PerhapsOwned.h"

#include <memory>

namespace QVXCore {

class QVXReadMonitor {
public:
    virtual ~QVXReadMonitor() = default;
    virtual void notify(const void* buffer, std::uint64_t requested, std::uint64_t read) = 0;
};

class QVXMonitoredInputStream : public QVXInputStream, public virtual QVXCoreMemory {
public:
    QVXMonitoredInputStream(QVXInputStream* source, bool owns);

    void attachOutputStream(QVXOutputStream* copy, bool owns);

    std::uint64_t available() override { return source_->available(); }
    std::uint64_t read(void* buffer, std::uint64_t bytes) override; // also writes and flushes the copy
    std::int64_t seek(int origin, std::int64_t offset) override { return source_->seek(origin, offset); }

private:
    PerhapsOwned<QVXInputStream> source_;
    PerhapsOwned<QVXOutputStream> copy_;

protected:
    std::unique_ptr<QVXReadMonitor> monitor_; // set by derived classes; notified of each read
};

}
