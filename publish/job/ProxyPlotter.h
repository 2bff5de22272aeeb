// Runs publish jobs in the application context. Can be called from any context.
#pragma once

#include "host/api/PlotEngine.h"
#include "publish/job/JobData.h"

class ZqPublishProxyPlotter {
public:
    ZqPublishJobResult plotIt(ZqPublishJobData& data, bool preview, int firstSheet, ZqPlPlotProgressDialog* progress);
};

// Runs a job, including the messages at its start and end. Uses the background if the host supports it. The job
// publishes `list`; the list that `data` points to is ignored. The progress is only shown if `plainProxyRun` is set.
void BgPackagingAndPublish(ZqPlDSDData list, ZqPublishJobData data, bool plainProxyRun);
