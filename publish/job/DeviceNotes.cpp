#include "publish/job/DeviceNotes.h"
#include "publish/services/BackgroundPlot.h"

void publish::setJobOptions(ZqPlPlotConfig& device, const ZqPublishJobPlotter& job)
{
    const auto set = [&device](ZqText name, const ZqPlOption& value) {
        if (ZqPlOption* const option = device.option(name)) *option = value;
    };
    const ZqPlDSDData& list = *job.jobData;
    const bool toFiles = !plotsToDevices(list);
    ZqString drawing;
    ZqPlGetCurrentPublishedSheetPath(drawing);
    set(u"Sheet Name", job.sheetName);
    set(u"CurrentKrt", drawing);
    set(u"Republishing", job.isRepublishing);
    set(u"Publishing To Qvx", toFiles);
    if (job.isRepublishing) set(u"Republish Data", job.origin);
    if (list.pwdProtectPublishedQVX && !list.password.empty()) set(u"Password", list.password);
    if (!device.companion) return;
    device.companion->setSheets(&job.sheetInfo);
    if (toFiles) device.companion->enable(true);
}
