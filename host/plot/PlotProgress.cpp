#include "host/api/PlotEngine.h"
#include "host/runtime/Terminal.h"
#include "host/runtime/Text.h"

namespace {

// Shows the progress of a job as a line in the terminal, and removes the line at the end.
class TerminalProgress : public ZqPlPlotProgress {
public:
    ~TerminalProgress() override { host::terminal().showProgress({}); }

    bool isPlotCancelled() override { return host::interrupted(); }
    bool isSheetCancelled() override { return false; }
    void setRange(int lower, int upper) override { lower_ = lower, upper_ = upper; }
    void getRange(int& lower, int& upper) const override { lower = lower_, upper = upper_; }
    void setPosition(int position) override { position_ = position; }
    int position() const override { return position_; }

private:
    int lower_ = 0, upper_ = 1, position_ = 0;
};

}

PlotProgressHelper::PlotProgressHelper(CWnd*, bool, int, ZqPlPlotProgressDialog* dialog, bool, bool) : dialog_(dialog)
{
    if (dialog_) return;
    terminal_ = std::make_unique<TerminalProgress>();
    dialog_ = terminal_.get();
}

PlotProgressHelper::PlotProgressHelper(bool, ZqPlPlotProgressDialog* dialog) : dialog_(dialog) {}

PlotProgressHelper::~PlotProgressHelper() = default;

void PlotProgressHelper::SetProgressInfo(ZqText, ZqText title, int current, int total, int)
{
    dialog_->setRange(0, total);
    dialog_->setPosition(current);
    if (terminal_)
        host::terminal().showProgress(
            ZqString(title) + u" (" + host::numberText(current + 1) + u" of " + host::numberText(total) + u")");
}

void PlotProgressHelper::SetPlotStatus(int, ZqPlPlotProgressDialog*) {}
