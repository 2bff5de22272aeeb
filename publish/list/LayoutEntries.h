// Turns layouts of a drawing into entries of a publish list.
#pragma once

#include "host/api/Database.h"
#include "host/api/PublishList.h"

namespace publish {

enum LayoutFlags {
    currentLayoutOnly = 1,
    modelLayout = 2,
    paperLayouts = 4,
    exportSettings = 8, // the entries use the export settings instead of a page setup
    selectedTabsOnly = 16,
    uninitializedToo = 32, // also paper layouts that have no paper size yet
};

// Appends the layouts in the order of their tabs. The flags are a combination of LayoutFlags.
void buildLayoutEntries(ZqDbDatabase& drawing, ZqArray<ZqPlDSDEntry>& entries, int flags);

// Tells the user which layouts were left out because they have no paper size. With `countsAsFailure`, zqhost also ends
// with status 1, unless these layouts are empty.
void reportLayoutsWithoutPaper(const ZqDbDatabase& drawing, bool countsAsFailure = true);

// Points the entries at a temporary copy of their drawing.
void setEntriesForTempDrawing(ZqArray<ZqPlDSDEntry>& entries, ZqText drawing, ZqText copy);

}
