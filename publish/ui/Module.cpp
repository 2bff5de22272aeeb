#include "publish/ui/Dialogs.h"

#include <optional>

namespace {

std::optional<publishui::QuickPublishOptions> quickPublishOptions;

template<class Params, bool (*ask)(Params&)> ZqStatus show(ZqApHostDialogParams* params)
{
    auto* const own = zqrxCast<Params>(params);
    if (!own) return zqNotApplicable;
    own->returnCode = ask(*own);
    return zqOk;
}

void load()
{
    using namespace publish;
    using namespace publishui;
    for (const ZqText dialog : {publishDialog, publishSelectedLayoutsDialog, plusPublishDialog, publishFromApiDialog})
        zqapRegisterDialog(dialog, show<ZqApPublishDialogParams, publishSheets>);
    zqapRegisterDialog(publishOptionsDialog, show<ZqApHostDialogPublishOptsParams, publishOptions>);
    zqapRegisterDialog(autoPublishOptionsDialog, show<ZqApHostDialogPublishOptsParams, autoPublishOptions>);
    zqapRegisterDialog(passwordDialog, show<ZqApHostDialogQVXPasswordParams, password>);
    zqapRegisterDialog(confirmPasswordDialog, show<ZqApHostDialogQVXPasswordParams, confirmPassword>);
    zqapRegisterDialog(pickListDialog, show<ZqApHostDialogNavFileParams, pickList>);
    zqapRegisterDialog(outputFileDialog, show<ZqApHostDialogNavFileParams, outputFile>);
    zqapRegisterDialog(modelFileDialog, show<ZqApHostDialogNavFileParams, modelFile>);
    zqapRegisterDialog(modelOptionsDialog, show<ZqApHostDialog3dQvxPublishOptsParams, modelOptions>);
    zqapRegisterDialog(saveExportDialog, show<ZqApHostDialogPublishSaveParams, saveExport>);
    zqapRegisterDialog(pageSetupDialog, show<ZqApHostDialogPageSetupParams, pageSetup>);
    auto& exports = ZqApHostDialogQuickPublishOpts::instance();
    if (!exports.hasHost()) exports.setHost(&quickPublishOptions.emplace()); // else another module shows its own
}

void unload()
{
    if (quickPublishOptions) ZqApHostDialogQuickPublishOpts::instance().setHost(nullptr);
    quickPublishOptions.reset();
}

}

extern "C" int zqrxGetApiVersion() { return ZQHOST_API; }

extern "C" int zqrxEntryPoint(int message, void* packet)
{
    if (message == 1) {
        zqrxRegisterAppMDIAware(packet);
        load();
    }
    if (message == 2) unload();
    return 0;
}
