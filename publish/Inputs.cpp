#include "publish/Inputs.h"
#include "host/api/PlotConfig.h"
#include "publish/Dialogs.h"
#include "publish/Scope.h"
#include "publish/Texts.h"

#include <algorithm>

namespace publish {
namespace {

bool isPackage(const ZqPlDSDData& list) { return list.sheetType != 2 && list.sheetType != 5 && list.sheetType != 6; }

const ZqString& pageSetupDrawing(const ZqPlDSDEntry& entry)
{
    return entry.NPSSourceKRT.empty() ? entry.krtName : entry.NPSSourceKRT;
}

// The kind of file that the device of a sheet's page setup makes. None for a real device.
std::optional<int> sheetTypeOfDevice(const ZqPlDSDEntry& entry)
{
    if (entry.setupType != 1 && entry.setupType != 2) return {};
    ZqDbDatabase drawing;
    if (drawing.readKrtFile(entry.setupType == 1 ? entry.krtName : entry.NPSSourceKRT) != zqOk) return {};
    const auto setups = zqdbOpen<ZqDbDictionary>(drawing.plotSettingsDictionary);
    const auto setup = zqdbOpen<ZqDbPlotSettings>(setups ? setups->at(entry.NPS) : ZqDbObjectId());
    const auto config = setup ? zqplPlotConfigManagerPtr()->config(setup->plotCfgName) : nullptr;
    if (!config) return {};
    if (config->modelName == u"QVXx_Folio_for_plotting") return 4;
    if (config->modelName == u"QVX6_Folio_for_plotting") return 1;
    if (config->modelName == u"pdf") return 6;
    return {};
}

}

bool promptForPassword(ZqPlDSDData& list)
{
    if (!isPackage(list) || !list.pwdProtectPublishedQVX || !list.password.empty()) return true;
    ZqApHostDialogQVXPasswordParams params;
    if (showDialog(passwordDialog, params) && showDialog(confirmPasswordDialog, params)) list.password = params.qvxPwd;
    if (!list.password.empty()) return true;
    print(6127);
    zqedFailCommand();
    return false;
}

void applyPublishCollate(ZqPlDSDData& list)
{
    if (intVariable(u"PUBLISHCOLLATE") != 1 || list.entries.size() < 2 || list.sheetType != 2) return;
    const ZqPlDSDEntry& first = list.entries.front();
    if (first.NPS.empty()) return;
    list.isHomogeneous = std::all_of(list.entries.begin() + 1, list.entries.end(), [&first](const auto& entry) {
        const ZqString& drawing = pageSetupDrawing(entry);
        return !zqStricmp(entry.NPS, first.NPS) &&
            (!zqStricmp(drawing, pageSetupDrawing(first)) || !zqStricmp(drawing, first.orgSheetPath));
    });
    if (list.isHomogeneous) list.sheetType = sheetTypeOfDevice(first).value_or(2);
}

}
