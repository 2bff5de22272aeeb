// The dialogs of the module with the prompts, by the names under which it offers them.
#pragma once

#include "publish/neighbours/DialogParams.h"

// The quick-publish options are shown by an object of that module, which also answers for the list that they edit.
class IZqApHostDialogQuickPublishOpts : public IZqApHostDialog {
public:
    virtual ZqPlDSDData* dialogDSDData() = 0;
};

// Stands for that object, and loads its module when that is needed.
class ZqApHostDialogQuickPublishOpts : public IZqApHostDialogQuickPublishOpts {
public:
    static ZqApHostDialogQuickPublishOpts& instance();

    bool hasHost() const { return host_; }
    void setHost(IZqApHostDialogQuickPublishOpts* host) { host_ = host; } // null before that module goes

    ZqStatus showDialog(ZqApHostDialogParams* params) override; // zqFailed when there is no such object
    ZqPlDSDData* dialogDSDData() override;                      // null, likewise

private:
    IZqApHostDialogQuickPublishOpts* host();

    IZqApHostDialogQuickPublishOpts* host_ = nullptr;
};

namespace publish {

inline constexpr ZqText dialogModule = u"libzqpublishui.so";

// With ZqApPublishDialogParams.
inline constexpr ZqText publishDialog = u"ZqApHostDialogPublish";
inline constexpr ZqText publishSelectedLayoutsDialog = u"ZqApHostDialogPublishSelectedLayouts";
inline constexpr ZqText plusPublishDialog = u"ZqApHostDialogPlusPublish";
inline constexpr ZqText publishFromApiDialog = u"ZqApHostDialogPublishFromAPI";

// With ZqApHostDialogPublishOptsParams.
inline constexpr ZqText publishOptionsDialog = u"ZqApHostDialogPublishOpts";
inline constexpr ZqText autoPublishOptionsDialog = u"ZqApHostDialogAutoPublishOpts";

// With ZqApHostDialogQVXPasswordParams. The second one compares, and is confirmed only when both are equal.
inline constexpr ZqText passwordDialog = u"ZqApHostDialogQVXPassword";
inline constexpr ZqText confirmPasswordDialog = u"ZqApHostDialogConfirmPassword";

// With ZqApHostDialogNavFileParams.
inline constexpr ZqText pickListDialog = u"ZqApHostDialogPickDSDFile";
inline constexpr ZqText outputFileDialog = u"ZqApHostDialogFolioFilePathName";
inline constexpr ZqText modelFileDialog = u"ZqApHostDialog3dQvxNav";

// With ZqApHostDialog3dQvxPublishOptsParams.
inline constexpr ZqText modelOptionsDialog = u"ZqApHostDialog3dQvxPublishOpts";

// With ZqApHostDialogPublishSaveParams and ZqApHostDialogPageSetupParams.
inline constexpr ZqText saveExportDialog = u"ZqApHostDialogPublishSave";
inline constexpr ZqText pageSetupDialog = u"ZqApHostDialogPageSetup";

// True when the dialog could be shown and was confirmed.
bool showDialog(ZqText dialog, ZqApHostDialogParams& params);

}
