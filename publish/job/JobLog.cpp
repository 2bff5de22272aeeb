#include "publish/job/JobLog.h"
#include "host/api/Editor.h"
#include "host/api/Paths.h"
#include "publish/base/Files.h"
#include "publish/base/Scope.h"
#include "publish/base/Texts.h"
#include "publish/list/DirtyKrtHelper.h"
#include "publish/list/FolioNames.h"
#include "publish/services/Linker.h"
#include "qvxcore/BufferOutputStream.h"
#include "qvxcore/Exception.h"
#include "qvxcore/SavedFile.h"
#include "qvxcore/XMLSerializer.h"

#include <algorithm>
#include <ctime>
#include <utility>

namespace publish {
namespace {

int64_t now() { return std::time(nullptr); }

ZqString jobName(const ZqPlDSDData& list)
{
    if (!list.sheetSetName.empty() && !list.selectionSetName.empty()) return list.sheetSetName + list.selectionSetName;
    if (list.entries.empty()) return {};
    const ZqPlDSDEntry& first = list.entries.front();
    CKqUiPathname drawing;
    return drawing.Parse(first.krtName) && pathExists(first.krtName) ? first.layout + drawing.GetBasename()
                                                                     : first.layout;
}

unsigned textFor(ZqStatus status)
{
    constexpr unsigned texts[] = {zqMsg::unwritablePlotFile, zqMsg::deviceNotReady, zqMsg::noConfiguration,
        zqMsg::noSettings, zqMsg::noOpenDrawing, zqMsg::invalidLayout, zqMsg::unreadableSettings, zqMsg::noSuchPaper,
        zqMsg::invalidArea, zqMsg::invalidScale, zqMsg::invalidOrigin, zqMsg::unfitPaper};
    const int i = status - zqPlotFileError;
    return i >= 0 && i < int(std::size(texts)) ? texts[i] : zqMsg::plottingFailed;
}

void writeXml(ZqText path, const ZqArray<ZqString>& errors)
{
    using namespace QVXCore;
    QVXBufferOutputStream bytes(1024);
    QVXUUID provider;
    QVXXMLSerializer xml(provider);
    const auto addElement = [&](const char16_t* name, const ZqString& content) {
        xml.startElement(name);
        xml.addCData(QVXString(content));
        xml.endElement();
    };
    xml.attach(&bytes);
    xml.startElement(u"NubilinkLog");
    for (const ZqString& message : errors) {
        xml.startElement(u"LogEntry");
        addElement(u"ErrorType", u"Error");
        addElement(u"LogMessage", message);
        xml.endElement();
    }
    xml.endElement();
    xml.detach();
    SavedFile file;
    file.open(zqNativePath(path)) && file.write(bytes.rawBuffer(), bytes.bytes()) && file.close();
}

}

ZqString drawingOf(const ZqPlDSDEntry& sheet)
{
    return sheet.orgSheetPath.empty() ? text(zqMsg::unsavedDrawing) : sheet.orgSheetPath;
}

JobLog::JobLog(ZqText xmlPath) : xmlPath_(xmlPath) {}

JobLog::~JobLog()
{
    if (xmlPath_.empty()) return;
    try {
        writeXml(xmlPath_, xmlErrors_);
    } catch (const QVXCore::QVXException&) {
        // The job has already ended, and the host's log contains the same errors.
    }
}

void JobLog::startJob(const ZqPlDSDData& list, bool quiet)
{
    auto* const services = ZqPlGetHostAppServices();
    logger_ = services->plotLogger();
    if (!logger_) return;
    handler_.emplace(logger_);
    handler_->quiet = quiet;
    lock_.emplace(&*handler_);
    if (lock_->status != zqOk) releaseErrorHandler(); // another handler is active
    logPath_ = list.logFilePath;
    logger_->setLogFilePath(logPath_);

    ZqValue login;
    zqedGetVar(u"LOGINNAME", login);
    const auto* name = std::get_if<ZqString>(&login);
    const int id = list.jobID ? list.jobID : ++services->jobCounter;
    logger_->startJob(jobName(list), id, name ? *name : ZqString(), list.brixProfile, list.sheetSetName, now());
}

void JobLog::error(unsigned id, ZqText detail)
{
    if (!xmlPath_.empty()) xmlErrors_.push_back(text(id));
    errors_ = true;
    if (handler_) handler_->error(textLibrary(), id, detail.empty() ? subjectOf(id) : detail);
}

ZqText JobLog::subjectOf(unsigned id) const
{
    static constexpr struct {
        unsigned text;
        ZqString ZqPlDSDEntry::*of;
    } subjects[] = {
        {zqMsg::drawingIsLocked, &ZqPlDSDEntry::krtName},
        {zqMsg::unreadableDrawing, &ZqPlDSDEntry::krtName},
        {zqMsg::noDrawing, &ZqPlDSDEntry::krtName},
        {zqMsg::noCurrentLayout, &ZqPlDSDEntry::layout},
        {zqMsg::noSuchLayout, &ZqPlDSDEntry::layout},
        {zqMsg::layoutNeverSetUp, &ZqPlDSDEntry::layout},
        {zqMsg::invalidLayout, &ZqPlDSDEntry::layout},
        {zqMsg::noPageSetup, &ZqPlDSDEntry::NPS},
        {zqMsg::noForeignPageSetup, &ZqPlDSDEntry::NPS},
        {zqMsg::unreadableSetupDrawing, &ZqPlDSDEntry::NPSSourceKRT},
    };
    const auto* const found = std::ranges::find(subjects, id, [](const auto& row) { return row.text; });
    return found == std::end(subjects) ? ZqText() : ZqText(sheet_.*found->of);
}

void JobLog::error(ZqStatus status, ZqText detail) { error(textFor(status), detail); }

void JobLog::invalidEntry(unsigned status)
{
    for (const SheetStatusTexts& texts : sheetStatusTexts)
        if (status & texts.status && texts.logged) error(texts.logged);
}

void JobLog::warning(unsigned id, ZqText detail)
{
    warnings_ = true;
    if (handler_) handler_->warning(textLibrary(), id, detail.empty() ? subjectOf(id) : detail);
}

void JobLog::reportInvalidSheet()
{
    error(zqMsg::stoppedByInvalidSheet);
    if (zqedIsInBackgroundMode()) return;
    if (promptsAreAnswered(fromScript | fromDialogScript))
        print(zqMsg::nothingWasPublished);
    else
        refuseInMessageBox(zqMsg::nothingWasPublished, zqMsg::plottingFailed);
}

void JobLog::field(ZqPlLogField field, ZqText value)
{
    if (!logger_) return;
    ZqString remote;
    CProxyInet* const inet = field == zqLogPlotFile ? CProxyInet::GetProxyInet() : nullptr;
    logger_->setSheetField(field, inet && inet->IsRemoteFile(ZqString(value), remote) ? ZqText(remote) : value);
}

void JobLog::sheet(const ZqPlDSDData& list, const ZqPlDSDEntry& entry)
{
    sheet_ = entry;
    if (isTemporaryCopy(entry.krtName)) sheet_.krtName = drawingOf(entry);
    if (!logger_) return;
    field(zqLogCategory, list.categoryName);
    field(zqLogSheet, entry.title);
    logger_->set3dSheet(entry.has3dQvxSetup);
    field(zqLogDrawing, drawingOf(entry));
    field(zqLogLayout, entry.layout);
    field(zqLogSetup, entry.useLogNPS ? entry.logNPS : entry.NPS);
    field(zqLogSetupPath, entry.useLogNPS ? entry.logNPSSourceKRT : entry.NPSSourceKRT);
    logger_->setSheetField(zqLogPlotFile, entry.finalFilePath);
}

void JobLog::startSheet()
{
    if (logger_) logger_->startSheet();
}

void JobLog::endSheet(ZqPlLogEnd how)
{
    if (logger_) logger_->endSheet(how);
}

void JobLog::endJob(ZqPlLogEnd how)
{
    if (logger_) logger_->endJob(how, now());
}

template<class Notification> void JobLog::notify(const Notification& notification)
{
    const auto failure = reactors ? failureOf(notification) : std::nullopt;
    if (failure) error(zqMsg::moduleFailed, *failure);
}

void JobLog::announceEnd()
{
    if (!std::exchange(isEndAnnounced_, true)) notify([this] { reactors->SendAboutToEndPublishingNotification(); });
}

void JobLog::notifyEnd()
{
    if (!isPublished) return notifyFailure();
    notify([this] {
        // A reactor may start another job, which needs the log and the error handler for itself.
        const std::shared_ptr<void> suspendedLog = logger_ ? logger_->suspend() : nullptr;
        const bool hasLock = lock_.has_value();
        lock_.reset();
        const ScopeExit lockAgain([&] {
            if (hasLock) lock_.emplace(&*handler_);
        });
        reactors->SendEndNotification();
    });
}

void JobLog::notifyFailure()
{
    notify([this] { reactors->SendOnCancelledOrFailedNotification(); });
}

ZqPublishJobResult JobLog::finish()
{
    if (!logger_) return zqNothingPublished;
    isCancelled ? notifyFailure() : announceEnd(); // first, because errors of reactors belong to the result
    const ZqPublishJobResult result = this->result();
    endJob(isCancelled ? zqLogCanceled : isPublished ? zqLogDone : zqLogOnError);
    logger_ = nullptr;
    auto* const services = ZqPlGetHostAppServices();
    if (!logPath_.empty() && !services->isInChildProcessMode()) services->postProcessLogFileName(logPath_);
    logPath_.clear();
    releaseErrorHandler();
    return result;
}

ZqPublishJobResult JobLog::result() const
{
    if (!isPublished) return zqNothingPublished;
    if (wantsNext) return zqPreviewNext;
    if (wantsPrevious) return zqPreviewPrevious;
    if (wantsExport) return zqPreviewExport;
    const bool warnings = warnings_ || logger_->warningsLogged();
    const bool errors = errors_ || logger_->errorsLogged();
    if (errors) return warnings ? zqPublishedWithErrorsAndWarnings : zqPublishedWithErrors;
    return warnings ? zqPublishedWithWarnings : zqPublished;
}

void JobLog::releaseErrorHandler()
{
    lock_.reset();
    handler_.reset();
}

}
