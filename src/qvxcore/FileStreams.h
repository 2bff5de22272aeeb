// Streams that read from or write to an open file descriptor.
#pragma once

#include "qvxcore/CoreMemory.h"
#include "qvxcore/FileDescriptor.h"
#include "qvxcore/InputStream.h"
#include "qvxcore/OutputStream.h"
#include "qvxcore/PerhapsOwned.h"

#include <memory>

namespace QVXCore {

class QVXFileInputStream : public QVXInputStream, public virtual QVXCoreMemory {
public:
    void attach(QVXFileDescriptor* descriptor); // takes ownership of an open descriptor; call it only once

    std::uint64_t available() override;
    std::uint64_t read(void* buffer, std::uint64_t bytes) override;
    std::int64_t seek(int origin, std::int64_t offset) override; // returns what the descriptor returns

private:
    std::unique_ptr<QVXFileDescriptor> descriptor_;
    std::int64_t size_ = 0;
    std::int64_t position_ = 0;
};

class QVXFileOutputStream : public QVXOutputStream, public virtual QVXCoreMemory {
public:
    void attach(QVXFileDescriptor* descriptor, bool owns);

    void flush() override;
    std::uint64_t write(const void* data, std::uint64_t bytes) override;

private:
    PerhapsOwned<QVXFileDescriptor> descriptor_;
};

}
