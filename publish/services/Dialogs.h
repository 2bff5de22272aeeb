// The publish dialogs. Another module implements them and registers them under the names below.
#pragma once

#include "publish/services/DialogParams.h"

// The dialog for quick-publish options, with access to the publish list that it edits.
class IZqApHostDialogQuickPublishOpts : public IZqApHostDialog {
public:
    virtual ZqPlDSDData* dialogDSDData() = 0;
};

// Forwards calls to the dialog object of the other module, and loads that module if necessary.
class ZqApHostDialogQuickPublishOpts : public IZqApHostDialogQuickPublishOpts {
public:
    static ZqApHostDialogQuickPublishOpts& instance();

    bool hasHost() const { return host_; }
    void setHost(IZqApHostDialogQuickPublishOpts* host) { host_ = host; } // reset it to null before deleting the host

    ZqStatus showDialog(ZqApHostDialogParams* params) override; // zqFailed without a host
    ZqPlDSDData* dialogDSDData() override;                      // null without a host

private:
    IZqApHostDialogQuickPublishOpts* host();

    IZqApHostDialogQuickPublishOpts* host_ = nullptr;
};

namespace publish {

inline constexpr ZqText dialogModule = u"libzqpublishui.so";

// Dialogs with ZqApPublishDialogParams.
inline constexpr ZqText publishDialog = u"ZqApHostDialogPublish";
inline constexpr ZqText publishSelectedLayoutsDialog = u"ZqApHostDialogPublishSelectedLayouts";
inline constexpr ZqText plusPublishDialog = u"ZqApHostDialogPlusPublish";
inline constexpr ZqText publishFromApiDialog = u"ZqApHostDialogPublishFromAPI";

// Dialogs with ZqApHostDialogPublishOptsParams.
inline constexpr ZqText publishOptionsDialog = u"ZqApHostDialogPublishOpts";
inline constexpr ZqText autoPublishOptionsDialog = u"ZqApHostDialogAutoPublishOpts";

// Dialogs with ZqApHostDialogQVXPasswordParams. The second one asks for the same password again.
inline constexpr ZqText passwordDialog = u"ZqApHostDialogQVXPassword";
inline constexpr ZqText confirmPasswordDialog = u"ZqApHostDialogConfirmPassword";

// Dialogs with ZqApHostDialogNavFileParams.
inline constexpr ZqText pickListDialog = u"ZqApHostDialogPickDSDFile";
inline constexpr ZqText outputFileDialog = u"ZqApHostDialogFolioFilePathName";
inline constexpr ZqText modelFileDialog = u"ZqApHostDialog3dQvxNav";

// A dialog with ZqApHostDialog3dQvxPublishOptsParams.
inline constexpr ZqText modelOptionsDialog = u"ZqApHostDialog3dQvxPublishOpts";

// Dialogs with ZqApHostDialogPublishSaveParams and ZqApHostDialogPageSetupParams.
inline constexpr ZqText saveExportDialog = u"ZqApHostDialogPublishSave";
inline constexpr ZqText pageSetupDialog = u"ZqApHostDialogPageSetup";

// Returns whether the dialog was shown and confirmed.
bool showDialog(ZqText dialog, ZqApHostDialogParams& params);

}
