// Decides whether the sheets of a list for devices become one document.
#pragma once

#include "host/api/PublishList.h"

namespace publish {

// If all sheets of a list for devices share one page setup, they are plotted as one document, unless PUBLISHCOLLATE is
// off. If the device of that page setup makes PDF files or packages, and no other device replaces it, the list is
// changed to publish one such file.
void applyPublishCollate(ZqPlDSDData& list, bool hasOtherDevice);

}
