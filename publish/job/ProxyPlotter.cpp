#include "publish/job/ProxyPlotter.h"
#include "publish/base/Scope.h"
#include "publish/job/Collation.h"
#include "publish/job/JobPlotter.h"
#include "publish/job/JobStatus.h"
#include "publish/job/PlotEngine.h"
#include "publish/list/FolioNames.h"
#include "publish/services/BackgroundPlot.h"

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
    applyPublishCollate(list, data.overridePlotConfig != nullptr);
    notifyJobStart(list.isHomogeneous || IsMultiSheetDSD(list) || list.entries.size() == 1);
    if (zqbgAllowBGPlot) {
        if (!publishInBackground(list)) notifyJobEnd(zqNothingPublished);
        return;
    }
    ZqPublishJobResult result = zqNothingPublished;
    const ScopeExit notify([&result] { notifyJobEnd(result); });
    if (list.logFilePath.empty()) list.logFilePath = ZqPlGetHostAppServices()->generateLogFileName();
    data.jobData = &list;
    HiddenPlotProgress hidden;
    result = ZqPublishProxyPlotter().plotIt(data, false, 0, plainProxyRun ? nullptr : &hidden);
}
