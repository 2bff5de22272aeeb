#include "publish/commands/Execute.h"
#include "host/api/PlotServices.h"
#include "publish/base/Files.h"
#include "publish/base/Lifetime.h"
#include "publish/base/RegistryPaths.h"
#include "publish/commands/Commands.h"
#include "publish/commands/Guard.h"
#include "publish/commands/Inputs.h"
#include "publish/job/Collation.h"
#include "publish/job/JobStatus.h"
#include "publish/job/ProxyPlotter.h"
#include "publish/list/DirtyKrtHelper.h"
#include "publish/list/FolioNames.h"
#include "publish/services/BackgroundPlot.h"
#include "publish/services/PlotStamp.h"

namespace publish {
namespace {

constexpr char16_t helpTopic[] = u"publish_cli";

struct LastList {
    ZqString path;
};

// The output file or folder that the list specifies. Can be empty.
const ZqString& target(const ZqPlDSDData& list)
{
    return IsMultiSheetDSD(list) ? list.destinationName : list.projectPath;
}

bool prepareOutput(ZqPlDSDData& list)
{
    const ZqString& output = target(list);
    const ZqString folder = IsMultiSheetDSD(list) ? output.substr(0, output.rfind(u'/') + 1) : output;
    if (folder.empty() && IsMultiSheetDSD(list)) return refuse(zqMsg::listWithoutFolder);
    if (!folder.empty() && !IsUrl(folder) && !isFolder(folder)) return refuse(zqMsg::noSuchFolder, folder);

    if (!IsMultiSheetDSD(list) && !plotsToDevices(list) && folder.empty()) GetProjectPathInRegistry(list.projectPath);
    return true;
}

unsigned resultText(ZqPublishJobResult result)
{
    switch (result) {
    case zqPublishedWithWarnings:
        return zqMsg::publishedWithWarnings;
    case zqPublishedWithErrors:
        return zqMsg::publishedWithErrors;
    case zqPublishedWithErrorsAndWarnings:
        return zqMsg::publishedWithBoth;
    case zqNothingPublished:
        return zqMsg::notPublished;
    default:
        return zqMsg::published;
    }
}

ZqPublishJobResult runJob(ZqPlDSDData& list, ZqText path, ZqPlPlotProgressDialog* progress)
{
    ZqPublishJobResult result = zqNothingPublished;
    const ScopeExit notify([&result] { notifyJobEnd(result); });
    const PlotStampOverride stamp(list);
    Job job(list);
    result = ZqPublishProxyPlotter().plotIt(job.data, false, 0, progress);
    const ZqString& place = job.data.place.empty() ? target(list) : job.data.place;
    print(resultText(result), place.empty() ? path : place);
    return result;
}

}

int publishListFile(ZqText path, ZqPlPlotProgressDialog* progress, bool fromExport)
{
    const TemporaryResourceOverride texts;
    ZqPlDSDData list;
    if (list.readDSD(path) != zqOk) return zqNothingPublished;
    if (!fromExport && !prepareOutput(list)) return zqNothingPublished;
    if (!promptForPassword(list)) return zqNothingPublished;

    DirtyKrtHelper copies;
    if (!fromExport && isCurrentDrawingInList(list)) {
        copies.saveCurrentDocument(zqDocManagerPtr()->currentDocument());
        if (!copies.isComplete) return zqNothingPublished;
        copies.redirectEntries(list);
    }
    notifyJobStart(list.isHomogeneous || IsMultiSheetDSD(list));
    ZqValue profile;
    if (zqedGetVar(u"CPROFILE", profile) == zqNormal) list.brixProfile = std::get<ZqString>(profile);
    if (list.logFilePath.empty()) list.logFilePath = ZqPlGetHostAppServices()->generateLogFileName();
    if (fromExport || !zqbgAllowBGPlot) return runJob(list, path, progress);
    if (!publishInBackground(list)) notifyJobEnd(zqNothingPublished);
    return zqNothingPublished;
}

void cmdPublishCli()
{
    const PublishGuard guard;
    if (!guard.tookEffect || zqbgDenyPlotLock(nullptr)) return;
    const HelpOn<helpTopic> help;
    const ModuleResources resources;
    ZqString& path = singleton<LastList>().path;
    if (promptForListFile(path)) publishListFile(path, nullptr, false);
}

}

using namespace publish;

void setSetupTypeAndPath(ZqPlDSDData& list)
{
    for (ZqPlDSDEntry& entry : list.entries) {
        if (entry.setupType == entry.forExport) continue;
        // orgSheetPath is the drawing that the user knows, not the temporary copy that is published.
        if (!isTemporaryCopy(entry.krtName) || entry.orgSheetPath.empty()) entry.orgSheetPath = entry.krtName;
        const ZqString& source = entry.NPSSourceKRT;
        const bool isOwn = isSameFile(source, entry.krtName) || isSameFile(source, entry.orgSheetPath);
        if (source.empty())
            entry.setupType = entry.NPS.empty() ? entry.ofLayout : entry.ofDrawing;
        else
            entry.setupType = isOwn || entry.NPS.empty() ? entry.ofDrawing : entry.ofOtherDrawing;
    }
}

extern "C" void zqplPublishExecute(ZqPlDSDData list, std::shared_ptr<ZqPlPlotConfig> device, bool plainProxyRun)
{
    if (zqbgDenyPlotLock(nullptr)) return;
    const PublishGuard guard;
    if (!guard.tookEffect) return;
    const ModuleResources resources;
    const TemporaryResourceOverride texts;
    setSetupTypeAndPath(list);
    // applyPublishCollate may turn a list for devices into one for a file. Users don't expect a question for its name.
    if (plotsToDevices(list)) list.promptForQvxName = false;
    applyPublishCollate(list, device != nullptr);
    Job job(list);
    job.data.overridePlotConfig = std::move(device);
    if (!promptForInputs(list)) return;
    const PlotStampOverride stamp(list);
    BgPackagingAndPublish(list, job.data, plainProxyRun);
    if (zqbgAllowBGPlot) ZqPlGetHostAppServices()->showBgPlotInProgressDlg(nullptr);
}

extern "C" int publishDSD(ZqText path, ZqPlPlotProgressDialog* progress)
{
    const PublishGuard guard;
    if (!guard.tookEffect) return zqNothingPublished;
    const HelpOn<helpTopic> help;
    const ModuleResources resources;
    return publishListFile(path, progress, true);
}
