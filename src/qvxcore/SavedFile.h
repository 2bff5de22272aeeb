// Saves a result for a user: whatever goes wrong, also a power cut, the old file stays. The new one is written beside it
// and takes its place when close finds that every write has succeeded and the disk has it all. What exists and is no
// regular file, such as a device or a pipe, is opened as it stands and gets the bytes directly.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

struct stat;

namespace QVXCore {

// Every operation answers false when it failed, and so does each one after it; error says why, as an errno.
class SavedFile {
public:
    SavedFile() = default;
    ~SavedFile(); // throws away what was not closed
    SavedFile(const SavedFile&) = delete;
    SavedFile& operator=(const SavedFile&) = delete;

    bool open(const std::string& path); // UTF-8
    bool isOpen() const { return descriptor_ >= 0; }

    bool write(const void* data, std::size_t bytes);
    bool seek(std::uint64_t position);
    std::uint64_t position() const { return position_ + place_; }
    std::uint64_t size() const { return used_ > 0 && position_ + used_ > end_ ? position_ + used_ : end_; }

    bool close();
    void discard(); // closes, and leaves the old file
    int error() const { return error_; }

private:
    bool openBeside(const struct ::stat* old);
    bool fail(int error);
    bool flush();
    bool moveTo(std::uint64_t position);
    bool writeThrough(const char* data, std::size_t bytes);

    int descriptor_ = -1;
    int error_ = 0;
    std::string target_;    // with all links followed
    std::string temporary_; // beside it; empty when the target is written directly
    std::unique_ptr<char[]> buffer_;
    std::size_t used_ = 0, place_ = 0; // how much of the buffer is used, and where the next byte goes
    std::uint64_t position_ = 0;       // where the buffer's start belongs in the file
    std::uint64_t end_ = 0;            // where the bytes end that have left the buffer
};

}
