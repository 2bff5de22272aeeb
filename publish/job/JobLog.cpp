#include "publish/job/JobLog.h"
#include "host/api/Editor.h"
#include "host/api/Paths.h"
#include "publish/base/Files.h"
#include "publish/base/Scope.h"
#include "publish/base/Texts.h"
#include "publish/list/FolioNames.h"
#include "qvxcore/BufferOutputStream.h"
#include "qvxcore/Exception.h"
#include "qvxcore/SavedFile.h"
#include "qvxcore/XMLSerializer.h"

#include <algorithm>
#include <ctime>

namespace publish {
namespace {

int64_t now() { return std::time(nullptr); }

ZqString jobName(const ZqPlDSDData& list)
{
    if (!list.sheetSetName.empty() && !list.selectionSetName.empty()) return list.sheetSetName + list.selectionSetName;
    if (list.entries.empty()) return {};
    const ZqPlDSDEntry& first = list.entries.front();
    CKqUiPathname drawing;
    return drawing.Parse(first.krtName) && isThere(first.krtName) ? first.layout + drawing.GetBasename() : first.layout;
}

unsigned textFor(ZqStatus status)
{
    constexpr unsigned texts[] = {4098, 4054, 4100, 4101, 4102, 4103, 4104, 4105, 4106, 4107, 4108, 4109};
    const int i = status - zqPlotFileError;
    return i >= 0 && i < int(std::size(texts)) ? texts[i] : 4018;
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

ZqString drawingOf(const ZqPlDSDEntry& sheet) { return sheet.orgSheetPath.empty() ? text(4127) : sheet.orgSheetPath; }

JobLog::JobLog(ZqText xmlPath) : xmlPath_(xmlPath) {}

JobLog::~JobLog()
{
    if (xmlPath_.empty()) return;
    try {
        writeXml(xmlPath_, xmlErrors_);
    } catch (const QVXCore::QVXException&) {
        // The job has ended, and its other log has the same errors.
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
    if (lock_->status != zqOk) releaseErrorHandler(); // somebody else hears of errors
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
    if (handler_) handler_->error(textLibrary(), id, detail.empty() ? culprit(id) : detail);
}

ZqText JobLog::culprit(unsigned id) const
{
    static constexpr struct {
        unsigned text;
        ZqString ZqPlDSDEntry::*of;
    } culprits[] = {
        {4045, &ZqPlDSDEntry::krtName},
        {4050, &ZqPlDSDEntry::krtName},
        {4059, &ZqPlDSDEntry::krtName},
        {4047, &ZqPlDSDEntry::layout},
        {4051, &ZqPlDSDEntry::layout},
        {4053, &ZqPlDSDEntry::layout},
        {4103, &ZqPlDSDEntry::layout},
        {4058, &ZqPlDSDEntry::NPS},
        {4062, &ZqPlDSDEntry::NPS},
        {4060, &ZqPlDSDEntry::NPSSourceKRT},
    };
    const auto* const found = std::ranges::find(culprits, id, [](const auto& row) { return row.text; });
    return found == std::end(culprits) ? ZqText() : ZqText(sheet_.*found->of);
}

void JobLog::error(ZqStatus status, ZqText detail) { error(textFor(status), detail); }

void JobLog::invalidEntry(unsigned status)
{
    constexpr unsigned texts[] = {4029, 4059, 4061, 4050, 4051, 4053, 4103, 4060, 4062, 4058, 4184, 4218};
    for (unsigned i = 0; i < std::size(texts); ++i)
        if (status & 2u << i) error(texts[i]);
}

void JobLog::warning(unsigned id, ZqText detail)
{
    warnings_ = true;
    if (handler_) handler_->warning(textLibrary(), id, detail.empty() ? culprit(id) : detail);
}

void JobLog::refuseJob()
{
    error(5026);
    if (zqedIsInBackgroundMode()) return;
    if (answersCome(fromScript | fromDialogScript))
        print(5025);
    else
        refuseInBox(5025, 4018);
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
    ZqPlLogEnd outcome = zqLogOnError; // when a reactor fails
    const AtExit end([&] {
        if (logger_) logger_->endJob(outcome, now());
    });
    if (reactors && how == zqLogDone) reactors->SendAboutToEndPublishingNotification();
    if (reactors && how != zqLogDone) reactors->SendOnCancelledOrFailedNotification();
    outcome = how;
}

ZqPublishJobResult JobLog::finish()
{
    if (!logger_) return zqNothingPublished;
    const AtExit end([this] {
        logger_ = nullptr;
        auto* const services = ZqPlGetHostAppServices();
        if (!logPath_.empty() && !services->isInChildProcessMode()) services->postProcessLogFileName(logPath_);
        logPath_.clear();
        releaseErrorHandler();
    });
    const ZqPublishJobResult result = this->result();
    endJob(isCancelled ? zqLogCanceled : zqLogDone);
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
