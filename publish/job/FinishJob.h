// Finishes a job: moves the files to their destinations, sends the plots to their devices, and reports the result.
#pragma once

#include "publish/job/JobRun.h"

namespace publish {

// Delivers the file that contains all sheets. If some sheets are missing, it does not replace an existing file, but
// gets the next free number. Returns false if it could not be delivered.
bool deliverCombinedFile(JobRun& job, const ZqString& source, ZqString target);

ZqPublishJobResult finishJob(JobRun& job);

}
