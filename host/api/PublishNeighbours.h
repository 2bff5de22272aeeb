// Services that modules can bring to publishing. Each module registers its own while it loads, and exports the
// functions that are declared here; publishing finds them by their names, and goes on without those that are missing.
#pragma once

#include "host/api/PublishList.h"

extern "C" {

// "ZqSheetSetService" of libzqsheetset.so brings a sheet set up to date for a job, and is told when that is done.
void PrepareToPublish(ZqPlDSDData& list);
void CleanupPublish();

// "BGPLOT" of libzqbgplot.so publishes in the background. It may refuse a list.
bool zqbgPackageAndRun(ZqPlDSDData& list);
// In the process in the background it hears of each sheet, and of each file that is done.
void zqbgCurrentSheetInfo(const ZqPlDSDEntry& sheet, int number, int count);
void zqbgQVXOutput(ZqText path);
// Notes for it lie in the current drawing: made before a copy is saved, applied when a job opens one.
ZqStatus zqbgCreateBGPlotDict();
ZqStatus zqbgApplyBGPlotDict();

// "CvanPltStamp" of libzqplotstamp.so stamps plots, as its settings say. An empty path: it needs none.
bool GetPlotStampOn();
void SetPlotStampOn(bool on);
void GetPlotStampSettingsPath(ZqString& path);
void runPltStampDialogCommand();                       // the user makes the settings there
void SetPlotStampDrawingName(const ZqString* drawing); // null: none
}
