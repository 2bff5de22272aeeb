// Completes a publish list before it is published, and asks the user for missing inputs. If one of these functions
// returns false, the user has cancelled, and nothing must be published.
#pragma once

#include "host/api/Layouts.h"
#include "host/api/PlotTexts.h"
#include "host/api/PublishList.h"

class ZqApDocument;

namespace publish {

// Returns the current drawing, to publish the layouts that the user has selected. If that is impossible, tells the user
// and returns null.
ZqApDocument* drawingWithSelection();

// Asks for the password of a protected package if the list does not contain it. Call this before every job, because
// such a package must not be written without a password. If the user gives none, the command fails.
bool promptForPassword(ZqPlDSDData& list);

// Asks for the password, the output file, and permission to replace existing files.
bool promptForInputs(ZqPlDSDData& list);

// Asks whether to replace a file, if it exists. In scripts, returns true without asking.
bool mayReplace(const ZqString& file, unsigned question = zqMsg::mayReplace);

// Does the same, but also asks in scripts. For files that cannot be published again, such as lists.
bool mayReplaceInScripts(const ZqString& file, unsigned question = zqMsg::mayReplace);

bool promptForListFile(ZqString& path); // `path` is the default and the result

// Fills the list with the layouts to export and the quick-publish options. Also returns false if there are no layouts.
bool buildExportList(ZqPlDSDData& list, ZqDbDatabase& drawing, ZqPlDSDData::FolioFormat format, bool askToSave);

// Stores the area for exports of model space. For windowArea, the user first picks a window, which is stored in
// `settings` and in the drawing.
bool setExportPlotArea(ZqDbPlotSettings& settings, int area);
bool pickExportWindow(ZqDbPlotSettings& settings); // also false if the settings are not for model space

}
