// Keeps other hosts from a file or a folder as long as it lives. All who want to replace something that others may
// replace, too, lock it first and then look whether it is still what they know.
#pragma once

#include <filesystem>

namespace host {

class FileLock {
public:
    // Waits some seconds for the others, and throws a std::runtime_error when they keep it. What cannot be locked is not.
    explicit FileLock(const std::filesystem::path& path);
    ~FileLock();
    FileLock(const FileLock&) = delete;
    FileLock& operator=(const FileLock&) = delete;

private:
    const int file_;
};

}
