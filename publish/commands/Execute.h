// The ways into a publish job. The plain names can be found through the service "CvanPublish".
#pragma once

#include "host/api/PlotEngine.h"
#include "host/api/PublishList.h"

extern "C" {

// Publishes a list, after asking for what it leaves open. The device, if given, takes the place of the sheets' own.
void zqplPublishExecute(ZqPlDSDData list, std::shared_ptr<ZqPlPlotConfig> device, bool plainProxyRun);

// Publishes a list file. Answers the job's result, and 4 when it was refused.
int publishDSD(ZqText path, ZqPlPlotProgressDialog* progress);
}

// Works out where the plot settings of each sheet come from, and which drawing the user knows it by.
void setSetupTypeAndPath(ZqPlDSDData& list);

namespace publish {

// The road of -PUBLISH and publishDSD. Called from the latter, it neither looks for folders nor copies drawings.
int publishListFile(ZqText path, ZqPlPlotProgressDialog* progress, bool fromExport);

}
