// Tells the host how a job goes, for the user.
#pragma once

#include "publish/job/JobData.h"

namespace publish {

void notifyJobStart(bool oneDocument);
void notifyOutputFile(ZqText path, bool view); // when the file is where it belongs
void notifyJobEnd(ZqPublishJobResult result);

}
