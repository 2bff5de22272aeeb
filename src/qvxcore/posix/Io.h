// Helpers for system calls: they complete partial reads and writes, and describe errors.
#pragma once

#include "qvxcore/Exception.h"
#include "qvxcore/FileDescriptor.h"

#include <cstddef>
#include <string>
#include <sys/types.h>

namespace QVXCore {

// Reads until it has all bytes or the file ends. Returns the number of bytes read, or -1.
ssize_t readAll(int descriptor, void* buffer, std::size_t bytes);
// Writes all bytes. Returns false on failure and sets errno. If a signal interrupts a write that has to wait, the write
// continues, unless `isCancelled` returns true.
bool writeAll(int descriptor, const void* data, std::size_t bytes, bool (*isCancelled)() = nullptr);
// The system opens folders for reading like files. If this is one, sets errno to EISDIR and returns true.
bool isFolder(int descriptor);

// Describes the current errno for an exception about this file.
QVXCause causeOf(const QVXFile& file);

}
