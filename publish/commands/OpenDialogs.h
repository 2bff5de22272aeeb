// The publish dialogs for other modules. They publish what the user confirms through zqplPublishExecute; nothing here
// runs a job. The plain names can be found through the service "CvanPublish".
#pragma once

#include "host/api/PlotConfig.h"
#include "host/api/PublishList.h"

extern "C" {

// The device, if given, takes the place of the sheets' own. The page setups, each with its drawing, are offered for
// them.
void ZqPlPublishDialog(ZqPlDSDData list, ZqPlPlotConfig* config, ZqArray<ZqString> pageSetups,
    ZqArray<ZqString> pageSetupDrawings, ZqString optionsTitle, ZqString optionsButton);

// Changes the list and the device. The list remembers where the changed device was saved.
void ZqPlFolioOptionsDialog(ZqPlDSDData* list, ZqPlPlotConfig** config, ZqString title);

void ZqPlPublishSelectedLayouts(bool singleDocumentAllowed);
void ZqPlAutoPublishDlg(CWnd* parent);
}

bool ZqPlQuickPublishDlg(CWnd* parent, bool saveDialog); // true: confirmed
