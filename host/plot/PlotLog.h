// The log of plot jobs: a readable text file to which each job is appended. Several processes may write at the same
// time, so each line begins with the process id.
#pragma once

#include "host/api/PlotServices.h"

#include <cstdio>
#include <memory>
#include <unordered_map>

namespace host {

class PlotLog : public ZqPlPlotLogger {
public:
    static ZqString defaultPath(); // in the host's folder

    // The path may come from somebody else's publish list, and so may the texts in the log. Such a list must not be
    // able to add text to a script, for example. So only files that end in ".log" are accepted. For any other path, or
    // if the file cannot be opened, the default log is used.
    ZqStatus setLogFilePath(ZqText path) override;
    const ZqString& path() const { return path_; }

    ZqStatus startJob(ZqText name, int id, ZqText login, ZqText profile, ZqText sheetSet, int64_t time) override;
    ZqStatus endJob(ZqPlLogEnd how, int64_t time) override;

    ZqStatus setSheetField(ZqPlLogField field, ZqText value) override;
    ZqStatus set3dSheet(bool is3d) override;
    ZqStatus startSheet() override;
    ZqStatus endSheet(ZqPlLogEnd how) override;

    void logLine(ZqText text, ZqPlLogKind kind) override;
    bool errorsLogged() const override { return errors_; }
    bool warningsLogged() const override { return warnings_; }
    std::shared_ptr<void> suspend() override;
    ZqString problems() const; // a line for each error and warning; equal ones are counted
    void forgetProblems();

private:
    bool open();
    ZqStatus write(ZqText line);
    ZqStatus writeFields();

    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };

    ZqString path_ = defaultPath();
    std::unique_ptr<std::FILE, Close> file_; // while a job runs
    ZqString job_;                           // "Job 3"; empty between jobs
    ZqString fields_;                        // of the sheet, not written yet
    ZqArray<ZqString> waiting_;              // lines for the next job
    ZqString sheet_;                         // its name; empty between sheets
    struct Problem {
        ZqString sheet, text;
        int count = 0;
    };
    ZqArray<Problem> problems_;
    std::unordered_map<ZqString, size_t> knownProblems_; // by their texts
    bool errors_ = false;
    bool warnings_ = false;
    bool cancelled_ = false;    // a sheet was cancelled, so the whole job counts as cancelled
    bool isIncomplete_ = false; // a line of this job could not be written, and the user has been told
};

}
