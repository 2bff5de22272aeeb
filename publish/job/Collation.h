// Puts sheets for devices together.
#pragma once

#include "host/api/PublishList.h"

namespace publish {

// Sheets for devices that share one page setup become one document: a file, if the setup's device makes such files, and
// no other device takes its place.
void applyPublishCollate(ZqPlDSDData& list, bool hasOtherDevice);

}
