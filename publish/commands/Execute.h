// The functions that start a publish job. Other modules can also find the extern "C" functions by name, in the service
// "CvanPublish".
#pragma once

#include "host/api/PlotEngine.h"
#include "host/api/PublishList.h"

extern "C" {

// Publishes a list, after asking the user for missing inputs. If `device` is not null, it replaces the sheets' own.
// The progress is only shown if `plainProxyRun` is set.
void zqplPublishExecute(ZqPlDSDData list, std::shared_ptr<ZqPlPlotConfig> device, bool plainProxyRun);

// Publishes a list file. Returns a ZqPublishJobResult, which is zqNothingPublished if the job could not start.
int publishDSD(ZqText path, ZqPlPlotProgressDialog* progress);
}

// Sets setupType and orgSheetPath of all sheets: where their plot settings come from, and the drawings the user knows.
void setSetupTypeAndPath(ZqPlDSDData& list);

namespace publish {

// Implements -PUBLISH and publishDSD. With `fromExport`, it neither checks the output folder nor copies drawings with
// unsaved changes.
int publishListFile(ZqText path, ZqPlPlotProgressDialog* progress, bool fromExport);

}
