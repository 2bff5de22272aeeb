// Opens the drawings that a job plots, one at a time. Afterwards the user's documents are as they were.
#pragma once

#include "host/api/Document.h"
#include "publish/base/Scope.h"

namespace publish {

class JobDocuments {
public:
    JobDocuments();
    ~JobDocuments();
    JobDocuments(const JobDocuments&) = delete;
    JobDocuments& operator=(const JobDocuments&) = delete;

    ZqApDocument* open(ZqText path); // makes it the current document; null when it cannot be opened

private:
    void closeOpened();
    bool bringUpToDate(ZqApDocument& document);

    ZqApDocument* const before_;
    const ValueOverride<bool> activation_;
    ZqArray<ZqApDocument*> opened_; // more than one only when the host would not close the others
    ZqArray<ZqApDocument*> upToDate_;
};

}
