// Reports problems while the host plots: to the current error handler for plots, or to the user if there is none.
#pragma once

#include "host/api/Types.h"

namespace host {

void reportPlotFileError(ZqText reason); // why a plot file cannot be written

// What can be missing on a sheet.
enum class Missing { image, linkedDrawing, font, characters, entity, partOfImage, resolution };

// Warns that something is missing. An error handler gets the same warning once for each sheet, because it belongs in
// the log of each. Without a handler, the user sees it only once for each plot.
void warnMissing(Missing what, ZqText name);

// Warns that no font has this character of a text. Without a Korean font, for example, this may concern thousands of
// texts, so the user sees only the first one for each script. Each missing symbol has its own warning.
void warnMissingCharacter(char32_t character, ZqText text);

// Must be called before each plot (true) and before each sheet (false), so that warnings are repeated as above.
void beginWarnings(bool ofPlot);

}
