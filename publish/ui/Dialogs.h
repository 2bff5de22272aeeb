// The dialogs of publishing, each as a few questions in a shell. False: the user cancelled, and nothing was changed.
#pragma once

#include "publish/neighbours/Dialogs.h"

namespace publishui {

bool publishSheets(ZqApPublishDialogParams& params);

// The format of new lists: the one chosen last, else the package format that is set, else PDF.
ZqPlDSDData::FolioFormat usualFormat();

ZqString formatKeywords(); // in the order of their numbers

// The options of a list go into it and nowhere else, unless they are to be kept for the lists that follow.
bool publishOptions(ZqApHostDialogPublishOptsParams& params);
bool publishOptions(ZqApHostDialogPublishOptsParams& params, bool areKept);
bool modelOptions(ZqApHostDialog3dQvxPublishOptsParams& params);
bool autoPublishOptions(ZqApHostDialogPublishOptsParams& params);

// The options of exports, with the precisions that they offer.
class QuickPublishOptions : public IZqApHostDialogQuickPublishOpts {
public:
    QuickPublishOptions();

    ZqStatus showDialog(ZqApHostDialogParams* params) override;
    ZqPlDSDData* dialogDSDData() override { return &list_; }

private:
    void readPrecisions();

    ZqPlDSDData list_;
};

bool password(ZqApHostDialogQVXPasswordParams& params);
bool confirmPassword(ZqApHostDialogQVXPasswordParams& params);

ZqString absolutePath(ZqText path);
ZqString folderOf(ZqText path); // empty for a mere name
ZqString listName(ZqText path); // with the ending of a publish list, without which none is read
void rememberList(ZqText path); // for the next time that somebody picks one
bool pickList(ZqApHostDialogNavFileParams& params);
bool outputFile(ZqApHostDialogNavFileParams& params);
bool modelFile(ZqApHostDialogNavFileParams& params);
bool saveExport(ZqApHostDialogPublishSaveParams& params);

bool pageSetup(ZqApHostDialogPageSetupParams& params);

}
