// Puts sheets for devices together.
#pragma once

#include "host/api/PublishList.h"

namespace publish {

// Sheets for devices that share one page setup become one document.
void applyPublishCollate(ZqPlDSDData& list);

}
