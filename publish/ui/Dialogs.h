// The publish dialogs, implemented as questions in a shell. If the user cancels, they return false and change nothing.
#pragma once

#include "publish/services/Dialogs.h"

namespace publishui {

bool publishSheets(ZqApPublishDialogParams& params);

// The format of new lists: the one that was chosen last, otherwise the default package format, otherwise PDF.
ZqPlDSDData::FolioFormat defaultFormat();

ZqString formatKeywords(); // sorted by format id, separated by spaces

// Edit the options of params.dsdData. With `saveAsDefaults`, they also become the defaults for further lists. Without
// this argument, that only happens if there is no list.
bool publishOptions(ZqApHostDialogPublishOptsParams& params);
bool publishOptions(ZqApHostDialogPublishOptsParams& params, bool saveAsDefaults);
bool modelOptions(ZqApHostDialog3dQvxPublishOptsParams& params);
bool autoPublishOptions(ZqApHostDialogPublishOptsParams& params);

// The dialog for the options of the EXPORT commands. Its list contains the precisions to choose from.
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
ZqString folderOf(ZqText path); // empty if the path is only a file name
ZqString listName(ZqText path); // appends ".dsd" if it is missing
void rememberList(ZqText path); // adds the path to the recently used lists
bool pickList(ZqApHostDialogNavFileParams& params);
bool outputFile(ZqApHostDialogNavFileParams& params);
bool modelFile(ZqApHostDialogNavFileParams& params);
bool saveExport(ZqApHostDialogPublishSaveParams& params);

bool pageSetup(ZqApHostDialogPageSetupParams& params);

}
