#include "publish/commands/Inputs.h"
#include "host/api/Document.h"
#include "host/api/Entities.h"
#include "host/api/Paths.h"
#include "host/api/PlotServices.h"
#include "publish/base/RegistryPaths.h"
#include "publish/base/Scope.h"
#include "publish/base/Texts.h"
#include "publish/commands/Dialogs.h"
#include "publish/job/JobLog.h"
#include "publish/list/FolioNames.h"
#include "publish/list/LayoutEntries.h"
#include "publish/neighbours/BackgroundPlot.h"
#include "publish/options/Options.h"
#include "publish/options/PageSetupOverrideManager.h"

#include <algorithm>

namespace publish {
namespace {

bool isProtectedPackage(const ZqPlDSDData& list) { return list.pwdProtectPublishedQVX && makesPackages(list); }

bool promptForDestination(ZqPlDSDData& list)
{
    ZqApHostDialogNavFileParams params;
    params.initFilePath = list.projectPath;
    params.initFileName = list.destinationName;
    params.folioFormat = FolioFormatOfList(list);
    if (!showDialog(outputFileDialog, params)) return false;
    list.destinationName = params.fileName;
    return true;
}

bool pickListFile(ZqString& path)
{
    ZqApHostDialogNavFileParams params;
    if (!showDialog(pickListDialog, params)) return false;
    path = params.fileName;
    return true;
}

bool applyQuickPublishFormat(ZqPlDSDData& list, ZqPlDSDData::FolioFormat format, bool askToSave)
{
    const bool asked = list.promptForQvxName;
    zqplUpdateQuickPublishDSD(&list);
    if (!asked) list.promptForQvxName = false;
    setOutput(list, format, IsMultiSheetDSD(list));
    FixDestinationExtension(list);
    if (!askToSave || (!IsMultiSheetDSD(list) && list.entries.size() > 1)) return true;

    ZqApHostDialogPublishSaveParams params;
    params.dsdData = &list;
    const bool confirmed = showDialog(saveExportDialog, params);
    list.promptForQvxName = false;
    if (confirmed) setOutput(list, FolioFormatOfList(list), true);
    return confirmed;
}

// Sheets that become files of their own would replace those of the last time.
bool mayReplaceSheets(const ZqPlDSDData& list)
{
    for (ZqPlDSDEntry sheet : list.entries) {
        SetEntryFinalFilePath(list, sheet);
        const ZqString& file = sheet.plotToFileName.empty() ? sheet.finalFilePath : sheet.plotToFileName;
        if (isThere(file)) return mayReplace(file, 6130);
    }
    return true;
}

const ZqString& pageSetupDrawing(const ZqPlDSDEntry& entry)
{
    return entry.NPSSourceKRT.empty() ? entry.krtName : entry.NPSSourceKRT;
}

// The kind of file that the device of a sheet's page setup makes. None for a real device.
std::optional<int> sheetTypeOfDevice(const ZqPlDSDEntry& entry)
{
    if (entry.setupType != 1 && entry.setupType != 2) return {};
    const ZqString& drawing = entry.setupType == 1 ? entry.krtName : entry.NPSSourceKRT;
    const auto setup = zqplPageSetupOverrideManagerPtr()->importNamedPageSetup(entry.NPS, drawing);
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
    if (!isProtectedPackage(list) || !list.password.empty()) return true;
    ZqApHostDialogQVXPasswordParams params;
    if (showDialog(passwordDialog, params) && showDialog(confirmPasswordDialog, params)) list.password = params.qvxPwd;
    if (!list.password.empty()) return true;
    JobLog log({});
    log.startJob(list, false);
    log.error(6127);
    log.endJob(zqLogOnError);
    zqedFailCommand();
    return false;
}

bool promptForInputs(ZqPlDSDData& list)
{
    if (zqbgDenyPlotLock(nullptr)) return false;
    if (isProtectedPackage(list) && list.promptForPassword) list.password.clear();
    if (!promptForPassword(list)) return false;
    if (plotsToDevices(list)) return true;

    if (IsMultiSheetDSD(list)) FixDestinationExtension(list);
    UseFirstSheetKrtForQvx(list);
    if (list.projectPath.empty()) GetProjectPathInRegistry(list.projectPath);

    if (list.autoPublish) return true;
    if (!IsMultiSheetDSD(list)) return mayReplaceSheets(list);
    const bool hasFile = !list.promptForQvxName && mayReplace(list.destinationName);
    return hasFile || promptForDestination(list);
}

bool mayReplace(const ZqString& file, unsigned question)
{
    constexpr int yesOrNo = 52, yes = 6;
    return !isThere(file) || answersCome(fromScript | fromProgram) ||
        zqMessageBox(text(question, file), text(4138), yesOrNo) == yes;
}

bool promptForListFile(ZqString& path)
{
    if (!answersCome(fromScript | fromDialogScript) && intVariable(u"FILEDIA") != 0) return pickListFile(path);
    for (;;) {
        ZqString name;
        const ZqString offer = path.empty() ? u"" : u" <" + path + u">";
        if (zqedGetString(true, text(4003, offer), name) != zqNormal) return false;
        if (name.empty()) name = path;
        if (name.empty()) continue;
        if (name == u"~" && !answersCome(fromScript)) return pickListFile(path);

        CKqUiPathname parts;
        parts.Parse(name);
        const ZqString extension = parts.GetExtension();
        if (extension.empty()) name += u".dsd";
        if (!extension.empty() && zqStricmp(extension, u"dsd")) return refuse(4073, name);
        if (zqedFindFile(name, path) == zqNormal) return true;
        print(4004, name);
    }
}

bool buildExportList(ZqPlDSDData& list, ZqDbDatabase& drawing, ZqPlDSDData::FolioFormat format, bool askToSave)
{
    const ZqPlPageSetupOverrideManager& exports = *zqplPageSetupOverrideManagerPtr();
    int layouts = paperLayouts | exportSettings;
    if (exports.getModelSpaceExportArea() != layoutArea) layouts |= modelLayout;
    if (exports.getPaperSpaceExportArea() != allLayouts) layouts |= currentLayoutOnly;
    list.entries.clear();
    buildLayoutEntries(drawing, list.entries, layouts);
    if (list.entries.empty()) return refuseInBox(4053);
    return !zqedIsAnyViewPortOutOfDate_DB(&drawing) && applyQuickPublishFormat(list, format, askToSave);
}

bool setExportPlotArea(ZqDbPlotSettings& settings, int area)
{
    zqplPageSetupOverrideManagerPtr()->setModelSpaceExportArea(area);
    return area != windowArea || pickExportWindow(settings);
}

bool pickExportWindow(ZqDbPlotSettings& settings)
{
    if (!settings.modelType) return false;
    auto [x0, y0, x1, y1] = settings.window;
    BrixPlotInternalServices& services = *ZqPlGetHostAppServices()->internalServices();
    if (services.getWindow(x0 < x1 && y0 < y1, x0, y0, x1, y1) != 0) return false;
    ZqPlotSettingsValidator& validator = *zqdbHostApplicationServices()->plotSettingsValidator();
    return validator.setPlotWindowArea(settings, x0, y0, x1, y1) == zqOk &&
        validator.setPlotType(settings, windowArea) == zqOk;
}

void applyPublishCollate(ZqPlDSDData& list)
{
    if (intVariable(u"PUBLISHCOLLATE") != 1 || list.entries.size() < 2 || !plotsToDevices(list)) return;
    const ZqPlDSDEntry& first = list.entries.front();
    if (first.NPS.empty()) return;
    list.isHomogeneous = std::all_of(list.entries.begin() + 1, list.entries.end(), [&first](const auto& entry) {
        const ZqString& drawing = pageSetupDrawing(entry);
        return !zqStricmp(entry.NPS, first.NPS) &&
            (isSameFile(drawing, pageSetupDrawing(first)) || isSameFile(drawing, first.orgSheetPath));
    });
    if (list.isHomogeneous) list.sheetType = sheetTypeOfDevice(first).value_or(2);
}

ZqString standardScaleName(int type)
{
    if (type >= 1 && type <= 18) return text(unsigned(2002 + type));
    if (type >= 20 && type <= 34) return text(unsigned(2001 + type));
    return text(1122);
}

bool isSheetNameUnique(const ZqArray<ZqString>& names, ZqText name)
{
    return std::ranges::none_of(names, [name](const auto& other) { return !zqStricmp(other, name); });
}

}

void ZqPlSetPublishQvxDefault(int qvxx) { WriteDlgRegKey(GetZqPublishRegPath(), u"DefaultFolioFormat", qvxx ? 2 : 1); }
