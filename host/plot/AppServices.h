// Reports to the user how plot jobs proceed.
#pragma once

#include "host/plot/InternalServices.h"
#include "host/plot/PlotLog.h"

namespace host {

class AppServices : public BrixPlotHostAppServices {
public:
    ZqPlPlotLogger* plotLogger() override { return &log_; }
    BrixPlotInternalServices* internalServices() override;

    void jobStatus(ZqPlJobCode code, const ZqString* text) override;

    ZqString generateLogFileName() override { return PlotLog::defaultPath(); }
    void postProcessLogFileName(ZqText path) override;
    ZqString plotToFileLocation() override;

    bool isInChildProcessMode() const override { return false; }
    void alertBackgroundPlotInProgress(CWnd* parent) override;
    void showBgPlotInProgressDlg(CWnd* parent) override;

private:
    PlotLog log_;
    ZqString lastFile_; // the last file that the current job has written
};

// What modules learn about plots in the background. This host has none; only tests change these values.
struct BackgroundPlot {
    int state = 0; // 2: one is running
    bool isThisProcess = false;
};

}
