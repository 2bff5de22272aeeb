#include "publish/commands/Exports.h"
#include "host/api/Dialogs.h"
#include "host/api/Document.h"
#include "host/api/Paths.h"
#include "host/api/PlotServices.h"
#include "publish/base/Files.h"
#include "publish/commands/Commands.h"
#include "publish/commands/Execute.h"
#include "publish/commands/Guard.h"
#include "publish/commands/Inputs.h"
#include "publish/commands/OpenDialogs.h"
#include "publish/job/ProxyPlotter.h"
#include "publish/list/DirtyKrtHelper.h"
#include "publish/list/FolioNames.h"
#include "publish/list/LayoutEntries.h"
#include "publish/options/Options.h"
#include "publish/options/PageSetupOverrideManager.h"
#include "publish/services/Dialogs.h"
#include "publish/services/Linker.h"
#include "qvxcore/Utf.h"

#include <algorithm>

namespace publish {
namespace {

using Format = ZqPlDSDData::FolioFormat;

ZqPlPageSetupOverrideManager& settings() { return *zqplPageSetupOverrideManagerPtr(); }

// Returns a copy of the current layout's export settings, to be changed and saved. If that is impossible, tells the
// user and returns null.
ZqDbPtr<ZqDbPlotSettings> layoutSettings()
{
    return drawingWithSelection() ? settings().getOverrideSettings() : nullptr;
}

bool hasWindow(const ZqDbPlotSettings& own)
{
    return std::ranges::any_of(own.window, [](double corner) { return corner != 0; });
}

// If exports use a window, makes sure that the current drawing has one. The export area is a setting of the user, but
// each drawing has its own window.
bool hasWindowIfNeeded()
{
    if (settings().getModelSpaceExportArea() != windowArea) return true;
    const auto own = settings().getExportPlotSettings();
    if (own && hasWindow(*own)) return true;
    return zqedIsAttended() ? PromptWindowSelection(true) : refuse(zqMsg::noWindow);
}

// The publish list for an export, and the temporary copy of the drawing if it has unsaved changes.
class ExportList {
public:
    ExportList(Format format, bool askForFile);

    bool isComplete = false; // false: there is nothing to export, or the user has cancelled
    ZqPlDSDData list;

private:
    DirtyKrtHelper copies_;
};

ExportList::ExportList(Format format, bool askForFile)
{
    list.promptForQvxName = askForFile;
    ZqApDocument* const document = drawingWithSelection();
    isComplete = document && hasWindowIfNeeded() && buildExportList(list, *document->database(), format, askForFile);
    if (!isComplete) return;
    document->pushDbmod(); // an export does not count as an unsaved change
    settings().applyExportAreaToOverride();
    document->popDbmod();
    copies_.saveCurrentDocument(document);
    isComplete = copies_.isComplete;
    for (const auto& [original, copy] : copies_.drawings)
        setEntriesForTempDrawing(list.entries, original, copy);
}

std::unique_ptr<ZqPlPlotConfig> configFor(Format format)
{
    ZqPlPlotConfigManager* const configs = zqplPlotConfigManagerPtr();
    return configs->config(zqplGetQvxConfigName(configs, format));
}

// Asks for the output file of -EXPORT.
bool askForFile(ZqPlDSDData& list, Format format)
{
    BrixPlotInternalServices& plotting = *ZqPlGetHostAppServices()->internalServices();
    const ZqString name = QVXCore::toUtf16(zqNativePath(list.destinationName).replace_extension().native());
    const ZqString layout = zqdbHostApplicationServices()->layoutManager()->activeLayoutName();
    setOutput(list, format, true);
    list.destinationName = plotting.getPlotFileName(configFor(format).get(), name, layout);
    FixDestinationExtension(list);
    if (!plotting.promptPlotFileName(list.destinationName)) return false;
    FixDestinationExtension(list);
    // If the user answers the questions, the job itself asks whether to replace the file.
    const bool mustAsk = promptsAreAnswered(fromScript | fromProgram) && intVariable(u"FILEDIA").value_or(0) == 0;
    if (!mustAsk || !wouldReplaceFile(list.destinationName)) return true;
    const auto answer = askKeyword(text(zqMsg::mayReplaceTyped, list.destinationName), zqMsg::yesNoKeywords);
    return answer && *answer == u"Yes";
}

void exportLayouts(Format format, bool typed)
{
    const TemporaryResourceOverride texts;
    ExportList sheets(format, !typed);
    if (!sheets.isComplete || (typed && !askForFile(sheets.list, format))) return;
    sheets.list.promptForQvxName = false;
    const VariableOverride inForeground(u"BACKGROUNDPLOT", 0);
    zqplPublishExecute(sheets.list, nullptr, false);
}

int currentSheet(const ZqPlDSDData& list)
{
    const ZqString layout = zqdbHostApplicationServices()->layoutManager()->activeLayoutName();
    const auto sheet = std::ranges::find(list.entries, layout, &ZqPlDSDEntry::layout);
    return sheet == list.entries.end() ? 0 : int(sheet - list.entries.begin());
}

void previewExport()
{
    const TemporaryResourceOverride texts;
    const PlotClient client(3);
    const Format format = settings().getExportFormat();
    ExportList sheets(format, false);
    if (!sheets.isComplete) return;
    sheets.list.logFilePath = ZqPlGetHostAppServices()->generateLogFileName();
    Job job(sheets.list);
    ZqPublishJobResult result = zqNothingPublished;
    for (int sheet = currentSheet(sheets.list);; sheet += result == zqPreviewNext ? 1 : -1) {
        result = ZqPublishProxyPlotter().plotIt(job.data, true, sheet, nullptr);
        if (result != zqPreviewNext && result != zqPreviewPrevious) break;
    }
    if (result == zqPreviewExport) exportLayouts(format, false);
    if (result >= zqPublishedWithErrors && result <= zqNothingPublished) zqedFailCommand();
}

void editPageSetup()
{
    const auto own = layoutSettings();
    if (!own) return;
    own->plotCfgName = zqplGetQvxConfigName(zqplPlotConfigManagerPtr(), settings().getExportFormat());
    ZqApHostDialogPageSetupParams params;
    params.plotSettings = own.get();
    if (!showDialog(pageSetupDialog, params) || !settings().saveOverrideSettings(*own)) return;
    if (!settings().getPageSetupOverride()) print(zqMsg::setupIsNotUsed);
}

void exportWindow(bool reuseWindow)
{
    const auto own = settings().getOverrideSettings();
    const bool isPicked = own && own->modelType && hasWindow(*own);
    if (!(reuseWindow && isPicked) && !PromptWindowSelection(true)) return;
    settings().setModelSpaceExportArea(windowArea);
    KqHostTaskDialog next;
    if (!next.loadFromFile(u"Export.SelectWindowSuccessful")) return;
    constexpr int preview = 1001, exportIt = 1002;
    const int button = next.showDialog();
    if (button == preview) previewExport();
    if (button == exportIt) exportLayouts(settings().getExportFormat(), false);
}

// The next three functions return false if the user cancels.
bool askForFormat(Format& format)
{
    const ZqString present = text(outputFormats[format].keywordText);
    const auto answer = askKeyword(text(zqMsg::whichExportFormat, present), zqMsg::exportFormatKeywords);
    const auto* const chosen = formatWith(&OutputFormat::keyword, answer.value_or(u""));
    if (chosen) format = chosen->id;
    return answer.has_value();
}

bool askForArea(ZqDbPlotSettings& own)
{
    if (!own.modelType) {
        const bool all = settings().getPaperSpaceExportArea() == allLayouts;
        const auto answer = askKeyword(
            text(zqMsg::whichLayouts, text(all ? zqMsg::allLayouts : zqMsg::currentLayout)), zqMsg::layoutKeywords);
        return answer && settings().setPaperSpaceExportArea(*answer == u"All" ? allLayouts : displayArea);
    }
    int area = settings().getModelSpaceExportArea();
    const unsigned present = area == extentsArea ? zqMsg::extents : area == windowArea ? zqMsg::window : zqMsg::display;
    const auto answer = askKeyword(text(zqMsg::whichArea, text(present)), zqMsg::areaKeywords);
    if (answer == u"Display") area = displayArea;
    if (answer == u"Extents") area = extentsArea;
    if (answer == u"Window") area = windowArea;
    return answer && setExportPlotArea(own, area);
}

bool askForPageSetup(ZqDbPlotSettings& own, bool& isWanted)
{
    constexpr ZqText service = u"BrixPlotCmdLn";
    constexpr int cancelled = -2, allButTheArea = 935, allAnswered = 100;
    zqrxLoadModule(u"ZqPlotPrompt", false, false);
    const auto askWhether = findFunction<int(bool&)>(service, u"promptForDetailedPlotCfg");
    if (!askWhether || askWhether(isWanted) == cancelled) return false;
    const auto ask = findFunction<int(ZqDbPlotSettings&, int)>(service, u"promptForDetailedPlotSettings");
    return !isWanted || (ask && ask(own, allButTheArea) == allAnswered);
}

}

void cmdExportQvx() { exportLayouts(ZqPlDSDData::QVX6, false); }
void cmdExportQvxx() { exportLayouts(ZqPlDSDData::QVXx, false); }
void cmdExportPdf() { exportLayouts(ZqPlDSDData::PDF, false); }

void cmdExportSettings()
{
    const TemporaryResourceOverride texts;
    const auto answer = askKeyword(text(zqMsg::whichExportSetting), zqMsg::exportSettingKeywords);
    if (answer == u"Preview") previewExport();
    if (answer == u"Options") ZqPlQuickPublishDlg(nullptr, false);
    if (answer == u"PAgesetup") editPageSetup();
    if (answer == u"Windowselect") exportWindow(false);
    if (answer == u"Exportwindow") exportWindow(true);
}

void cmdExportCli()
{
    const TemporaryResourceOverride texts;
    Format format = settings().getExportFormat();
    if (!askForFormat(format)) return;
    const auto own = layoutSettings();
    if (!own || !askForArea(*own)) return;
    bool usesPageSetup = false;
    if (settings().getPaperSpaceExportArea() != allLayouts && !askForPageSetup(*own, usesPageSetup)) return;
    settings().setPageSetupOverride(usesPageSetup);
    settings().setExportFormat(format);
    if (!usesPageSetup || settings().saveOverrideSettings(*own)) exportLayouts(format, true);
}

}

bool PromptWindowSelection(bool askFirst)
{
    const auto own = publish::layoutSettings();
    if (!own || !(own->modelType || publish::refuse(zqMsg::windowNeedsModel))) return false;
    constexpr int cancelled = 2;
    KqHostTaskDialog question;
    if (askFirst && (!question.loadFromFile(u"Export.SelectWindow") || question.showDialog() == cancelled))
        return false;
    return publish::pickExportWindow(*own) && publish::settings().saveOverrideSettings(*own);
}
