// Opens the drawings of a job, one at a time. Logs a warning if a drawing has been saved since earlier sheets were
// plotted from it. The destructor closes the opened drawings and makes the user's document current again.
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
    void warnIfChanged(const ZqApDocument& document);

    JobLog& log_;
    ZqApDocument* const before_;
    const ValueOverride<bool> activation_;
    ZqArray<ZqApDocument*> opened_; // more than one only when the host would not close the others
    ZqArray<ZqApDocument*> upToDate_;
    std::map<ZqString, ZqFileState> states_; // the state of each file when it was last read
};

}
