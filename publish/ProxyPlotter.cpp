#include "publish/ProxyPlotter.h"
#include "publish/BackgroundPlot.h"
#include "publish/FolioNames.h"
#include "publish/Inputs.h"
#include "publish/JobPlotter.h"
#include "publish/JobStatus.h"
#include "publish/PlotEngine.h"
#include "publish/Scope.h"

using namespace publish;

ZqPublishJobResult ZqPublishProxyPlotter::plotIt(
    ZqPublishJobData& data, bool preview, int firstSheet, ZqPlPlotProgressDialog* progress)
{
    ZqPublishJobResult result = zqNothingPublished;
    auto run = [&] { result = ZqPublishJobPlotter(progress).plotIt(&data, preview, firstSheet); };
    zqDocManagerPtr()->executeInApplicationContext(
        [](void* function) { (*static_cast<decltype(run)*>(function))(); }, &run);
    return result;
}

void BgPackagingAndPublish(ZqPlDSDData list, ZqPublishJobData data, bool plainProxyRun)
{
    applyPublishCollate(list);
    notifyJobStart(list.isHomogeneous || IsMultiSheetDSD(list) || list.entries.size() == 1);
    if (zqbgAllowBGPlot) {
        if (!publishInBackground(list)) notifyJobEnd(zqNothingPublished);
        return;
    }
    ZqPublishJobResult result = zqNothingPublished;
    const AtExit tell([&result] { notifyJobEnd(result); });
    if (list.logFilePath.empty()) list.logFilePath = ZqPlGetHostAppServices()->generateLogFileName();
    data.jobData = &list;
    HiddenPlotProgress hidden;
    result = ZqPublishProxyPlotter().plotIt(data, false, 0, plainProxyRun ? nullptr : &hidden);
}
