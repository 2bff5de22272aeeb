// The plot configurations: four built-in ones, and those that users have as text files in the host's folder.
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

    ZqArray<ZqString> names() const;

    std::shared_ptr<const ZqPlPlotConfig> current; // set while a document is plotted
};
Configurations& configurations();

// The folder where a device picks up its jobs. Empty for configurations that only write files.
ZqString deviceFolder(const ZqPlPlotConfig& config);

// Returns the given default if there is no option with this name and type.
template<class T> T optionOf(const ZqPlPlotConfig& config, ZqText name, T otherwise)
{
    const auto found = config.options.find(name);
    const T* const value = found == config.options.end() ? nullptr : std::get_if<T>(&found->second);
    return value ? *value : otherwise;
}

}
