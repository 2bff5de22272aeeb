// Services that other modules can add to publishing. None of these modules is part of the project. Each registers its
// service in its entry point and exports the functions that are declared here. Publishing finds the functions by name,
// and works without those that are missing.
#pragma once

#include "host/api/PublishList.h"

extern "C" {

// The service "ZqSheetSetService" of libzqsheetset.so updates a sheet set before a job, and cleans up after the job.
void PrepareToPublish(ZqPlDSDData& list);
void CleanupPublish();

// The service "BGPLOT" of libzqbgplot.so publishes in the background.
bool zqbgPackageAndRun(ZqPlDSDData& list); // false if it does not take this list

// Called in the background process for each sheet that is published, and for each file that is finished.
void zqbgCurrentSheetInfo(const ZqPlDSDEntry& sheet, int number, int count);
void zqbgQVXOutput(ZqText path);

// The service can store data in the current drawing. The first function is called before a copy of the drawing is saved
// for a job, the second when the job has opened that copy.
ZqStatus zqbgCreateBGPlotDict();
ZqStatus zqbgApplyBGPlotDict();

// The service "CvanPltStamp" of libzqplotstamp.so stamps plots. The path of its settings is empty if it needs none.
bool GetPlotStampOn();
void SetPlotStampOn(bool on);
void GetPlotStampSettingsPath(ZqString& path);
void runPltStampDialogCommand();                       // lets the user change the settings
void SetPlotStampDrawingName(const ZqString* drawing); // null: none
}
