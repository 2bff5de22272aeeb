#include "host/api/PlotServices.h"
#include "host/api/Resources.h"
#include "host/editor/Terminal.h"
#include "host/runtime/The.h"
#include "qvxcore/Utf.h"

namespace {

struct CurrentHandler {
    const ZqPlPlotLoggingErrorHandler* handler = nullptr;
};

const ZqPlPlotLoggingErrorHandler*& current() { return host::the<CurrentHandler>().handler; }

// With its number, for the wording may change.
void report(
    const ZqPlPlotLoggingErrorHandler& handler, ZqPlPlotLogger* log, ZqModule library, unsigned id, ZqPlLogKind kind)
{
    if (!handler.enabled) return;
    const ZqString text = zqLoadString(library, id);
    if (log) log->logLine(QVXCore::toUtf16(std::to_string(id)) + u": " + text, kind);
    if (!handler.quiet) host::terminal().complain(text);
}

}

void ZqPlPlotLoggingErrorHandler::error(ZqModule library, unsigned id)
{
    report(*this, logger_, library, id, zqLogError);
}

void ZqPlPlotLoggingErrorHandler::warning(ZqModule library, unsigned id)
{
    report(*this, logger_, library, id, zqLogWarning);
}

ZqPlPlotErrorHandlerLock::ZqPlPlotErrorHandlerLock(ZqPlPlotLoggingErrorHandler* handler) : handler_(handler)
{
    if (!handler || current())
        status = zqNotApplicable;
    else
        current() = handler;
}

ZqPlPlotErrorHandlerLock::~ZqPlPlotErrorHandlerLock()
{
    if (status == zqOk) unLock(handler_);
}

void ZqPlPlotErrorHandlerLock::unLock(ZqPlPlotLoggingErrorHandler* handler)
{
    if (current() == handler) current() = nullptr;
}
