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
    bool finishDocument(); // needed at the end, for the last sheets may have failed and left it open

private:
    using Layout = ZqDbPtr<ZqDbLayout>;
    using Settings = ZqDbPtr<ZqDbPlotSettings>;
    using Device = std::shared_ptr<ZqPlPlotConfig>;

    // The steps of a sheet. Each answers whether to go on, and has logged why not.
    bool plotSheet(ZqPlDSDEntry& entry);
    bool plotDrawing(ZqPlDSDEntry& entry, ZqText drawing);
    bool exportModel(ZqPlDSDEntry& entry);
    bool showLayout(const ZqPlDSDEntry& entry, Layout& layout);
    bool chooseSettings(const ZqPlDSDEntry& entry, const ZqDbLayout& layout, Settings& settings);
    bool chooseMarkedArea(const ZqPlDSDEntry& entry, const ZqDbLayout& layout, Settings& settings);
    bool chooseDevice(Device& device);
    void fitDevice(PlotOptionOverrides& device, const ZqDbLayout& layout);
    bool validate(ZqPlPlotInfo& info);
    ZqStatus findPaper(ZqPlPlotInfoValidator& validator, ZqPlPlotInfo& info);
    bool chooseFile(ZqPlDSDEntry& entry, const Device& device);
    bool chooseSheetFile(ZqPlDSDEntry& entry, bool isLogged);
    bool choosePlotFile(ZqPlDSDEntry& entry, const ZqPlPlotConfig& device);
    void beginSheet(ZqPlDSDEntry& entry);
    bool plotPage(const ZqPlDSDEntry& entry, ZqPlPlotInfo& info, ZqText drawing);
    void deliverPlot();
    bool beginDocument(ZqPlPlotInfo& info, ZqText drawing);

    bool isDone(ZqStatus stage);
    bool isCancelled();
    template<class Reason> bool fail(Reason reason, ZqText detail = {});

    JobRun& job_;
    PlotProgressHelper progress_;
    JobDocuments documents_;
    PlotEngine engine_;

    Outcome outcome_ = failed; // unless the sheet is plotted
    int number_ = 0;           // of the sheet
    const int count_;

    // The document that is open, or the next one.
    ZqPlDSDEntry* first_ = nullptr; // of its sheets
    Device device_;
    ZqString file_;        // empty: it goes straight to the device
    ZqString target_;      // where the file of several sheets belongs; empty: it lies there
    bool isFinal_ = false; // the file is where it belongs
    int pages_ = 0;
};

}
