// Publishing reads drawings from their files. Those that are open with unsaved changes are therefore copied first, and
// lists pointed at the copies, unless modules have added what no file can hold. The copies go with the object.
#pragma once

#include "host/api/Document.h"
#include "host/api/PublishList.h"

class DirtyKrtHelper {
public:
    // A drawing that is to be published. One without unsaved changes has no copy.
    struct Drawing {
        ZqString original;
        ZqString copy;
    };

    DirtyKrtHelper() = default; // copies nothing yet
    DirtyKrtHelper(ZqApDocument* document, bool allDocuments);
    ~DirtyKrtHelper();
    DirtyKrtHelper(const DirtyKrtHelper&) = delete;
    DirtyKrtHelper& operator=(const DirtyKrtHelper&) = delete;

    // False once a copy has failed, which the user has heard of. Without it, what the file holds would be published in
    // the place of what the user sees.
    bool isComplete = true;
    ZqArray<Drawing> drawings;
    bool skipFieldEvaluation = true; // else the current drawing's fields are brought up to date at the end

    ZqStatus saveCurrentDocument(ZqApDocument* document);
    ZqStatus saveAllModified();

    void redirectEntries(ZqPlDSDData& list) const;

private:
    ZqStatus copy(ZqApDocument& document, const ZqString& name);
    void removeCopies();

    ZqString folder_;
    ZqDbDatabase* database_ = nullptr;
};

// Writes a copy that can be plotted from any folder. The drawing itself stays as it is.
ZqStatus zqdbDatabaseWblockToTemp(ZqDbDatabase* drawing, ZqText path);

namespace publish {

bool readDrawing(ZqDbDatabase& drawing, ZqText path);

bool isDrawingModified(const ZqDbDatabase* drawing); // null: the current one
bool isCurrentDrawingInList(const ZqPlDSDData& list);
bool isTemporaryCopy(ZqText path);

}
