#include "publish/job/DeviceCopies.h"
#include "host/api/Paths.h"

#include <algorithm>
#include <fstream>
#include <stdexcept>

namespace publish {
namespace {

constexpr int blockSize = 4096;

// The connection to a device. It is kept open while the next plots are for the same device.
class Channel {
public:
    // Returns 0 or the number of an error message.
    unsigned send(const WaitingPlot& plot, int copy, ZqPlPlotProgressDialog& dialog)
    {
        if (device_ != plot.device && !attach(plot.device)) return zqMsg::noDevice;
        io_->beginJob(drawingOf(*plot.sheet), plot.sheet->layout, copy);
        if (!io_->ready()) return zqMsg::deviceNotReady;
        const unsigned problem = sendFile(zqNativePath(plot.file), dialog);
        if (problem) return problem; // without endJob(), the device ignores the incomplete job
        io_->endJob();
        return io_->ready() ? 0 : zqMsg::deviceNotReady;
    }

private:
    bool attach(const std::shared_ptr<const ZqPlPlotConfig>& device)
    {
        device_.reset();
        ZqPlPlotConfig config = *device;
        if (config.connectionKind == 3) config.connectionMode = 6; // such devices need this mode for finished files
        try {
            io_->attach(config);
        } catch (const std::runtime_error&) {
            return false;
        }
        device_ = device;
        return true;
    }

    unsigned sendFile(const std::filesystem::path& path, ZqPlPlotProgressDialog& dialog)
    {
        std::error_code failed;
        const auto size = std::filesystem::file_size(path, failed);
        std::ifstream file(path, std::ios::binary);
        if (failed || !file) return zqMsg::unwritablePlotFile;
        dialog.setRange(0, int(size / blockSize) + 1);
        char block[blockSize];
        for (int i = 1; file.read(block, blockSize), file.gcount() > 0; ++i) {
            dialog.setPosition(i);
            if (dialog.isSheetCancelled() || dialog.isPlotCancelled()) return zqMsg::cancelled;
            io_->write(block, size_t(file.gcount()));
        }
        return file.bad() ? zqMsg::unwritablePlotFile : 0;
    }

    const std::unique_ptr<SV_Plotter_IO> io_ = zqplNewPlotterChannel();
    std::shared_ptr<const ZqPlPlotConfig> device_;
};

}

ZqString nameOf(const ZqPlPlotConfig& device)
{
    const auto option = device.options.find(u"folder");
    const auto* const folder = option == device.options.end() ? nullptr : std::get_if<ZqString>(&option->second);
    return folder && !folder->empty() ? device.name + u", " + *folder : device.name;
}

void DeviceCopies::fail(WaitingPlot& plot, unsigned reason, ZqText detail) const
{
    log.sheet(list, *plot.sheet);
    log.error(reason, detail);
    log.endSheet(zqLogOnError);
    plot.device.reset();
}

std::set<ZqString> DeviceCopies::send() const
{
    std::set<ZqString> devices;
    Channel channel;
    ZqPlPlotProgressDialog& dialog = *progress.get_progdlg();
    const int count = int(plots.size());
    if (count > 1) dialog.setRange(0, count);
    for (int copy = 0; copy < std::max(list.noOfCopies, 1); ++copy) {
        int number = 0;
        for (WaitingPlot& plot : plots) {
            const int sheet = number++;
            if (!plot.device) continue;
            if (dialog.isPlotCancelled()) { // cancels all remaining copies, but is logged only once
                fail(plot, zqMsg::cancelled);
                return devices;
            }
            if (dialog.isSheetCancelled()) {
                fail(plot, zqMsg::cancelled);
                if (!stopsAtCancelledSheet) continue;
                log.reportInvalidSheet();
                log.isCancelled = true;
                return devices;
            }
            progress.SetProgressInfo(plot.sheet->krtName, plot.sheet->title, sheet, count, 2);
            progress.SetPlotStatus(3, &dialog);
            if (const unsigned reason = channel.send(plot, copy, dialog))
                fail(plot, reason, reason == zqMsg::cancelled ? ZqText() : nameOf(*plot.device));
            else
                devices.insert(plot.device->deviceName);
        }
    }
    return devices;
}

}
