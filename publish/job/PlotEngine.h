// Closes the stages of a plot that a failed sheet or job has left open.
#pragma once

#include "host/api/Editor.h"
#include "host/api/PlotEngine.h"

namespace publish {

// Forwards each stage to `engine`. Without an engine, every stage fails.
class PlotEngine {
public:
    PlotEngine() = default;
    ~PlotEngine() { destroy(); }
    PlotEngine(const PlotEngine&) = delete;
    PlotEngine& operator=(const PlotEngine&) = delete;

    std::unique_ptr<ZqPlPlotEngine> engine;

    ZqStatus beginPlot(ZqPlPlotProgress* progress);
    ZqStatus endPlot();
    ZqStatus beginDocument(ZqPlPlotInfo& info, ZqText name, int copies, bool toFile, ZqText file);
    ZqStatus endDocument();
    ZqStatus beginPage(ZqPlPlotPageInfo& page, ZqPlPlotInfo& info, bool last);
    ZqStatus endPage(int* pageStatus = nullptr);
    ZqStatus beginGenerateGraphics();
    ZqStatus endGenerateGraphics();

    bool isDocumentOpen() const { return documentIsOpen_; }
    void leavePage(); // ends it if it is open

    void destroy(); // ends all open stages, the innermost first, and destroys the engine

private:
    bool plotIsOpen_ = false;
    bool documentIsOpen_ = false;
    bool pageIsOpen_ = false;
    bool graphicsAreOpen_ = false;
};

// A progress dialog that shows nothing. The user can only cancel with Ctrl-C.
class HiddenPlotProgress : public ZqPlPlotProgressDialog {
public:
    bool isPlotCancelled() override { return zqedIsInterrupted(); }
    bool isSheetCancelled() override { return false; }
    void setRange(int lower, int upper) override
    {
        lower_ = lower;
        upper_ = upper;
    }
    void getRange(int& lower, int& upper) const override
    {
        lower = lower_;
        upper = upper_;
    }
    void setPosition(int position) override { position_ = position; }
    int position() const override { return position_; }

private:
    int position_ = -1;
    int lower_ = 0;
    int upper_ = 1;
};

}
