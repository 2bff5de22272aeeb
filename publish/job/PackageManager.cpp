#include "publish/job/PackageManager.h"
#include "host/api/PlotServices.h"

ZqPlPackageManager::ZqPlPackageManager(const ZqPlDSDData& list)
{
    const ZqString name = zqplGetQvxConfigName(list);
    if (publish::plotsToDevices(list) || !zqplPlotConfigManagerPtr()->config(name)) return;
    defaultConfigName_.emplace(ZqPlGetHostAppServices()->internalServices()->defaultConfigName, name);
}
