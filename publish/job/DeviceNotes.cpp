#include "publish/job/DeviceNotes.h"
#include "publish/neighbours/BackgroundPlot.h"

void publish::tellDevice(ZqPlPlotConfig& device, const ZqPublishJobPlotter& job)
{
    const auto tell = [&device](ZqText name, const ZqPlOption& value) {
        if (ZqPlOption* const option = device.option(name)) *option = value;
    };
    const ZqPlDSDData& list = *job.jobData;
    const bool toFiles = !plotsToDevices(list);
    ZqString drawing;
    ZqPlGetCurrentPublishedSheetPath(drawing);
    tell(u"Sheet Name", job.sheetName);
    tell(u"CurrentKrt", drawing);
    tell(u"Republishing", job.isRepublishing);
    tell(u"Publishing To Qvx", toFiles);
    if (job.isRepublishing) tell(u"Republish Data", job.origin);
    if (list.pwdProtectPublishedQVX && !list.password.empty()) tell(u"Password", list.password);
    if (!device.companion) return;
    device.companion->setSheets(&job.sheetInfo);
    if (toFiles) device.companion->enable(true);
}
