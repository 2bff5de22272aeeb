// The module that plots in the background, if there is one, and the sheet that is being published.
#pragma once

#include "host/api/Document.h"
#include "host/api/PublishList.h"

bool zqbgDenyPlotLock(CWnd* parent); // true: a background plot is running, and the user has been told

// The drawing of the sheet that is being published. False outside a job.
bool ZqPlGetCurrentPublishedSheetPath(ZqString& path);

namespace publish {

void setCurrentPublishedSheet(const ZqPlDSDEntry& entry, int number, int count, bool preview);
void noPublishedSheet();

bool publishInBackground(ZqPlDSDData& list); // false: nobody took the list
void tellBackgroundOfFile(ZqText path);

// Notes for the module lie in the drawing: made before a copy is saved, applied when a job opens one.
void createBackgroundDictionary();
void applyBackgroundDictionary();

}
