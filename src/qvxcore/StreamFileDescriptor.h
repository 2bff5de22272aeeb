// A file opened for buffered reading or writing.
#pragma once

#include "qvxcore/FileDescriptor.h"

#include <cstdio>

namespace QVXCore {

class QVXStreamFileDescriptor : public QVXFileDescriptor {
public:
    QVXStreamFileDescriptor(const QVXFile& file, const QVXString& mode); // a mode of fopen
    ~QVXStreamFileDescriptor() override; // closes, but ignores errors: call close() to notice them

    void open() override;
    void close() override;
    std::uint64_t size() override; // as it was when the file was opened
    std::uint64_t read(void* buffer, std::uint64_t bytes) override;
    std::int64_t seek(int origin, std::int64_t offset) override; // returns the position before the move
    std::uint64_t write(const void* data, std::uint64_t bytes) override;
    void flush() override;

private:
    QVXString mode_;
    std::FILE* stream_ = nullptr;
    std::uint64_t size_ = 0;
};

}
