#include "publish/job/PackageManager.h"
#include "export3d/PackageOutput.h"
#include "host/api/Document.h"
#include "host/api/PlotServices.h"
#include "qvx/package/Manifest.h"
#include "qvx/package/SectionKinds.h"
#include "qvxcore/Throw.h"

using namespace QVXToolkit;

void ZqPlPackageManager::open(const ZqPlDSDData& list)
{
    if (publish::plotsToDevices(list)) return;
    const ZqString name = zqplGetQvxConfigName(list);
    const auto config = zqplPlotConfigManagerPtr()->config(name);
    if (!config) return;
    defaultConfigName_.emplace(ZqPlGetHostAppServices()->internalServices()->defaultConfigName, name);
    const ZqPlOption* const option = config->option(ZqFolioPackages::option);
    if (!option) return;
    packages_ = std::dynamic_pointer_cast<ZqFolioPackages>(std::get<std::shared_ptr<ZqPlSharedObject>>(*option));
    if (!packages_) return;
    packages_->clear();
    packages_->isMultiSheet = IsMultiSheetDSD(list);
}

ZqPlPackageManager::~ZqPlPackageManager()
{
    if (!packages_) return;
    packages_->clear();
    packages_->isMultiSheet = false;
    packages_->password.clear();
}

void ZqPlPackageManager::protectWith(const ZqString& password)
{
    if (packages_) packages_->password = password;
}

void ZqPlPackageManager::addSheetPackage(const ZqPlDSDEntry& entry, const ZqString& model, const ZqString& package)
{
    using QVXCore::QVXFile;
    auto reader = std::make_unique<QVXPackageReader>(QVXFile(model.c_str()), u"");
    const std::unique_ptr<QVXManifest::SectionIterator> sections(
        reader->getManifest()->findSectionsByType(QVXOrbisSection::sectionType));
    if (!sections || !sections->valid()) QVX_THROW(QVXCore::QVXUnexpectedException, u"The package has no model");
    QVXSection* const section = sections->get();
    section->readDescriptor(nullptr);

    const bool addsToExisting = packages_->isMultiSheet && !packages_->packages.empty();
    const QVXSource source(
        entry.orgSheetPath.c_str(), zqdbHostApplicationServices()->product().name.c_str(), QVXCore::QVXString());
    ZqFolioPackages::Package& target = addsToExisting
        ? *packages_->packages.front()
        : packages_->addPackage(QVXFile(package.c_str()), packages_->password, source);
    if (!addsToExisting || models_.empty()) { // the first model in this package
        target.writer->setContentMergeMode(1);
        publish::addProxyPage(*target.writer);
    }
    models_.push_back(std::move(reader));
    target.writer->addSection(section);
    target.section = section;
}

void ZqPlPackageManager::write(std::span<QVXGlobalSectionMetadata> metadata)
{
    packages_->prepare();
    packages_->write(zqdbHostApplicationServices()->product(), metadata);
    packages_->clear();
    models_.clear(); // closes their files, because others must be opened to move the packages
}
