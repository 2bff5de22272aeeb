// A file opened for unbuffered reading and writing.
#pragma once

#include "qvxcore/FileDescriptor.h"

namespace QVXCore {

enum QVXFileAccess : std::uint32_t { readAccess = 0x80000000, writeAccess = 0x40000000 };
enum QVXFileDisposition : std::uint32_t { createNew = 1, createAlways, openExisting, openAlways, truncateExisting };

class QVXStandardFileDescriptor : public QVXFileDescriptor {
public:
    QVXStandardFileDescriptor(const QVXFile& file, std::uint32_t access, std::uint32_t disposition);
    ~QVXStandardFileDescriptor() override;

    void open() override;
    void close() override;
    std::uint64_t size() override;
    std::uint64_t read(void* buffer, std::uint64_t bytes) override;
    std::int64_t seek(int origin, std::int64_t offset) override; // returns the position after the move
    std::uint64_t write(const void* data, std::uint64_t bytes) override;
    void flush() override {}

private:
    std::uint32_t access_;
    std::uint32_t disposition_;
    int descriptor_ = -1;
};

}
