#include "host/plot/AppServices.h"
#include "host/api/Editor.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/Terminal.h"
#include "qvxcore/Utf.h"

#include <filesystem>

namespace host {

BrixPlotInternalServices* AppServices::internalServices() { return &singleton<InternalServices>(); }

void AppServices::jobStatus(ZqPlJobCode code, const ZqString* text)
{
    switch (code) {
    case zqJobStarted:
        log_.forgetProblems();
        lastFile_.clear();
        if (text) terminal().print(*text);
        break;
    case zqJobWroteFile:
        if (!text) break;
        lastFile_ = *text;
        terminal().print(u"Wrote " + lastFile_ + u'\n');
        break;
    case zqJobShowsFile:
        if (!lastFile_.empty()) terminal().print(u"View: " + lastFile_ + u'\n');
        break;
    case zqJobFailed:
        if (log_.errorsLogged() || !log_.warningsLogged()) zqedFailCommand();
        break;
    default:
        break;
    }
}

void AppServices::postProcessLogFileName(ZqText)
{
    if (!log_.problems().empty()) terminal().printError(log_.problems() + u"Log: " + log_.path());
}

ZqString AppServices::plotToFileLocation()
{
    std::error_code ignored;
    return QVXCore::toUtf16(std::filesystem::current_path(ignored).native());
}

void AppServices::alertBackgroundPlotInProgress(CWnd*)
{
    terminal().printError(u"A plot is running in the background. Try again when it has ended.");
    zqedFailCommand();
}

void AppServices::showBgPlotInProgressDlg(CWnd*) { terminal().print(u"The sheets are plotted in the background\n"); }

}

bool zqbgAllowBGPlot = false;

BrixPlotHostAppServices* ZqPlGetHostAppServices() { return &host::singleton<host::AppServices>(); }
int zqplProcessPlotState() { return host::singleton<host::BackgroundPlot>().state; }
bool zqedIsInBackgroundMode() { return host::singleton<host::BackgroundPlot>().isThisProcess; }
