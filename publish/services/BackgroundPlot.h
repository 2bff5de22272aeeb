// Calls the module that plots in the background, if there is one, and keeps track of the sheet that is being published.
#pragma once

#include "host/api/Document.h"
#include "host/api/PublishList.h"

bool zqbgDenyPlotLock(CWnd* parent); // true: a background plot is running, and the user has been told

// The drawing of the sheet that is being published. False outside a job.
bool ZqPlGetCurrentPublishedSheetPath(ZqString& path);

namespace publish {

void setCurrentPublishedSheet(const ZqPlDSDEntry& entry, int number, int count, bool preview);
void clearCurrentPublishedSheet();

bool publishInBackground(ZqPlDSDData& list); // false if there is no such module or it refused the list
void notifyBackgroundOfFile(ZqText path);

// The module can store data for the background job in a drawing. It creates the data before a copy of the drawing is
// saved, and applies it when a job opens the copy.
void createBackgroundDictionary();
void applyBackgroundDictionary();

}
