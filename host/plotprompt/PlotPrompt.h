// Asks for plot settings in a terminal.
#pragma once

#include "host/api/PlotServices.h"

namespace host {

// What promptForDetailedPlotSettings can ask for, a bit each.
enum PlotQuestion { askPaper = 1, askOrientation = 2, askArea = 8, askScale = 32 };

// Offers the functions of the service.
void offerPlotPrompt();

}
