// Tells the user how plot jobs go.
#pragma once

#include "host/plot/InternalServices.h"
#include "host/plot/PlotLog.h"

namespace host {

class AppServices : public BrixPlotHostAppServices {
public:
    ZqPlPlotLogger* plotLogger() override { return &log_; }
    BrixPlotInternalServices* internalServices() override;

    void jobStatus(ZqPlJobCode code, const ZqString* text) override;

    ZqString generateLogFileName() override { return PlotLog::usualPath(); }
    void postProcessLogFileName(ZqText path) override;
    ZqString plotToFileLocation() override;

    bool isInChildProcessMode() const override { return false; }
    void alertBackgroundPlotInProgress(CWnd* parent) override;
    void showBgPlotInProgressDlg(CWnd* parent) override;

private:
    PlotLog log_;
    ZqString lastFile_; // the last one that a job has written
};

// Tells modules about plots in the background. There are none, unless a test says so.
struct BackgroundPlot {
    int state = 0; // 2: one is running
    bool isThisProcess = false;
};

}
