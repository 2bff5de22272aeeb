// For the host's own plotting.
#pragma once

#include "host/api/Types.h"

namespace host {

// Why a plot file cannot be written, for whoever handles the errors of plotting, else for the user.
void tellPlotFileError(ZqText reason);

}
