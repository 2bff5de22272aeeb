// A temporary file that is deleted together with this object.
#pragma once

#include "host/api/Paths.h"

namespace host {

struct TemporaryFile {
    const std::string path; // a new name; the file is not created

    explicit TemporaryFile(ZqText extension) : path(zqNativePath(zqTempFileName(u"plot", extension))) {}
    ~TemporaryFile()
    {
        std::error_code ignored;
        std::filesystem::remove(path, ignored);
    }
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;
};

}
