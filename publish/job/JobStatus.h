// Reports the progress of a job to the host, which shows it to the user.
#pragma once

#include "publish/job/JobData.h"

namespace publish {

void notifyJobStart(bool oneDocument);
void notifyOutputFile(ZqText path, bool view); // call this when the file is at its destination
void notifyJobEnd(ZqPublishJobResult result);

}
