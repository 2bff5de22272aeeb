// A file of the host's own that is gone with its owner.
#pragma once

#include "host/api/Paths.h"

namespace host {

struct TemporaryFile {
    const std::string path; // new; the file is not made

    explicit TemporaryFile(ZqText extension) : path(zqNativePath(zqTempFileName(u"plot", extension))) {}
    ~TemporaryFile()
    {
        std::error_code none;
        std::filesystem::remove(path, none);
    }
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;
};

}
