#include "publish/job/PackageManager.h"
#include "host/api/PlotServices.h"

ZqPlPackageManager::ZqPlPackageManager(const ZqPlDSDData& list)
{
    const ZqString name = zqplGetQvxConfigName(list);
    const auto config = zqplPlotConfigManagerPtr()->config(name);
    if (publish::plotsToDevices(list) || !config) return;
    defaultConfigName_.emplace(ZqPlGetHostAppServices()->internalServices()->defaultConfigName, name);
    const ZqPlOption* const option = config->option(u"Folio Extension Object");
    if (!option) return;
    packages_ = std::dynamic_pointer_cast<ZqFolioPackages>(std::get<std::shared_ptr<ZqPlSharedObject>>(*option));
    if (!packages_) return;
    packages_->clear();
    packages_->isMultiSheet = IsMultiSheetDSD(list);
    packages_->password = list.password;
}

ZqPlPackageManager::~ZqPlPackageManager()
{
    if (!packages_) return;
    packages_->clear();
    packages_->isMultiSheet = false;
    packages_->password.clear();
}

void ZqPlPackageManager::write(std::span<QVXGlobalSectionMetadata> metadata)
{
    packages_->prepare();
    packages_->write({u"", u"zqhost", u""}, metadata);
    packages_->clear();
}
