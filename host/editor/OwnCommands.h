// The commands that the host has itself.
#pragma once

#include "host/api/Types.h"

namespace host {

class Commands;
class OpenDrawing;

void addOwnCommands(Commands& commands);

// The command that runs cannot do what it is for.
void refuse(ZqText reason);

// Asks before a file is replaced.
bool mayReplace(ZqText path);

void plotSelectedLayouts(OpenDrawing& drawing); // in plot/, which stands on this folder

// Opens a drawing, or makes a new one when there is no path. False: it has told why not.
bool openDrawing(ZqText path);

// Asks about unsaved changes first. False: the user wants to go on.
bool closeAllDrawings();

}
