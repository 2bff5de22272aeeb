// A file for writing that replaces the old one only when close() succeeds. See SavedFile.h.
#pragma once

#include "qvxcore/Exception.h"
#include "qvxcore/FileDescriptor.h"
#include "qvxcore/SavedFile.h"

namespace QVXCore {

class SavedFileDescriptor : public QVXFileDescriptor {
public:
    using QVXFileDescriptor::QVXFileDescriptor;

    void open() override;
    void close() override;
    std::uint64_t size() override { return saved_.size(); }
    std::int64_t seek(int origin, std::int64_t offset) override; // returns the position before the move
    std::uint64_t write(const void* data, std::uint64_t bytes) override;
    void flush() override {}

private:
    QVXCause cause() const;

    SavedFile saved_;
};

}
