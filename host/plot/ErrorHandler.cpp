#include "host/plot/ErrorHandler.h"
#include "host/api/PlotServices.h"
#include "host/api/PlotTexts.h"
#include "host/api/Resources.h"
#include "host/editor/Commands.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/Terminal.h"
#include "host/runtime/Text.h"

#include <glib.h>
#include <set>
#include <utility>

namespace {

struct CurrentHandler {
    const ZqPlPlotLoggingErrorHandler* handler = nullptr;
};

const ZqPlPlotLoggingErrorHandler*& current() { return host::singleton<CurrentHandler>().handler; }

struct Warnings {
    std::set<std::pair<host::Missing, ZqString>> given;
    std::set<std::pair<GUnicodeScript, char32_t>> characters; // 0 stands for all letters of a script
};

ZqString withDetail(const ZqString& text, ZqText detail)
{
    return detail.empty() ? text : text + u": " + ZqString(detail);
}

// The log also gets the number of the message, because its wording may change.
void report(const ZqPlPlotLoggingErrorHandler& handler, ZqPlPlotLogger* log, unsigned id, ZqText text, ZqPlLogKind kind)
{
    if (!handler.enabled) return;
    if (log) log->logLine(host::numberText(id) + u": " + ZqString(text), kind);
    if (!handler.quiet) host::terminal().printError(text);
}

}

void host::reportPlotFileError(ZqText reason)
{
    if (current())
        current()->error(zqLoadResourceLibrary(u"ZqPlotTexts"), zqMsg::unwritablePlotFile, reason);
    else
        terminal().printError(reason);
}

void host::warnMissing(Missing what, ZqText name)
{
    if (what != Missing::font) commands().isResultIncomplete = true; // a missing font is replaced by another one
    if (!singleton<Warnings>().given.emplace(what, name).second) return;
    constexpr unsigned texts[] = {zqMsg::imageMissing, zqMsg::linkedDrawingMissing, zqMsg::fontMissing,
        zqMsg::charactersMissing, zqMsg::entityMissing, zqMsg::imageIncomplete, zqMsg::imageReduced};
    const ZqModule library = zqLoadResourceLibrary(u"ZqPlotTexts");
    const unsigned text = texts[size_t(what)];
    if (current())
        current()->warning(library, text, name);
    else
        terminal().printError(withDetail(zqLoadString(library, text), name));
}

void host::warnMissingCharacter(char32_t character, ZqText text)
{
    commands().isResultIncomplete = true;
    const GUnicodeScript script = g_unichar_get_script(character);
    const bool isSymbol = script == G_UNICODE_SCRIPT_COMMON || script == G_UNICODE_SCRIPT_UNKNOWN;
    if (singleton<Warnings>().characters.emplace(script, isSymbol ? character : 0).second)
        warnMissing(Missing::characters, text);
}

void host::beginWarnings(bool ofPlot)
{
    if (ofPlot || current()) singleton<Warnings>() = {};
}

void ZqPlPlotLoggingErrorHandler::error(ZqModule library, unsigned id, ZqText detail) const
{
    report(*this, logger_, id, withDetail(zqLoadString(library, id), detail), zqLogError);
}

void ZqPlPlotLoggingErrorHandler::warning(ZqModule library, unsigned id, ZqText detail) const
{
    report(*this, logger_, id, withDetail(zqLoadString(library, id), detail), zqLogWarning);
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
