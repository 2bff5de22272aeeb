// Work that the system's calls leave to their callers.
#pragma once

#include "qvxcore/Exception.h"
#include "qvxcore/FileDescriptor.h"

#include <cstddef>
#include <string>
#include <sys/types.h>

namespace QVXCore {

// Goes on until all is read or the file ends. Returns the bytes read, or -1.
ssize_t readAll(int descriptor, void* buffer, std::size_t bytes);
// Goes on until all is written, or a signal comes that is to end it. When it fails, errno says why.
bool writeAll(int descriptor, const void* data, std::size_t bytes, bool endsAtSignals = false);
// The system opens folders for reading like files. Then errno says that it is one.
bool isFolder(int descriptor);

// What errno says now, about this file.
QVXCause causeOf(const QVXFile& file);

}
