// Problems of the host's own plotting are told here: to whoever handles the errors of plotting, else to the user.
#pragma once

#include "host/api/Types.h"

namespace host {

void tellPlotFileError(ZqText reason); // why a plot file cannot be written

// Things that a sheet cannot show as its drawing wants them.
enum class Lack { image, linkedDrawing, font, letters, entity };

// Becomes a warning in the log of the job, if there is one. The log tells of each sheet what it lacks; the user of a
// plot without a log hears the same only once.
void warnOf(Lack what, ZqText name);
void beginWarnings(bool ofPlot); // else of a sheet

}
