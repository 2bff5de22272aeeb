// Prepares a publish list: asks for what it leaves open, and settles what follows from the rest. False from a question
// means that the user cancelled; nothing is to be published then.
#pragma once

#include "host/api/Layouts.h"
#include "host/api/PlotTexts.h"
#include "host/api/PublishList.h"

namespace publish {

// Every job has to pass this, for a protected package without a password must not be written. Asks for the password
// when the list has none. When nobody gives one, the log and the user are told.
bool promptForPassword(ZqPlDSDData& list);

// The password, output file and folder, and leave to overwrite.
bool promptForInputs(ZqPlDSDData& list);

// Asks if there is such a file. A script has nobody to ask, and replaces it.
bool mayReplace(const ZqString& file, unsigned question = zqMsg::mayReplace);

// Asks scripts too: what lies there cannot be made again from the drawings.
bool mayReplaceInScripts(const ZqString& file, unsigned question = zqMsg::mayReplace);

bool promptForListFile(ZqString& path); // the path is the default, and becomes the answer

// The layouts that an export takes, with the quick-publish options. Also false when there are none.
bool buildExportList(ZqPlDSDData& list, ZqDbDatabase& drawing, ZqPlDSDData::FolioFormat format, bool askToSave);

// Keeps the area for exports of model space. A window is picked first, and lies in the settings and the drawing.
bool setExportPlotArea(ZqDbPlotSettings& settings, int area);
bool pickExportWindow(ZqDbPlotSettings& settings); // also false for the settings of a sheet

}
