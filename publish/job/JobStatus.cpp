#include "publish/job/JobStatus.h"
#include "host/api/PlotServices.h"
#include "publish/base/Texts.h"
#include "publish/neighbours/BackgroundPlot.h"

namespace publish {
namespace {

enum Code { outputFile = -3, oneOutput = -4, started = 0, succeeded = 2, failed = 3, other = 4, view = 5 };

void tell(int code, const ZqString* text = nullptr) { ZqPlGetHostAppServices()->jobStatus(code, text); }

}

void notifyJobStart(bool oneDocument)
{
    const ZqString message = text(zqMsg::publishing);
    tell(started, &message);
    if (oneDocument) tell(oneOutput);
}

void notifyOutputFile(ZqText path, bool isViewed)
{
    const ZqString file(path);
    if (zqedIsInBackgroundMode())
        tellBackgroundOfFile(path);
    else if (!file.empty())
        tell(outputFile, &file);
    if (isViewed) tell(view);
}

void notifyJobEnd(ZqPublishJobResult result)
{
    tell(result == zqPublished ? succeeded : result <= zqNothingPublished ? failed : other);
}

}
