// Turns layouts of a drawing into entries of a publish list.
#pragma once

#include "host/api/Database.h"
#include "host/api/PublishList.h"

namespace publish {

enum LayoutFlags {
    currentLayoutOnly = 1,
    modelLayout = 2,
    paperLayouts = 4,
    exportSettings = 8, // the entries take what was set for exports, and no page setup
    selectedTabsOnly = 16,
    uninitializedToo = 32,
};

// Appends the layouts in the order of their tabs.
void buildLayoutEntries(ZqDbDatabase& drawing, ZqArray<ZqPlDSDEntry>& entries, int flags);

// Names the sheets that were left out because they have no paper. Where they are missed, zqhost ends with 1.
void tellOfLayoutsWithoutPaper(const ZqDbDatabase& drawing, bool areMissed = true);

// Points the entries at a temporary copy of their drawing.
void setEntriesForTempDrawing(ZqArray<ZqPlDSDEntry>& entries, ZqText drawing, ZqText copy);

}
