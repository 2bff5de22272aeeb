// Opens the drawings that a job plots, one at a time, and warns when one is no longer as earlier sheets show it.
// Afterwards the user's documents are as they were.
#pragma once

#include "host/api/Document.h"
#include "host/api/Paths.h"
#include "publish/base/Scope.h"
#include "publish/job/JobLog.h"

#include <map>

namespace publish {

class JobDocuments {
public:
    explicit JobDocuments(JobLog& log);
    ~JobDocuments();
    JobDocuments(const JobDocuments&) = delete;
    JobDocuments& operator=(const JobDocuments&) = delete;

    ZqApDocument* open(ZqText path); // makes it the current document; null when it cannot be opened

private:
    void closeOpened();
    bool bringUpToDate(ZqApDocument& document);
    void compare(const ZqApDocument& document);

    JobLog& log_;
    ZqApDocument* const before_;
    const ValueOverride<bool> activation_;
    ZqArray<ZqApDocument*> opened_; // more than one only when the host would not close the others
    ZqArray<ZqApDocument*> upToDate_;
    std::map<ZqString, ZqFileState> states_; // how each file was when it was read
};

}
