// The host's layout manager, and the validator for changes of plot settings.
#pragma once

#include "host/api/Layouts.h"

namespace host {

ZqLayoutManager& layoutManager();
ZqPlotSettingsValidator& plotSettingsValidator();

}
