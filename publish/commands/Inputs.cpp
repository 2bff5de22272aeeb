#include "publish/commands/Inputs.h"
#include "host/api/Document.h"
#include "host/api/Entities.h"
#include "host/api/Paths.h"
#include "host/api/PlotServices.h"
#include "publish/base/Files.h"
#include "publish/base/RegistryPaths.h"
#include "publish/base/Scope.h"
#include "publish/base/Texts.h"
#include "publish/job/JobLog.h"
#include "publish/list/FolioNames.h"
#include "publish/list/LayoutEntries.h"
#include "publish/list/SheetFiles.h"
#include "publish/options/Options.h"
#include "publish/options/PageSetupOverrideManager.h"
#include "publish/services/BackgroundPlot.h"
#include "publish/services/Dialogs.h"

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

// Asks once for all sheets if at least one of their files already exists.
bool mayReplaceSheets(const ZqPlDSDData& list)
{
    SheetFiles files(list);
    const ZqText extension = extensionOf(FolioFormatOfList(list));
    for (size_t i = 0; i < list.entries.size(); ++i) {
        const ZqString file = files.assign(i, wantedFile(list, list.entries[i], extension));
        if (wouldReplaceFile(file)) return mayReplace(file, zqMsg::mayReplaceSeveral);
    }
    return true;
}

}

ZqApDocument* drawingWithSelection()
{
    ZqApDocument* const document = zqDocManagerPtr()->currentDocument();
    if (!document) refuseInMessageBox(zqMsg::noOpenDrawing);
    if (!document || document->refreshSelection() == zqOk) return document;
    zqedFailCommand(); // the host has already reported why
    return nullptr;
}

bool promptForPassword(ZqPlDSDData& list)
{
    if (list.pwdProtectPublishedQVX && !makesPackages(list) && !plotsToDevices(list)) print(zqMsg::pdfNotProtected);
    if (!isProtectedPackage(list) || !list.password.empty()) return true;
    ZqApHostDialogQVXPasswordParams params;
    if (showDialog(passwordDialog, params) && showDialog(confirmPasswordDialog, params)) list.password = params.qvxPwd;
    if (!list.password.empty()) return true;
    JobLog log({});
    log.startJob(list, false);
    log.error(zqMsg::noPassword);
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
    return promptsAreAnswered(fromScript | fromProgram) || mayReplaceInScripts(file, question);
}

bool mayReplaceInScripts(const ZqString& file, unsigned question)
{
    constexpr int yesOrNo = 52, yes = 6;
    return !wouldReplaceFile(file) ||
        zqMessageBox(text(question, file), text(zqMsg::publishingCaption), yesOrNo) == yes;
}

bool promptForListFile(ZqString& path)
{
    if (!promptsAreAnswered(fromScript | fromDialogScript) && intVariable(u"FILEDIA") != 0) return pickListFile(path);
    for (;;) {
        ZqString name;
        const ZqString offer = path.empty() ? u"" : u" <" + path + u">";
        if (zqedGetString(true, text(zqMsg::whichList, offer), name) != zqNormal) return false;
        if (name.empty()) name = path;
        if (name.empty()) return refuse(zqMsg::noListGiven);
        if (name == u"~" && !promptsAreAnswered(fromScript)) return pickListFile(path);

        CKqUiPathname parts;
        parts.Parse(name);
        const ZqString extension = parts.GetExtension();
        if (extension.empty()) name += u".dsd";
        if (!extension.empty() && zqStricmp(extension, u"dsd")) return refuse(zqMsg::notAList, name);
        if (zqedFindFile(name, path) == zqNormal) return true;
        if (!askAgain(zqMsg::notFound, name)) return false;
    }
}

bool buildExportList(ZqPlDSDData& list, ZqDbDatabase& drawing, ZqPlDSDData::FolioFormat format, bool askToSave)
{
    const ZqPlPageSetupOverrideManager& exports = *zqplPageSetupOverrideManagerPtr();
    int layouts = paperLayouts | exportSettings;
    if (exports.getModelSpaceExportArea() != layoutArea) layouts |= modelLayout;
    if (exports.getPaperSpaceExportArea() != allLayouts) layouts |= currentLayoutOnly | uninitializedToo;
    list.entries.clear();
    list.acceptUninitialized = true; // what the screen shows can be exported without a paper size
    buildLayoutEntries(drawing, list.entries, layouts);
    if (!(layouts & uninitializedToo)) reportLayoutsWithoutPaper(drawing);
    if (list.entries.empty()) return refuseInMessageBox(zqMsg::layoutNeverSetUp);
    if (zqedIsAnyViewPortOutOfDate_DB(&drawing)) return refuse(zqMsg::viewportOutOfDate);
    return applyQuickPublishFormat(list, format, askToSave);
}

bool setExportPlotArea(ZqDbPlotSettings& settings, int area)
{
    ZqPlPageSetupOverrideManager& exports = *zqplPageSetupOverrideManagerPtr();
    // Don't store windowArea without a window: all further exports of model space would be refused.
    if (area == windowArea && !(pickExportWindow(settings) && exports.saveOverrideSettings(settings))) return false;
    exports.setModelSpaceExportArea(area);
    return true;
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

}
