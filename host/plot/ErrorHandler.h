// What the host's own plotting has to tell: to whoever handles the errors of plotting, else to the user.
#pragma once

#include "host/api/Types.h"

namespace host {

void tellPlotFileError(ZqText reason); // why a plot file cannot be written

// What a sheet cannot show as its drawing wants it.
enum class Lack { image, linkedDrawing, font, letters };

// Becomes a warning in the log of the job, if there is one. The log tells of each sheet what it lacks; the user of a
// plot without a log hears the same only once.
void warnOf(Lack what, ZqText name);
void beginWarnings(bool ofPlot); // else of a sheet

}
