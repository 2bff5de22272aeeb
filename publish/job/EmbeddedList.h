// A temporary file with the publish list that is embedded in packages, so that they can be published again. The list
// names the original drawings instead of temporary copies, and leaves out settings for a single job. The file is
// deleted with this object.
#pragma once

#include "publish/job/JobLog.h"

#include <filesystem>

namespace publish {

class EmbeddedList {
public:
    // `name` becomes the name of the list in the package.
    EmbeddedList(JobLog& log, ZqPlDSDData list, ZqText name);
    ~EmbeddedList();
    EmbeddedList(const EmbeddedList&) = delete;
    EmbeddedList& operator=(const EmbeddedList&) = delete;

    ZqString path; // empty if the file could not be written, which is logged

private:
    const std::filesystem::path folder_;
    bool isFolderCreated_ = false;
};

}
