#include "publish/job/JobStatus.h"
#include "host/api/PlotServices.h"
#include "publish/base/Texts.h"
#include "publish/services/BackgroundPlot.h"

namespace publish {
namespace {

void notify(ZqPlJobCode code, const ZqString* text = nullptr) { ZqPlGetHostAppServices()->jobStatus(code, text); }

}

void notifyJobStart(bool oneDocument)
{
    const ZqString message = text(zqMsg::publishing);
    notify(zqJobStarted, &message);
    if (oneDocument) notify(zqJobMakesOneDocument);
}

void notifyOutputFile(ZqText path, bool isViewed)
{
    const ZqString file(path);
    if (zqedIsInBackgroundMode())
        notifyBackgroundOfFile(path);
    else if (!file.empty())
        notify(zqJobWroteFile, &file);
    if (isViewed) notify(zqJobShowsFile);
}

void notifyJobEnd(ZqPublishJobResult result)
{
    notify(result == zqPublished ? zqJobSucceeded : result <= zqNothingPublished ? zqJobFailed : zqJobEnded);
}

}
