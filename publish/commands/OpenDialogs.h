// Functions for other modules that open the publish dialogs. When the user confirms a dialog, it starts the job itself
// through zqplPublishExecute. The extern "C" functions can also be found by name, in the service "CvanPublish".
#pragma once

#include "host/api/PlotConfig.h"
#include "host/api/PublishList.h"

extern "C" {

// If `config` is not null, it replaces the sheets' own devices. The user can choose from `pageSetups`;
// pageSetupDrawings has the drawing of each.
void ZqPlPublishDialog(ZqPlDSDData list, ZqPlPlotConfig* config, ZqArray<ZqString> pageSetups,
    ZqArray<ZqString> pageSetupDrawings, ZqString optionsTitle, ZqString optionsButton);

// Lets the user change the options of the list and the device. The changed device is saved to a temporary file, whose
// path is stored in the list.
void ZqPlFolioOptionsDialog(ZqPlDSDData* list, ZqPlPlotConfig** config, ZqString title);

void ZqPlPublishSelectedLayouts(bool singleDocumentAllowed);
void ZqPlAutoPublishDlg(CWnd* parent);
}

bool ZqPlQuickPublishDlg(CWnd* parent, bool saveDialog); // true: confirmed
