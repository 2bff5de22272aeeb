// What the host hears of a job, to tell the user.
#pragma once

#include "publish/job/JobData.h"

namespace publish {

void notifyJobStart(bool oneDocument);
void notifyOutputFile(ZqText path, bool view); // when the file is where it belongs
void notifyJobEnd(ZqPublishJobResult result);

}
