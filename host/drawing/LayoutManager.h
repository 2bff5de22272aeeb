// The host's only layout manager, and what checks changes of plot settings.
#pragma once

#include "host/api/Layouts.h"

namespace host {

ZqLayoutManager& layoutManager();
ZqPlotSettingsValidator& plotSettingsValidator();

}
