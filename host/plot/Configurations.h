// The plot configurations: four of the host's own, and those that users keep as text files in the host's folder.
#pragma once

#include "host/api/PlotConfig.h"

namespace host {

class Configurations : public ZqPlPlotConfigManager {
public:
    std::unique_ptr<ZqPlPlotConfig> config(ZqText name, ZqStatus* why) override;
    std::unique_ptr<ZqPlPlotConfig> currentConfig() override;
    std::unique_ptr<ZqPlPlotConfig> load(ZqText path) override;
    ZqStatus save(const ZqPlPlotConfig& config, ZqText path) override;
    ZqString standardName(int number) override;

    ZqArray<ZqString> names() const; // of all configurations

    std::shared_ptr<const ZqPlPlotConfig> current; // set while a document is plotted
};
Configurations& configurations();

// Where a device takes its jobs; empty for what makes files only.
ZqString deviceFolder(const ZqPlPlotConfig& config);

// The other value when there is no such option, or none of that type.
template<class T> T optionOf(const ZqPlPlotConfig& config, ZqText name, T otherwise)
{
    const auto found = config.options.find(name);
    const T* const value = found == config.options.end() ? nullptr : std::get_if<T>(&found->second);
    return value ? *value : otherwise;
}

}
