// Runs jobs in the application context, wherever the caller stands.
#pragma once

#include "host/api/PlotEngine.h"
#include "publish/job/JobData.h"

class ZqPublishProxyPlotter {
public:
    ZqPublishJobResult plotIt(ZqPublishJobData& data, bool preview, int firstSheet, ZqPlPlotProgressDialog* progress);
};

// Runs a job from its first message to the last, in the background if the host can. The data's list is not used: the
// job gets this one. The plain run shows its progress.
void BgPackagingAndPublish(ZqPlDSDData list, ZqPublishJobData data, bool plainProxyRun);
