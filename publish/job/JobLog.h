// Reports the progress and the errors of a job to the host's log, to its error handler and to an optional XML file. Any
// of the three may be missing.
#pragma once

#include "host/api/PlotServices.h"
#include "host/api/PlotTexts.h"
#include "publish/job/JobData.h"
#include "publish/reactors/ReactorManager.h"

#include <optional>

namespace publish {

// The name of a sheet's drawing for messages: the original path, or a text if the drawing was never saved.
ZqString drawingOf(const ZqPlDSDEntry& sheet);

class JobLog {
public:
    explicit JobLog(ZqText xmlPath); // empty: no XML file
    ~JobLog();                       // writes the XML file
    JobLog(const JobLog&) = delete;
    JobLog& operator=(const JobLog&) = delete;

    // The job's result depends on these, and on the errors and warnings.
    bool isPublished = false;
    bool isCancelled = false;
    bool wantsNext = false;
    bool wantsPrevious = false;
    bool wantsExport = false;

    ZqPublishReactorManager* reactors = nullptr; // notified when the job ends; set when it begins

    void startJob(const ZqPlDSDData& list, bool quiet);
    ZqPlPlotLogger* logger() const { return logger_; }

    // If `detail` is empty, the log adds the drawing, layout or page setup that the message is about.
    void error(unsigned text, ZqText detail = {});
    void error(ZqStatus status, ZqText detail = {});
    void invalidEntry(unsigned validatorStatus); // logs an error for each bit
    void warning(unsigned text, ZqText detail = {});
    void reportInvalidSheet(); // logs an error, and tells the user that nothing was published

    void field(ZqPlLogField field, ZqText value);
    void sheet(const ZqPlDSDData& list, const ZqPlDSDEntry& entry); // sets the fields for a new sheet
    void startSheet();
    void endSheet(ZqPlLogEnd how);
    void endJob(ZqPlLogEnd how); // only in the host's log; finish() also does this

    // Notify the reactors. If one of them throws, the job logs the reason and goes on, because its output is decided.
    void announceEnd(); // the job is about to end; later calls do nothing
    void notifyEnd();   // the job has published files, or failed
    void notifyFailure();

    // Ends the job, and announces the end if that has not happened yet. Afterwards, errors only reach the XML file.
    // Returns zqNothingPublished if there is no log.
    ZqPublishJobResult finish();

private:
    template<class Notification> void notify(const Notification& notification);
    void releaseErrorHandler();
    ZqPublishJobResult result() const;

    ZqText subjectOf(unsigned text) const;

    ZqString xmlPath_;
    ZqArray<ZqString> xmlErrors_;
    ZqString logPath_;
    ZqPlPlotLogger* logger_ = nullptr;
    std::optional<ZqPlPlotLoggingErrorHandler> handler_;
    std::optional<ZqPlPlotErrorHandlerLock> lock_;
    ZqPlDSDEntry sheet_; // the current sheet
    bool isEndAnnounced_ = false;
    bool errors_ = false;
    bool warnings_ = false;
};

}
