#include "host/plot/ErrorHandler.h"
#include "host/api/PlotServices.h"
#include "host/api/Resources.h"
#include "host/editor/Terminal.h"
#include "host/runtime/Text.h"
#include "host/runtime/The.h"

namespace {

struct CurrentHandler {
    const ZqPlPlotLoggingErrorHandler* handler = nullptr;
};

const ZqPlPlotLoggingErrorHandler*& current() { return host::the<CurrentHandler>().handler; }

// With its number, for the wording may change.
void report(const ZqPlPlotLoggingErrorHandler& handler, ZqPlPlotLogger* log, unsigned id, ZqText text, ZqPlLogKind kind)
{
    if (!handler.enabled) return;
    if (log) log->logLine(host::numberText(id) + u": " + ZqString(text), kind);
    if (!handler.quiet) host::terminal().complain(text);
}

}

void host::tellPlotFileError(ZqText reason)
{
    if (current())
        current()->error(zqLoadResourceLibrary(u"ZqPlotTexts"), 4098, reason);
    else
        terminal().complain(reason);
}

void ZqPlPlotLoggingErrorHandler::error(ZqModule library, unsigned id, ZqText detail) const
{
    const ZqString text = zqLoadString(library, id);
    report(*this, logger_, id, detail.empty() ? text : text + u": " + ZqString(detail), zqLogError);
}

void ZqPlPlotLoggingErrorHandler::warning(ZqModule library, unsigned id) const
{
    report(*this, logger_, id, zqLoadString(library, id), zqLogWarning);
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
