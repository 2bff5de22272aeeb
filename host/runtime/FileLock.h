// Locks a file or folder against other hosts until the end of the scope. Before you replace a file that others may also
// replace, lock it, and then check whether somebody has changed it.
#pragma once

#include <filesystem>

namespace host {

// Whether the path still leads to this open file or folder. Others may have deleted or replaced it.
bool leadsTo(const std::filesystem::path& path, int file);

class FileLock {
public:
    // Waits some seconds for the lock, and throws a std::runtime_error if another program keeps it or the user cancels.
    // It is no error if the file cannot be locked at all, for instance because it does not exist.
    explicit FileLock(const std::filesystem::path& path);
    ~FileLock();
    FileLock(const FileLock&) = delete;
    FileLock& operator=(const FileLock&) = delete;

    // The locked file, or -1 if it cannot be opened. Read the file only through this descriptor: on SMB shares, any
    // other way fails or ends the lock.
    int descriptor() const { return file_; }

private:
    const int file_;
};

}
