// Plots the sheets of a job one after the other, each as a document of its own or all as one.
#pragma once

#include "publish/job/JobDocuments.h"
#include "publish/job/JobRun.h"
#include "publish/job/PlotEngine.h"
#include "publish/job/PlotOptions.h"

namespace publish {

class SheetPlotter {
public:
    enum Outcome { plotted, failed, sheetCancelled, jobCancelled };

    SheetPlotter(JobRun& job, std::unique_ptr<ZqPlPlotEngine> engine);

    Outcome plot(ZqPlDSDEntry& entry);
    bool finishDocument(); // call this after the last sheet, because a failed sheet may leave the document open

private:
    using Layout = ZqDbPtr<ZqDbLayout>;
    using Settings = ZqDbPtr<ZqDbPlotSettings>;
    using Device = std::shared_ptr<ZqPlPlotConfig>;

    // The steps of plotting a sheet. They return false if the sheet is cancelled, or if it fails; then they log why.
    bool plotSheet(ZqPlDSDEntry& entry);
    bool plotDrawing(ZqPlDSDEntry& entry, ZqText drawing);
    bool exportModel(ZqPlDSDEntry& entry);
    bool showLayout(const ZqPlDSDEntry& entry, Layout& layout);
    bool chooseSettings(const ZqPlDSDEntry& entry, const ZqDbLayout& layout, Settings& settings);
    bool chooseMarkedArea(const ZqPlDSDEntry& entry, const ZqDbLayout& layout, Settings& settings);
    bool chooseDevice(Device& device);
    void setDeviceOptions(PlotOptionOverrides& device, const ZqDbLayout& layout);
    bool validate(ZqPlPlotInfo& info);
    ZqStatus findPaper(ZqPlPlotInfoValidator& validator, ZqPlPlotInfo& info);
    bool chooseFile(ZqPlDSDEntry& entry, const Device& device);
    bool chooseSheetFile(ZqPlDSDEntry& entry, bool isLogged);
    bool choosePlotFile(ZqPlDSDEntry& entry, const ZqPlPlotConfig& device);
    void beginSheet(ZqPlDSDEntry& entry);
    bool plotPage(const ZqPlDSDEntry& entry, ZqPlPlotInfo& info, ZqText drawing);
    void deliverPlot();
    bool beginDocument(ZqPlPlotInfo& info, ZqText drawing);

    // Returns whether a stage of the plot engine was successful. If not, records a cancellation or logs an error.
    bool checkStage(ZqStatus stage);
    // Returns whether the user has cancelled the sheet or the job, and stores which one in outcome_.
    bool recordCancellation();
    template<class Reason> bool fail(Reason reason, ZqText detail = {});

    JobRun& job_;
    PlotProgressHelper progress_;
    JobDocuments documents_;
    PlotEngine engine_;

    Outcome outcome_ = failed; // the reason if the current sheet is not plotted
    int number_ = 0;           // of the current sheet, from 1
    const int count_;          // of the sheets to plot

    // The current document, or the next one if none is open.
    ZqPlDSDEntry* first_ = nullptr; // its first sheet
    Device device_;
    ZqString file_;          // empty: it goes straight to the device
    ZqString target_;        // the destination if file_ is temporary; otherwise empty
    bool makesFile_ = false; // the result is a file; false: it goes to a device
    int pages_ = 0;
};

}
