#include "host/drawing/Paper.h"
#include "host/plot/Configurations.h"
#include "host/plot/InternalServices.h"
#include "host/plot/Sheet.h"
#include "host/runtime/Singleton.h"

namespace {

constexpr double maxPaperLength = 100'000; // millimetres

constexpr unsigned noSuchPaper = 0x1; // one of the bits in ZqPlPlotInfoValidator::notSupported

std::shared_ptr<ZqDbPlotSettings> settingsOf(const ZqPlPlotInfo& info)
{
    const auto layout = zqdbOpen<ZqDbLayout>(info.layout);
    if (!layout) return nullptr;
    auto settings = std::make_shared<ZqDbPlotSettings>();
    settings->copyFrom(info.overrideSettings ? info.overrideSettings : layout.get());
    return settings;
}

std::shared_ptr<ZqPlPlotConfig> deviceOf(const ZqPlPlotInfo& info, const ZqDbPlotSettings& settings)
{
    if (info.deviceOverride) return info.deviceOverride;
    const ZqString& name = settings.plotCfgName;
    return host::configurations().config(
        name.empty() ? host::singleton<host::InternalServices>().defaultConfigName : name, nullptr);
}

unsigned problems(const ZqDbPlotSettings& settings, const ZqPlPlotConfig& device)
{
    const host::PaperSize paper = host::paperSize(settings);
    const auto isValid = [](double length) { return length > 0 && length <= maxPaperLength; };
    if (!isValid(paper.width) || !isValid(paper.height)) return ZqPlPlotInfoValidator::invalidSize;
    const bool takesAny = device.modelName != zqPlModel::postScript; // PDF files and packages do
    return takesAny || host::findPaper(settings.canonicalMediaName) ? 0 : noSuchPaper;
}

}

ZqStatus ZqPlPlotInfoValidator::validate(ZqPlPlotInfo& info)
{
    info.validatedSettings.reset();
    info.validatedConfig.reset();
    const auto settings = settingsOf(info);
    if (!settings) return zqFailed;
    auto device = deviceOf(info, *settings);
    if (!device) return zqNoPlotConfig;
    if (problems(*settings, *device) != 0) return zqNoMatchingPaper;
    info.validatedSettings = settings;
    info.validatedConfig = std::move(device);
    info.validatedLayout = info.layout;
    return zqOk;
}

unsigned ZqPlPlotInfoValidator::customSizeProblems(const ZqPlPlotInfo& info) const
{
    const auto settings = settingsOf(info);
    const auto device = settings ? deviceOf(info, *settings) : nullptr;
    return device ? problems(*settings, *device) : noSuchPaper;
}
