#include "publish/job/Collation.h"
#include "publish/base/Files.h"
#include "publish/base/Scope.h"
#include "publish/list/FolioNames.h"
#include "publish/options/PageSetupOverrideManager.h"

#include <algorithm>

namespace publish {
namespace {

const ZqString& pageSetupDrawing(const ZqPlDSDEntry& entry)
{
    return entry.NPSSourceKRT.empty() ? entry.krtName : entry.NPSSourceKRT;
}

// Returns the sheet type that publishes the same kind of file as the device of the sheet's page setup. Returns
// std::nullopt if that is a real device or a configuration of the user's own, because publishing files always uses the
// standard configuration.
std::optional<int> sheetTypeOfDevice(const ZqPlDSDEntry& entry)
{
    if (entry.setupType != entry.ofDrawing && entry.setupType != entry.ofOtherDrawing) return {};
    const ZqString& drawing = entry.setupType == entry.ofDrawing ? entry.krtName : entry.NPSSourceKRT;
    const auto setup = zqplPageSetupOverrideManagerPtr()->importNamedPageSetup(entry.NPS, drawing);
    const auto config = setup ? zqplPlotConfigManagerPtr()->config(setup->plotCfgName) : nullptr;
    const OutputFormat* const format = config ? formatWith(&OutputFormat::model, config->modelName) : nullptr;
    const bool isStandard = format && config->name == zqplPlotConfigManagerPtr()->standardName(format->device);
    return isStandard ? std::optional(format->oneFile) : std::nullopt;
}

}

void applyPublishCollate(ZqPlDSDData& list, bool hasOtherDevice)
{
    if (intVariable(u"PUBLISHCOLLATE") != 1 || list.entries.size() < 2 || !plotsToDevices(list)) return;
    const ZqPlDSDEntry& first = list.entries.front();
    if (first.NPS.empty()) return;
    list.isHomogeneous = std::all_of(list.entries.begin() + 1, list.entries.end(), [&first](const auto& entry) {
        const ZqString& drawing = pageSetupDrawing(entry);
        return !zqStricmp(entry.NPS, first.NPS) &&
            (isSameFile(drawing, pageSetupDrawing(first)) || isSameFile(drawing, first.orgSheetPath));
    });
    if (!list.isHomogeneous || hasOtherDevice || !list.tempQVXKPCPath.empty()) return;
    list.sheetType = sheetTypeOfDevice(first).value_or(list.devices);
}

}
