// The host's own commands.
#pragma once

#include "host/api/Types.h"

namespace host {

class Commands;
class OpenDrawing;

void addOwnCommands(Commands& commands);

// Tells the user why the current command cannot do its work, and lets it fail.
void refuse(ZqText reason);

// Whether a file can be written. If it exists, the user is asked whether to replace it.
bool mayReplace(ZqText path);

void plotSelectedLayouts(OpenDrawing& drawing); // defined in the folder plot/

// Opens a drawing, or creates a new one if the path is empty. Returns false if this fails, after telling the user why.
bool openDrawing(ZqText path);

// Asks about unsaved changes first. Returns false if a drawing remains open.
bool closeAllDrawings();

}
