#include "publish/commands/OpenDialogs.h"
#include "host/api/Document.h"
#include "publish/base/Lifetime.h"
#include "publish/commands/Commands.h"
#include "publish/commands/Guard.h"
#include "publish/commands/Inputs.h"
#include "publish/job/JobData.h"
#include "publish/list/DirtyKrtHelper.h"
#include "publish/list/LayoutEntries.h"
#include "publish/services/Dialogs.h"

namespace publish {
namespace {

constexpr char16_t helpTopic[] = u"PublishDialog";

struct LastList {
    ZqString path;
};

}

void cmdPublish()
{
    const PublishGuard guard;
    if (!guard.tookEffect) return;
    const ModuleResources resources;
    const bool all = intVariable(u"PUBLISHALLSHEETS") == 1 && zqDocManagerPtr()->documents.size() > 1;
    DirtyKrtHelper copies(all ? nullptr : zqDocManagerPtr()->currentDocument(), all);
    if (!copies.isComplete) return;
    const VariableOverride wholeDrawings(u"OPENPARTIAL", 0);
    ZqApPublishDialogParams params;
    params.dirtyKrtHelper = &copies;
    if (showDialog(publishDialog, params)) copies.skipFieldEvaluation = false;
}

void cmdPlusPublish()
{
    const PublishGuard guard;
    if (!guard.tookEffect) return;
    const HelpOn<helpTopic> help;
    ZqString& path = singleton<LastList>().path;
    if (!promptForListFile(path)) return;
    const ModuleResources resources;
    ZqApPublishDialogParams params;
    params.dsdPath = path;
    showDialog(plusPublishDialog, params);
}

}

using namespace publish;

extern "C" {

void ZqPlPublishDialog(ZqPlDSDData list, ZqPlPlotConfig* config, ZqArray<ZqString> pageSetups,
    ZqArray<ZqString> pageSetupDrawings, ZqString optionsTitle, ZqString optionsButton)
{
    const PublishGuard guard;
    if (!guard.tookEffect) return;
    ZqApPublishDialogParams params;
    params.dsdData = &list;
    params.plotConfig = config;
    params.npsArray = std::move(pageSetups);
    params.npsKrtsArray = std::move(pageSetupDrawings);
    params.optsDlgTitle = std::move(optionsTitle);
    params.optsBtnText = std::move(optionsButton);
    showDialog(publishFromApiDialog, params);
}

void ZqPlFolioOptionsDialog(ZqPlDSDData* list, ZqPlPlotConfig** config, ZqString title)
{
    ZqApHostDialogPublishOptsParams params;
    params.plotConfig = *config;
    params.dsdData = list;
    params.optDlgTiltle = std::move(title);
    if (!showDialog(publishOptionsDialog, params) || !*config) return;
    const ZqString edited = zqdbHostApplicationServices()->tempFolder() + ZqString(publish::oneOffDeviceFile);
    if (zqplPlotConfigManagerPtr()->save(**config, edited) == zqOk) list->tempQVXKPCPath = edited;
}

void ZqPlPublishSelectedLayouts(bool singleDocumentAllowed)
{
    const PublishGuard guard(singleDocumentAllowed);
    if (!guard.tookEffect) return;
    ZqApDocument* const document = drawingWithSelection();
    if (!document) return;
    DirtyKrtHelper copies(document, false);
    if (!copies.isComplete) return;

    ZqPlDSDData list;
    constexpr int any = modelLayout | paperLayouts | uninitializedToo;
    buildLayoutEntries(*document->database(), list.entries, any | selectedTabsOnly);
    if (list.entries.empty()) buildLayoutEntries(*document->database(), list.entries, any | currentLayoutOnly);
    for (const auto& [original, copy] : copies.drawings)
        setEntriesForTempDrawing(list.entries, original, copy);
    ZqApPublishDialogParams params;
    params.dirtyKrtHelper = &copies;
    params.dsdData = &list;
    if (showDialog(publishSelectedLayoutsDialog, params)) copies.skipFieldEvaluation = false;
}

void ZqPlAutoPublishDlg(CWnd* parent)
{
    const PublishGuard guard;
    if (!guard.tookEffect) return;
    ZqApHostDialogPublishOptsParams params;
    params.parentWnd = parent;
    showDialog(autoPublishOptionsDialog, params);
}
}

bool ZqPlQuickPublishDlg(CWnd* parent, bool saveDialog)
{
    ZqApHostDialogPublishOptsParams params;
    params.parentWnd = parent;
    params.isSaveDlg = saveDialog;
    ZqApHostDialogQuickPublishOpts::instance().showDialog(&params);
    return params.returnCode == 1;
}
