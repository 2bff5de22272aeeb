#include "publish/job/DeviceCopies.h"
#include "host/api/Paths.h"
#include "publish/base/Scope.h"

#include <algorithm>
#include <fstream>
#include <stdexcept>

namespace publish {
namespace {

constexpr int blockSize = 4096;

void removePlotFile(const ZqPlDSDEntry& entry)
{
    std::error_code none;
    if (!entry.tempFilePath.empty()) std::filesystem::remove(zqNativePath(entry.tempFilePath), none);
}

// The way to the devices. It stays open as long as the device is the same.
class Channel {
public:
    // Answers the text that tells what went wrong, or 0.
    unsigned send(const ZqPlDSDEntry& entry, int copy, ZqPlPlotProgressDialog& dialog)
    {
        if (device_ != entry.finalFilePath && !attach(entry.finalFilePath)) return zqMsg::noDevice;
        io_->beginJob(drawingOf(entry), entry.layout, copy);
        if (!io_->ready()) return zqMsg::deviceNotReady;
        const unsigned problem = sendFile(zqNativePath(entry.tempFilePath), dialog);
        if (problem) return problem; // the device never sees a job that has no end
        io_->endJob();
        return io_->ready() ? 0 : zqMsg::deviceNotReady;
    }

private:
    bool attach(const ZqString& device)
    {
        device_.clear();
        const auto config = zqplPlotConfigManagerPtr()->config(device);
        if (!config) return false;
        if (config->connectionKind == 3) config->connectionMode = 6; // how such a device takes finished files
        try {
            io_->attach(*config);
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
    ZqString device_;
};

}

void DeviceCopies::giveUp(ZqPlDSDEntry& entry, unsigned reason) const
{
    log.sheet(list, entry);
    log.error(reason);
    log.endSheet(zqLogOnError);
    removePlotFile(entry);
    entry.multipleCopies = false;
}

bool DeviceCopies::send() const
{
    const AtExit clean([this] {
        for (const ZqPlDSDEntry& entry : entries)
            if (entry.multipleCopies) removePlotFile(entry);
    });
    if (!zqplPlotConfigManagerPtr()) {
        log.error(zqMsg::noSettings);
        return false;
    }

    Channel channel;
    ZqPlPlotProgressDialog& dialog = *progress.get_progdlg();
    const int count = int(std::ranges::count_if(entries, isPlottable));
    if (entries.size() > 1) dialog.setRange(0, int(entries.size()));
    for (int copy = 0; copy < list.noOfCopies; ++copy) {
        int number = 0;
        for (ZqPlDSDEntry& entry : entries) {
            if (!isPlottable(entry)) continue;
            const int sheet = number++;
            if (dialog.isPlotCancelled()) { // of all copies, and told once
                giveUp(entry, zqMsg::cancelled);
                return true;
            }
            if (dialog.isSheetCancelled()) {
                giveUp(entry, zqMsg::cancelled);
                if (!allOrNothing) continue;
                log.refuseJob();
                return false;
            }
            progress.SetProgressInfo(entry.krtName, entry.title, sheet, count, 2);
            progress.SetPlotStatus(3, &dialog);
            if (entry.multipleCopies) {
                if (const unsigned reason = channel.send(entry, copy, dialog))
                    giveUp(entry, reason);
                else
                    log.isPublished = true;
            }
            if (oneDocument) break;
        }
    }
    return true;
}

}
