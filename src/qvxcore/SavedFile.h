// Replaces a file safely: the old one survives every error, even a power failure. The new content is written to a
// temporary file in the same folder. If all writes have succeeded, close() makes sure that the data is on the disk, and
// renames the file. Pipes and devices are written directly, except for disks, which cannot be opened.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

namespace QVXCore {

// All operations return false if they fail. After the first error all further ones fail too, and error() returns its
// errno.
class SavedFile {
public:
    SavedFile() = default;
    ~SavedFile(); // discards the new content unless close() was called
    SavedFile(const SavedFile&) = delete;
    SavedFile& operator=(const SavedFile&) = delete;

    // Writing to a pipe can wait forever for its reader. A program that handles Ctrl-C can set this function to end the
    // wait: it is called after each signal, and if it returns true, the operation fails with EINTR. Otherwise signals
    // don't end the wait.
    static bool (*isCancelled)();

    bool open(const std::string& path); // UTF-8
    bool isOpen() const { return descriptor_ >= 0; }

    bool write(const void* data, std::size_t bytes);
    bool seek(std::uint64_t position);
    std::uint64_t position() const { return bufferStart_ + cursor_; }
    std::uint64_t size() const { return used_ > 0 && bufferStart_ + used_ > end_ ? bufferStart_ + used_ : end_; }

    bool close();
    void discard(); // closes, and leaves the old file
    int error() const { return error_; }

private:
    bool openTemporary();
    bool createTemporary(unsigned mode);
    bool fail(int error);
    bool flush();
    bool moveTo(std::uint64_t position);
    bool writeThrough(const char* data, std::size_t bytes);

    int descriptor_ = -1;
    int error_ = 0;
    std::string target_;    // the path, with symbolic links resolved
    std::string temporary_; // path of the new file; empty if the target is written directly
    std::unique_ptr<char[]> buffer_;
    std::size_t used_ = 0, cursor_ = 0; // how much of the buffer is used, and where in it the next byte goes
    std::uint64_t bufferStart_ = 0;     // where in the file the buffer begins
    std::uint64_t end_ = 0;             // end of the bytes that have left the buffer
};

}
