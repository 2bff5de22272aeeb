#include "publish/job/JobPlotter.h"
#include "export3d/App.h"
#include "host/api/Editor.h"
#include "host/api/PublishServices.h"
#include "publish/base/Texts.h"
#include "publish/job/FinishJob.h"
#include "publish/job/SheetPlotter.h"
#include "publish/options/Precisions.h"
#include "publish/reactors/Metadata.h"
#include "publish/services/BackgroundPlot.h"
#include "publish/services/Linker.h"
#include "publish/services/PlotStamp.h"

#include <algorithm>
#include <utility>

using namespace publish;

namespace {

// Lets the module for sheet sets, if there is one, update the set before the job and clean up after it.
class SheetSet {
public:
    explicit SheetSet(ZqPlDSDData& list)
    {
        if (plotsToDevices(list) || !list.isSheetSet) return;
        if (!zqrxServiceIsRegistered(service)) zqrxLoadModule(u"libzqsheetset.so", false, true);
        const auto prepare = findFunction<decltype(PrepareToPublish)>(service, u"PrepareToPublish");
        if (!prepare) return;
        prepare(list);
        isPrepared_ = true;
    }
    ~SheetSet()
    {
        const auto cleanUp = isPrepared_ ? findFunction<decltype(CleanupPublish)>(service, u"CleanupPublish") : nullptr;
        if (cleanUp) callAtEnd(cleanUp);
    }
    SheetSet(const SheetSet&) = delete;
    SheetSet& operator=(const SheetSet&) = delete;

private:
    static constexpr ZqText service = u"ZqSheetSetService";

    bool isPrepared_ = false;
};

ZqStatus newEngine(const JobRun& job, int sheet, std::unique_ptr<ZqPlPlotEngine>& engine)
{
    if (!job.isPreview) return ZqPlPlotFactory::createPublishEngine(engine);
    const int last = int(job.entries.size()) - 1;
    const int navigation =
        (last > 0 && sheet < last ? zqPreviewHasNext : 0) | (last > 0 && sheet > 0 ? zqPreviewHasPrevious : 0);
    return ZqPlPlotFactory::createPreviewEngine(engine, navigation);
}

// If the sheets go into one file, or to devices with the same page setup, the job does not start unless all of them can
// be plotted, and stops at the first sheet that fails. The sheets before it are still delivered.
void settleCollation(JobRun& job)
{
    const bool isShared = job.toDevices ? job.list.isHomogeneous : IsMultiSheetDSD(job.list);
    job.stopsAtFailure = !job.isPreview && job.entries.size() > 1 && isShared;
    job.oneDocument = job.stopsAtFailure && (!job.toDevices || intVariable(u"PUBLISHCOLLATE") == 1);
}

// Removes sheets that cannot be part of the output: 3D models in PDF files, and layouts that were never set up. They
// are reported, but do not count as missing, so the result can still replace an existing file.
void removeUnsupportedSheets(JobRun& job)
{
    const bool takesModels = job.toDevices || makesPackages(job.list); // for devices, the validator rejects them
    std::erase_if(job.entries, [&](const ZqPlDSDEntry& entry) {
        const bool isModel = entry.has3dQvxSetup && !takesModels;
        const bool isUninitialized = !job.list.acceptUninitialized &&
            job.data.publishSheetValidator->doLayoutValidationOnly(entry) ==
                ZqPublishSheetValidator::uninitializedLayout;
        if (!isModel && !isUninitialized) return false;
        job.log.sheet(job.list, entry);
        if (!isModel) {
            job.log.warning(zqMsg::layoutLeftOut);
            zqedReportIncompleteResult();
            return true;
        }
        job.log.error(zqMsg::modelInPdf);
        job.log.endSheet(zqLogOnError);
        return true;
    });
}

// Loads the device that the list specifies for all sheets. Returns false if the job must not run because the file of
// the device is missing: the sheets would go to their own devices instead. This is only acceptable for
// oneOffDeviceFile, because that file is deleted when the host ends.
bool findDevice(JobRun& job)
{
    const ZqString& file = job.list.tempQVXKPCPath;
    if (job.device || file.empty()) return true;
    job.device = zqplPlotConfigManagerPtr()->load(file);
    if (job.device) return true;
    if (job.toDevices && !file.ends_with(oneOffDeviceFile)) return false;
    job.log.warning(zqMsg::noConfiguration, file);
    return true;
}

ZqArray<ZqPublishJobPlotter::SheetInfo> describeSheets(const JobRun& job)
{
    ZqArray<ZqPublishJobPlotter::SheetInfo> sheets;
    for (const ZqPlDSDEntry& entry : job.entries) {
        if (!job.isPlottable(entry)) continue;
        const auto* const drawing = job.data.publishKrtInfo->getDrawingInfo(entry.krtName);
        const bool isModel = drawing && std::ranges::any_of(drawing->layouts, [&entry](const auto& layout) {
            return layout.isModel && zqStricmp(layout.name, entry.layout) == 0;
        });
        sheets.push_back({entry.title, entry.layout, entry.krtName, isModel});
    }
    return sheets;
}

// Returns whether all sheets can be plotted. Logs the problems of those that cannot.
bool canPublishAll(const JobRun& job)
{
    bool all = true;
    for (const ZqPlDSDEntry& entry : job.entries) {
        if (job.isPlottable(entry)) continue;
        all = false;
        job.log.sheet(job.list, entry);
        job.logProblems(entry);
        job.log.endSheet(zqLogOnError);
    }
    return all;
}

// Names the file for all sheets if the list does not, and gives it the extension of the list's format.
void completeDestination(const JobRun& job)
{
    if (IsMultiSheetDSD(job.list) && !job.isPreview) UseFirstSheetKrtForQvx(job.list);
    FixDestinationExtension(job.list);
}

void clearJobInfo()
{
    CZq3dPublishApp::instance().SetCurrentJobPlotter(nullptr);
    if (ZqPublishReactorManager* const reactors = ZqPublishGetReactorMgr()) {
        reactors->reactorInfo.globalMetadata = nullptr;
        reactors->aggregationInfo.globalMetadata = nullptr;
        reactors->beginJobInfo = {};
        reactors->sheetInfo = {};
        reactors->isPublishing = false;
    }
    if (ZqBookmarkReactorManager* const bookmarks = ZqBookmarkGetReactorMgr())
        bookmarks->bookmarkReactorInfo.globalMetadata = nullptr;
}

}

ZqString ZqPublishJobPlotter::msRequiredCloudLogFileName;

ZqPublishJobPlotter::ZqPublishJobPlotter(ZqPlPlotProgressDialog* progress)
    : progress_(progress),
      log_(msRequiredCloudLogFileName)
{
}

ZqPublishJobPlotter::~ZqPublishJobPlotter() = default;

ZqPublishJobResult ZqPublishJobPlotter::plotIt(ZqPublishJobData* data, bool preview, int previewIndex)
{
    if (!data || !data->jobData) return zqNothingPublished;
    ZqPublishReactorManager* const reactors = ZqPublishGetReactorMgr();
    if (reactors && std::exchange(reactors->isPublishing, true)) { // called by a reactor during a job
        publish::refuse(zqMsg::alreadyPublishing);
        return zqNothingPublished;
    }
    const ScopeExit clearJob(clearJobInfo);
    const VariableOverride wholeDrawings(u"OPENPARTIAL", 0);
    zqDocManagerPtr()->pushHostResources();
    const ScopeExit popResources([] { zqDocManagerPtr()->popResources(); });
    const ScopeExit clearSheet(clearCurrentPublishedSheet);
    if (!preview) data->publishKrtInfo->jobPlotterSubsetOnly = true;
    jobData = data->jobData;
    isRepublishing = jobData->republish;
    log_.startJob(*jobData, data->quietMode);
    JobRun job(*this, *data, log_, progress_, preview);
    jobResult result = zqNothingPublished;
    const auto failure = failureOf([&] { result = run(job, previewIndex); });
    if (!failure) return result;
    log_.isPublished = job.hasFile || !job.plottedDevices.empty(); // plots may have been delivered before the error
    return refuse(zqMsg::plottingFailed, *failure);
}

ZqPublishJobResult ZqPublishJobPlotter::refuse(unsigned reason, ZqText detail)
{
    log_.error(reason, detail);
    return endFailedJob();
}

ZqPublishJobResult ZqPublishJobPlotter::endFailedJob()
{
    log_.notifyFailure();
    return log_.finish();
}

ZqPublishJobResult ZqPublishJobPlotter::run(JobRun& job, int previewIndex)
{
    if (!job.toDevices && !formatOfFiles(job.list)) return refuse(zqMsg::unknownOutput, numberText(job.list.sheetType));
    if (!findPrecision(job.list)) return refuse(zqMsg::noSuchPrecision, job.list.currentPrecision);
    if (!findDevice(job)) return refuse(zqMsg::noConfiguration, job.list.tempQVXKPCPath);
    if (job.list.plotStampOn && !PlotStampHelper::LoadPlotStampZqm()) log_.warning(zqMsg::noPlotStamps);
    removeUnsupportedSheets(job);
    if (job.entries.empty()) return refuse(zqMsg::noSheets);
    std::unique_ptr<ZqPlPlotEngine> engine;
    if (newEngine(job, previewIndex, engine) != zqOk) return refuse(zqMsg::plottingFailed);
    completeDestination(job);

    job.embedsList = !isRepublishing;
    if (isRepublishing) job.republishList.emplace(log_, job.list, u"dsd for markup republish.dsd");
    const SheetSet sheetSet(job.list);
    if (!notifyBegin(job)) return refuse(zqMsg::hostPartMissing);
    job.package.open(job.list);
    if (makesPackages(job.list) && !job.package.makesPackages())
        return refuse(zqMsg::noConfiguration, zqplGetQvxConfigName(job.list));
    if (makesPackages(job.list) && job.lacksPassword() && !job.isPreview) return refuse(zqMsg::noPassword);
    settleCollation(job);
    sheetInfo = describeSheets(job);
    if (job.stopsAtFailure && !canPublishAll(job)) {
        log_.reportInvalidSheet();
        return endFailedJob();
    }
    plotSheets(job, std::move(engine), previewIndex);
    return finishJob(job);
}

// Notifies the reactors that the job begins. They may change the list, even its format. Returns false if a part of the
// host is missing.
bool ZqPublishJobPlotter::notifyBegin(JobRun& job)
{
    log_.reactors = ZqPublishGetReactorMgr();
    ZqBookmarkReactorManager* const bookmarks = ZqBookmarkGetReactorMgr();
    if (!log_.reactors || !bookmarks || !folioReactorMgr()) return false;
    ZqPublishReactorManager& reactors = *log_.reactors;
    const auto describeOutput = [&] {
        globalMetadata_.password = job.list.password;
        reactors.reactorInfo = {&globalMetadata_, job.list.destinationName, {}, IsMultiSheetDSD(job.list)};
    };
    describeOutput();
    reactors.aggregationInfo.globalMetadata = &globalMetadata_;
    bookmarks->bookmarkReactorInfo.globalMetadata = &globalMetadata_;
    reactors.beginJobInfo.dsdData = &job.list;
    reactors.beginJobInfo.jobWillPublishInBackground = zqedIsInBackgroundMode();
    reactors.beginJobInfo.plotLogger = log_.logger();
    reactors.sheetInfo = {&job.entries.front(), log_.logger()};
    if (job.isPreview) return true;
    reactors.SendAboutToBeginPublishingNotification();
    job.toDevices = plotsToDevices(job.list);
    completeDestination(job);
    describeOutput();
    CZq3dPublishApp::instance().SetCurrentJobPlotter(this);
    return true;
}

void ZqPublishJobPlotter::plotSheets(JobRun& job, std::unique_ptr<ZqPlPlotEngine> engine, int previewIndex)
{
    bool& packageJob = zqplPlotConfigManagerPtr()->packageJob;
    bool& publishing = ZqPlGetHostAppServices()->internalServices()->publishing;
    const ValueOverride forPackage(packageJob, packageJob || !job.toDevices);
    const ValueOverride forPublishing(publishing, publishing || !job.toDevices);
    job.package.protectWith(job.list.password);
    SheetPlotter plotter(job, std::move(engine));
    for (size_t i = 0; i < job.entries.size(); ++i) {
        if (job.isPreview && int(i) != previewIndex) continue;
        ZqPlDSDEntry& entry = job.entries[i];
        const SheetPlotter::Outcome outcome = plotter.plot(entry);
        if (outcome == SheetPlotter::plotted) {
            log_.endSheet(zqLogDone);
            continue;
        }
        entry.plotStatus = 2;
        if (outcome != SheetPlotter::failed) log_.error(zqMsg::cancelled);
        log_.endSheet(outcome == SheetPlotter::failed ? zqLogOnError : zqLogCanceled);
        job.isStopped = outcome == SheetPlotter::jobCancelled;
        if (job.isStopped || (outcome == SheetPlotter::failed && job.stopsAtFailure)) break;
    }
    plotter.finishDocument();
}
