// Keeps other hosts from a file or a folder as long as it lives. All who want to replace something that others may
// replace, too, lock it first and then look whether it is still what they know.
#pragma once

#include <filesystem>

namespace host {

class FileLock {
public:
    explicit FileLock(const std::filesystem::path& path); // waits for the others; what cannot be locked is not
    ~FileLock();
    FileLock(const FileLock&) = delete;
    FileLock& operator=(const FileLock&) = delete;

private:
    const int file_;
};

}
