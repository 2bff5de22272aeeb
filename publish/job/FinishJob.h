// Ends a job: brings what was plotted to its place, and tells everybody how it went.
#pragma once

#include "publish/job/JobRun.h"

namespace publish {

// Brings the one file of all sheets to its place. When sheets are missing, an older file stays, and the new one gets
// the next free number. False when it could not be brought there.
bool deliverAll(JobRun& job, const ZqString& source, ZqString target);

ZqPublishJobResult finishJob(JobRun& job);

}
