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
        zqapOfferDialog(dialog, show<ZqApPublishDialogParams, publishSheets>);
    zqapOfferDialog(publishOptionsDialog, show<ZqApHostDialogPublishOptsParams, publishOptions>);
    zqapOfferDialog(autoPublishOptionsDialog, show<ZqApHostDialogPublishOptsParams, autoPublishOptions>);
    zqapOfferDialog(passwordDialog, show<ZqApHostDialogQVXPasswordParams, password>);
    zqapOfferDialog(confirmPasswordDialog, show<ZqApHostDialogQVXPasswordParams, confirmPassword>);
    zqapOfferDialog(pickListDialog, show<ZqApHostDialogNavFileParams, pickList>);
    zqapOfferDialog(outputFileDialog, show<ZqApHostDialogNavFileParams, outputFile>);
    zqapOfferDialog(modelFileDialog, show<ZqApHostDialogNavFileParams, modelFile>);
    zqapOfferDialog(modelOptionsDialog, show<ZqApHostDialog3dQvxPublishOptsParams, modelOptions>);
    zqapOfferDialog(saveExportDialog, show<ZqApHostDialogPublishSaveParams, saveExport>);
    zqapOfferDialog(pageSetupDialog, show<ZqApHostDialogPageSetupParams, pageSetup>);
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
