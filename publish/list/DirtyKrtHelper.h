// Saves temporary copies of open drawings with unsaved changes, and redirects publish lists to them. A background
// process needs the copies, because it can only read files. Drawings with contents that no file can hold are not
// copied; a job in this process publishes them from memory. The copies are deleted with this object.
#pragma once

#include "host/api/Document.h"
#include "host/api/PublishList.h"

class DirtyKrtHelper {
public:
    // A drawing to publish. `copy` is empty if the drawing was not copied.
    struct Drawing {
        ZqString original;
        ZqString copy;
    };

    DirtyKrtHelper() = default; // copies nothing yet
    DirtyKrtHelper(ZqApDocument* document, bool allDocuments);
    ~DirtyKrtHelper();
    DirtyKrtHelper(const DirtyKrtHelper&) = delete;
    DirtyKrtHelper& operator=(const DirtyKrtHelper&) = delete;

    // False if a drawing could not be copied; the user has been told. Don't publish then, because a background process
    // would miss the unsaved changes.
    bool isComplete = true;
    ZqArray<Drawing> drawings;
    bool skipFieldEvaluation = true; // false: the destructor updates the fields of the open drawing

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
