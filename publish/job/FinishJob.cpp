#include "publish/job/FinishJob.h"
#include "host/api/Editor.h"
#include "host/api/Paths.h"
#include "publish/base/Files.h"
#include "publish/base/Texts.h"
#include "publish/job/EmbeddedList.h"
#include "publish/job/JobStatus.h"
#include "publish/reactors/Metadata.h"
#include "publish/services/Linker.h"
#include "qvxcore/Exception.h"
#include "qvxcore/SavedFile.h"
#include "qvxcore/SharedFile.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fstream>
#include <unistd.h>

namespace publish {
namespace {

std::unique_ptr<QVXToolkit::QVXResource> makeResource(const ZqQXRResource& from)
{
    using namespace QVXCore;
    CKqUiPathname path;
    path.Parse(from.path);
    auto resource = std::make_unique<QVXToolkit::QVXResource>(
        QVXString(path.GetBasename()), QVXString(from.role), QVXString(from.mimeType), QVXString());
    resource->setInputStream(new LazyFileStream(QVXFile(QVXString(from.path))), 0);
    return resource;
}

std::unique_ptr<QVXToolkit::QVXBookmark> makeBookmark(const ZqQXRBookmark& from)
{
    auto bookmark =
        std::make_unique<QVXToolkit::QVXBookmark>(QVXCore::QVXString(from.name), QVXCore::QVXString(from.href));
    for (const ZqQXRBookmark& child : from.children)
        bookmark->children.push_back(makeBookmark(child));
    return bookmark;
}

QVXGlobalSectionMetadata describe(const ZqPublishGlobalMetadata& from)
{
    QVXGlobalSectionMetadata metadata;
    for (const ZqQXRProperty& property : from.properties)
        metadata.properties.push_back(folioReactorMgr()->makeProperty(property));
    for (const ZqQXRResource& resource : from.resources)
        metadata.resources.push_back(makeResource(resource));
    if (from.bookmarks) { // they need an unnamed root
        metadata.bookmarks = std::make_unique<QVXToolkit::QVXBookmark>();
        metadata.bookmarks->children.push_back(makeBookmark(*from.bookmarks));
    }
    return metadata;
}

// Returns the global metadata for each package that the job can make.
std::vector<QVXGlobalSectionMetadata> describePackages(const JobRun& job, const ZqString& list)
{
    ZqPublishGlobalMetadata global;
    if (const auto* const given = job.log.reactors->aggregationInfo.globalMetadata) global = *given;
    if (!list.empty()) global.resources.push_back({publishListRole, QVXToolkit::mimes::publishList, list});
    std::erase_if(global.resources, [&job](const ZqQXRResource& resource) {
        if (access(zqNativePath(resource.path).c_str(), R_OK) == 0 && !isFolder(resource.path)) return false;
        job.log.error(zqMsg::unreadableResource, resource.path);
        return true;
    });
    std::vector<QVXGlobalSectionMetadata> metadata;
    for (size_t i = 0; i < (IsMultiSheetDSD(job.list) ? 1 : job.entries.size()); ++i)
        metadata.push_back(describe(global));
    return metadata;
}

// Returns false if the packages must not be written, because their password is missing.
bool writePackages(JobRun& job)
{
    if (!job.package.makesPackages()) return true;
    if (job.list.pwdProtectPublishedQVX && !job.package.isProtected()) {
        job.log.error(zqMsg::noPassword);
        return false;
    }
    std::optional<EmbeddedList> list;
    if (job.embedsList) {
        ZqPlDSDData embedded = job.list;
        embedded.entries = job.entries;
        list.emplace(job.log, std::move(embedded), u"dsd for markup.dsd");
    }
    std::vector<QVXGlobalSectionMetadata> metadata;
    // If a package with several sheets is published again, it only gets the publish list, which the host adds.
    if (!job.plotter.isRepublishing || !IsMultiSheetDSD(job.list))
        metadata = describePackages(job, list ? list->path : ZqString());
    job.package.write(metadata);
    return true;
}

// Lets reactors add bookmarks and other metadata before the output is written.
void beginAggregation(JobRun& job)
{
    ZqPublishReactorManager& reactors = *job.log.reactors;
    reactors.aggregationInfo.destinationName = reactors.reactorInfo.destinationName;
    reactors.aggregationInfo.plotLogger = job.log.logger();
    ZqBookmarkReactorManager& bookmarks = *ZqBookmarkGetReactorMgr();
    bookmarks.bookmarkReactorInfo.SetBookmarks(nullptr);
    if (IsMultiSheetDSD(job.list) && job.list.includeSheetInfo) bookmarks.SendBookmarkNotification();
    reactors.SendBeginAggregation();
}

bool upload(ZqText source, ZqText target, bool mayReplace)
{
    constexpr int toRemote = 4, done = 20000;
    CProxyInet* const inet = CProxyInet::GetProxyInet();
    return inet && inet->TransferFile(target, source, toRemote, mayReplace) == done;
}

// Replaces an existing target only when the copy is complete. Returns 0 or an errno value.
int copy(ZqText source, ZqText target)
{
    std::ifstream in(zqNativePath(source), std::ios::binary);
    if (!in) return EIO;
    QVXCore::SavedFile out;
    out.open(zqNativePath(target));
    char bytes[64 * 1024];
    while (!out.error() && (in.read(bytes, sizeof bytes), in.gcount() > 0))
        out.write(bytes, size_t(in.gcount()));
    if (!out.error() && !in.eof()) return EIO;
    out.close();
    return out.error();
}

// Copies or uploads a finished file to its destination. Returns false and logs the reason if that fails.
bool deliver(JobRun& job, const ZqString& source, const ZqString& target, bool mayReplace = true)
{
    const bool isPdf = zqLower(target).ends_with(extensionOf(ZqPlDSDData::PDF));
    const auto fail = [&job](unsigned reason, ZqText detail) {
        job.log.error(reason, detail);
        return false;
    };
    if (IsUrl(target)) {
        if (!upload(source, target, mayReplace)) return fail(isPdf ? zqMsg::pdfNotSent : zqMsg::fileNotSent, target);
    } else {
        if (!zqIsPlotFile(target, {})) return fail(zqMsg::notAPlotFile, target); // possible if it is a link
        const int error = copy(source, target);
        if (error == EINTR) return fail(zqMsg::cancelled, {}); // the user did not wait for the reader of a pipe
        if (error != 0)
            return fail(isPdf ? zqMsg::pdfNotMoved : zqMsg::fileNotMoved,
                target + u": " + QVXCore::toUtf16(std::strerror(error)));
    }
    notifyOutputFile(target, job.list.viewFile);
    return true;
}

void announceMove(JobRun& job, const ZqString& source, const ZqString& target)
{
    ZqPublishReactorManager& reactors = *job.log.reactors;
    reactors.reactorInfo.temporaryFileName = source;
    reactors.reactorInfo.destinationName = target;
    reactors.SendAboutToMoveFileNotification();
}

void deliverSheets(JobRun& job)
{
    const bool isAnnounced = !job.list.password.empty() || job.package.makesPackages();
    if (isAnnounced) beginAggregation(job);
    try {
        if (!writePackages(job)) return;
    } catch (const QVXCore::QVXException& error) { // the other packages are complete
        job.log.error(zqMsg::fileNotFinished, error.explanation());
    }
    for (const ZqPlDSDEntry& entry : job.entries) {
        if (entry.plotStatus != 0 || entry.tempQvxPath.empty()) continue;
        if (!pathExists(entry.tempQvxPath)) {
            job.log.error(zqMsg::noPublishedFile, entry.finalFilePath);
            continue;
        }
        if (isAnnounced) announceMove(job, entry.tempQvxPath, entry.finalFilePath);
        job.hasFile |= deliver(job, entry.tempQvxPath, entry.finalFilePath);
    }
}

void deliverDocument(JobRun& job)
{
    const ZqString& file = job.package.packagePath;
    beginAggregation(job);
    if (!writePackages(job)) return;
    if (!pathExists(file)) return job.log.error(zqMsg::noPublishedFile);
    job.hasFile |= deliverCombinedFile(job, file, job.list.destinationName);
}

ZqPublishJobResult finishFiles(JobRun& job)
{
    const bool isOneFile = IsMultiSheetDSD(job.list);
    const auto failure = failureOf([&] { isOneFile ? deliverDocument(job) : deliverSheets(job); });
    if (failure) job.log.error(zqMsg::fileNotFinished, *failure);
    job.log.isPublished = job.hasFile;
    if (isOneFile) job.log.announceEnd();
    job.log.notifyEnd();
    return job.log.finish();
}

void logMissingSheets(const JobRun& job)
{
    const ZqString all = numberText(job.entries.size());
    job.log.error(zqMsg::partlyPublished, numberText(job.pages) + u" of " + all + u", in " + job.data.place);
}

ZqPublishJobResult finishPlots(JobRun& job)
{
    if (!job.plots.empty() && !job.isStopped) {
        PlotProgressHelper progress(
            job.data.parent, false, int(job.plots.size()), job.dialog, true, !job.stopsAtFailure);
        job.plottedDevices.merge(DeviceCopies{job.list, job.plots, job.stopsAtFailure, job.log, progress}.send());
    }
    if (!job.plottedDevices.empty()) {
        ZqString& place = job.data.place;
        for (const ZqString& device : job.plottedDevices)
            place += (place.empty() ? u"" : u", ") + device;
        print(zqMsg::sentTo, place);
        if (job.stopsAtFailure && !job.isComplete()) logMissingSheets(job);
    }
    job.log.isPublished = job.hasFile || !job.plottedDevices.empty();
    return job.log.finish();
}

// Adds a number to the name if the file already exists.
ZqString freeName(const ZqString& path)
{
    ZqString name = path;
    for (int number = 2; pathExists(name); ++number)
        name = numbered(path, number);
    return name;
}

}

bool deliverCombinedFile(JobRun& job, const ZqString& source, ZqString target)
{
    const bool isComplete = job.isComplete();
    if (!isComplete) target = freeName(target);
    if (!job.toDevices) announceMove(job, source, target);
    if (!deliver(job, source, target, isComplete)) return false;
    if (isComplete) return true;
    job.data.place = target;
    logMissingSheets(job);
    return true;
}

ZqPublishJobResult finishJob(JobRun& job)
{
    const bool isEnding = zqedIsEnding(); // the host is being shut down; don't deliver an incomplete result
    if (isEnding) {
        if (!job.isStopped) job.log.error(zqMsg::cancelled);
        job.isStopped = job.log.isCancelled = true;
    }
    if (job.isPreview) {
        job.log.isPublished = job.pages > 0 && !isEnding;
        return job.log.finish();
    }
    // Even if the job was cancelled, plots that have already been sent to their devices must be reported.
    const bool hasPlots = job.hasFile || !job.plottedDevices.empty() || !job.plots.empty();
    if (job.toDevices && hasPlots) return finishPlots(job);
    if (!job.toDevices && job.pages > 0 && !job.log.isCancelled) return finishFiles(job);
    job.log.notifyFailure();
    return job.log.finish();
}

}
