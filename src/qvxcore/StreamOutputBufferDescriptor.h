// A file that exists only in memory, for writing.
#pragma once

#include "qvxcore/FileDescriptor.h"

#include <vector>

namespace QVXCore {

class QVXStreamOutputBufferDescriptor : public QVXFileDescriptor {
public:
    QVXStreamOutputBufferDescriptor() : QVXFileDescriptor(QVXFile(QVXString())) {}

    void open() override; // clears the data
    void close() override {}
    std::uint64_t size() override { return data_.size(); }
    const char* data() const { return data_.data(); }
    std::uint64_t read(void* buffer, std::uint64_t bytes) override;
    // Returns the position before the move, and stays within the data. From the end, a positive offset counts back.
    std::int64_t seek(int origin, std::int64_t offset) override;
    std::uint64_t write(const void* data, std::uint64_t bytes) override;
    void flush() override {}

private:
    std::vector<char> data_;
    std::size_t cursor_ = 0;
};

}
