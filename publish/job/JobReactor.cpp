#include "publish/job/JobReactor.h"
#include "publish/neighbours/BackgroundPlot.h"

void publish::JobReactor::Pages::plotterReady(ZqPlPlotConfig& device)
{
    const auto tell = [&device](ZqText name, const ZqPlOption& value) {
        if (ZqPlOption* const option = device.option(name)) *option = value;
    };
    const ZqPlDSDData& list = *job_.jobData;
    const bool toFiles = !plotsToDevices(list);
    ZqString drawing;
    ZqPlGetCurrentPublishedSheetPath(drawing);
    tell(u"Sheet Name", job_.sheetName);
    tell(u"CurrentKrt", drawing);
    tell(u"Republishing", job_.isRepublishing);
    tell(u"Publishing To Qvx", toFiles);
    if (job_.isRepublishing) tell(u"Republish Data", job_.origin);
    if (list.pwdProtectPublishedQVX && !list.password.empty()) tell(u"Password", list.password);
    if (!device.companion) return;
    device.companion->setSheets(&job_.sheetInfo);
    if (toFiles) device.companion->enable(true);
}
