// The file of a publish list that goes into packages, so that they can be published anew. It names the user's drawings,
// never temporary copies, and nothing that holds for one job only. It lies in a private folder, and goes with this.
#pragma once

#include "publish/job/JobLog.h"

#include <filesystem>

namespace publish {

class EmbeddedList {
public:
    // The file's name is what the package calls the list.
    EmbeddedList(JobLog& log, ZqPlDSDData list, ZqText name);
    ~EmbeddedList();
    EmbeddedList(const EmbeddedList&) = delete;
    EmbeddedList& operator=(const EmbeddedList&) = delete;

    ZqString path; // empty when it could not be written, as the log says

private:
    const std::filesystem::path folder_;
    bool isMade_ = false; // by this object
};

}
