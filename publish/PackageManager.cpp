#include "publish/PackageManager.h"
#include "host/api/PlotServices.h"

ZqPlPackageManager::ZqPlPackageManager(const ZqPlDSDData& list)
{
    const ZqString name = zqplGetQvxConfigName(list);
    if (list.sheetType == 2 || !zqplPlotConfigManagerPtr()->config(name)) return;
    if (auto* const services = ZqPlGetHostAppServices())
        defaultConfigName_.emplace(services->internalServices()->defaultConfigName, name);
}
