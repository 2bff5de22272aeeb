#include "publish/job/JobStatus.h"
#include "host/api/PlotServices.h"
#include "publish/base/Texts.h"
#include "publish/neighbours/BackgroundPlot.h"

namespace publish {
namespace {

void tell(ZqPlJobCode code, const ZqString* text = nullptr) { ZqPlGetHostAppServices()->jobStatus(code, text); }

}

void notifyJobStart(bool oneDocument)
{
    const ZqString message = text(zqMsg::publishing);
    tell(zqJobStarted, &message);
    if (oneDocument) tell(zqJobMakesOneDocument);
}

void notifyOutputFile(ZqText path, bool isViewed)
{
    const ZqString file(path);
    if (zqedIsInBackgroundMode())
        tellBackgroundOfFile(path);
    else if (!file.empty())
        tell(zqJobWroteFile, &file);
    if (isViewed) tell(zqJobShowsFile);
}

void notifyJobEnd(ZqPublishJobResult result)
{
    tell(result == zqPublished ? zqJobSucceeded : result <= zqNothingPublished ? zqJobFailed : zqJobEnded);
}

}
