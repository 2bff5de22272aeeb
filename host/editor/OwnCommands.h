// The commands that the host has itself.
#pragma once

#include "host/api/Types.h"

namespace host {

class Commands;
void addOwnCommands(Commands& commands);

// Opens a drawing, or makes a new one when there is no path. False: it has told why not.
bool openDrawing(ZqText path);

// Asks about unsaved changes first. False: the user wants to go on.
bool closeAllDrawings();

}
