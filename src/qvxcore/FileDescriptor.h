// A named file, and the handle through which it is opened, read and written.
#pragma once

#include "qvxcore/CoreMemory.h"
#include "qvxcore/InputStream.h"
#include "qvxcore/String.h"

#include <cstdint>

namespace QVXCore {

class QVXFile : public virtual QVXCoreMemory {
public:
    explicit QVXFile(const QVXString& name) : name_(name) {}
    virtual ~QVXFile() = default;

    virtual const QVXString& name() const { return name_; }

private:
    QVXString name_;
};

// Base of all kinds of files. Operations that a derived class does not support throw QVXNotImplementedException.
class QVXFileDescriptor : public virtual QVXCoreMemory {
public:
    explicit QVXFileDescriptor(const QVXFile& file) : file_(file) {}
    virtual ~QVXFileDescriptor() = default;
    QVXFileDescriptor(const QVXFileDescriptor&) = delete;
    QVXFileDescriptor& operator=(const QVXFileDescriptor&) = delete;

    const QVXFile& file() const { return file_; }

    virtual void open() = 0;
    virtual void close() = 0;
    virtual std::uint64_t size() = 0;
    virtual std::uint64_t read(void* buffer, std::uint64_t bytes);
    virtual std::int64_t seek(int origin, std::int64_t offset); // `origin` is a QVXSeekOrigin
    virtual std::uint64_t write(const void* buffer, std::uint64_t bytes);
    virtual void flush();

private:
    QVXFile file_;
};

}
