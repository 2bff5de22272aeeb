// Where a job reports: the host's log, its error handler, and an XML file when one was asked for. Each of them may be
// absent.
#pragma once

#include "host/api/PlotServices.h"
#include "host/api/PlotTexts.h"
#include "publish/job/JobData.h"
#include "publish/reactors/ReactorManager.h"

#include <optional>

namespace publish {

// The name by which users know the drawing of a sheet, also when it was never saved.
ZqString drawingOf(const ZqPlDSDEntry& sheet);

class JobLog {
public:
    explicit JobLog(ZqText xmlPath); // empty: none
    ~JobLog();                       // writes it
    JobLog(const JobLog&) = delete;
    JobLog& operator=(const JobLog&) = delete;

    // The result follows from these, besides the errors and warnings.
    bool isPublished = false;
    bool isCancelled = false;
    bool wantsNext = false;
    bool wantsPrevious = false;
    bool wantsExport = false;

    ZqPublishReactorManager* reactors = nullptr; // hear of the end; null until the job knows them

    void startJob(const ZqPlDSDData& list, bool quiet);
    ZqPlPlotLogger* logger() const { return logger_; }

    // Without a detail, the log names what the text is about, as far as the sheet tells.
    void error(unsigned text, ZqText detail = {});
    void error(ZqStatus status, ZqText detail = {});
    void invalidEntry(unsigned validatorStatus); // a line for each bit
    void warning(unsigned text, ZqText detail = {});
    void refuseJob(); // tells the user as well that one sheet keeps all others from being published

    void field(ZqPlLogField field, ZqText value);
    void sheet(const ZqPlDSDData& list, const ZqPlDSDEntry& entry); // all fields at once
    void startSheet();
    void endSheet(ZqPlLogEnd how);

    // For jobs that make files. Others announce their end in finish().
    void announceEnd(); // counts once
    void tellOfEnd();   // from then on the job has not failed, whatever the reactors do

    // Both tell the reactors. Afterwards errors still count, but nothing more reaches the host's log.
    void endJob(ZqPlLogEnd how);
    ZqPublishJobResult finish(); // zqNothingPublished without a log

private:
    void releaseErrorHandler();
    ZqPublishJobResult result() const;

    ZqText culprit(unsigned text) const;

    ZqString xmlPath_;
    ZqArray<ZqString> xmlErrors_;
    ZqString logPath_;
    ZqPlPlotLogger* logger_ = nullptr;
    std::optional<ZqPlPlotLoggingErrorHandler> handler_;
    std::optional<ZqPlPlotErrorHandlerLock> lock_;
    ZqPlDSDEntry sheet_; // in hand
    bool isEndAnnounced_ = false;
    bool isEndTold_ = false;
    bool errors_ = false;
    bool warnings_ = false;
};

}
