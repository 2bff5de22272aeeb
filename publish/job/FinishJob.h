// Ends a job: brings what was plotted to its place, and tells everybody how it went.
#pragma once

#include "publish/job/JobRun.h"

namespace publish {

ZqPublishJobResult finishJob(JobRun& job);

}
