#include "host/editor/Documents.h"
#include "host/api/Paths.h"
#include "host/api/PlotEngine.h"
#include "host/api/Resources.h"
#include "host/drawing/Contents.h"
#include "host/drawing/Links.h"
#include "host/editor/Commands.h"
#include "host/editor/Variables.h"
#include "host/runtime/FailPoint.h"
#include "host/runtime/Linker.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/Terminal.h"
#include "host/runtime/Text.h"
#include "qvxcore/Scope.h"

#include <algorithm>
#include <utility>

namespace host {

OpenDrawing::OpenDrawing(std::unique_ptr<ZqDbDatabase> database, ZqText name) : database_(std::move(database))
{
    fileName = name;
}

ZqStatus OpenDrawing::refresh()
{
    if (locks > 0) return zqOk; // its objects are in use
    const ZqStatus status = database_->refresh();
    if (database_->contents().valuesToSave.empty()) applyValuesOfThisRun(*database_); // the drawing was read again
    return status;
}

ZqStatus OpenDrawing::refreshSelection()
{
    if (const ZqStatus status = refresh(); status != zqOk) return status;
    const ZqString missing = std::exchange(database_->contents().missingLayouts, {});
    if (missing.empty()) return zqOk;
    terminal().printError(fileName + u": somebody else has deleted or renamed the selected layout " + missing +
        u". The current layout is now " + zqdbOpen<ZqDbLayout>(database_->currentLayout)->layoutName + u'.');
    return zqFailed;
}

void OpenDrawing::popDbmod()
{
    if (pushedDbmod_.empty()) return;
    database_->dbmod = pushedDbmod_.back();
    pushedDbmod_.pop_back();
}

OpenDrawing* Documents::find(const ZqApDocument* document) const
{
    const auto found =
        std::find_if(open_.begin(), open_.end(), [document](const auto& open) { return open.get() == document; });
    return found == open_.end() ? nullptr : found->get();
}

void Documents::refreshAll() const
{
    for (const auto& open : open_) {
        open->database()->contents().unreadable.reset();
        open->refresh();
    }
}

ZqApDocument* Documents::document(const ZqDbDatabase* database) const
{
    const auto found =
        std::find_if(open_.begin(), open_.end(), [database](const auto& open) { return open->database() == database; });
    return found == open_.end() ? nullptr : found->get();
}

ZqApDocument* Documents::document(ZqText path) const
{
    const auto found = std::ranges::find_if(documents, [path](const ZqApDocument* open) {
        return open->isNamedDrawing() ? zqIsSameFile(open->fileName, path) : open->fileName == path;
    });
    return found == documents.end() ? nullptr : *found;
}

ZqStatus Documents::setCurrentDocument(ZqApDocument* document)
{
    if (!find(document)) return zqNoDocument;
    current_ = document;
    return zqOk;
}

ZqStatus Documents::activateDocument(ZqApDocument* document)
{
    const ZqStatus status = setCurrentDocument(document);
    if (status == zqOk && !multiDocumentActivation) active_ = document;
    return status;
}

void Documents::executeInApplicationContext(void (*function)(void*), void* data)
{
    const QVXCore::ValueOverride context(inApplicationContext, true);
    function(data);
}

ZqStatus Documents::appContextOpenDocument(ZqText path)
{
    if (!inApplicationContext) return zqNotApplicable;
    if (shouldFail("openDocument")) return zqFailed;
    const ZqString module = singleton<Linker>().singleDrawingModule();
    if (!documents.empty() && !module.empty()) {
        terminal().printError(module + u" supports only one open drawing. Close the other one first.");
        return zqNotApplicable;
    }

    auto database = std::make_unique<ZqDbDatabase>(path.empty());
    ZqString name;
    if (path.empty()) {
        std::error_code ignored;
        do
            name = u"Drawing" + numberText(++newDrawings_) + u".krt";
        while (exists(zqNativePath(name), ignored)); // OPEN with this name would open the file instead
    } else {
        name = absolutePath(path, {});
        const ZqStatus status = database->readKrtFile(name);
        if (status != zqOk && name.find(u'\uFFFD') != name.npos)
            terminal().printError(u"Only drawings whose names and folders are in UTF-8 can be opened");
        if (status != zqOk) return status;
    }
    applyValuesOfThisRun(*database);
    open_.push_back(std::make_unique<OpenDrawing>(std::move(database), name));
    documents.push_back(open_.back().get());
    return activateDocument(documents.back());
}

ZqStatus Documents::appContextCloseDocument(ZqApDocument* document)
{
    const OpenDrawing* closed = find(document);
    if (!closed) return zqNoDocument;
    if (!inApplicationContext || closed->locks > 0 || shouldFail("closeDocument")) return zqNotApplicable;
    std::erase(documents, document);
    ZqApDocument* const next = documents.empty() ? nullptr : documents.back();
    if (active_ == document) active_ = next;
    if (current_ == document) current_ = active_;
    std::erase_if(open_, [closed](const auto& open) { return open.get() == closed; });
    return zqOk;
}

void Documents::pushModuleResources(ZqModule module)
{
    resources_.push_back(zqGetResourceHandle());
    zqSetResourceHandle(module);
}

void Documents::pushHostResources() { pushModuleResources(zqedGetBrixResourceInstance()); }

void Documents::popResources()
{
    if (resources_.empty()) return;
    zqSetResourceHandle(resources_.back());
    resources_.pop_back();
}

void Documents::sendToCommandLine(ZqApDocument* document, ZqText text) { commands().queueInput(document, text); }

void Documents::addPlotReactor(ZqApPlotReactor* reactor) { plotReactors.add(reactor); }
void Documents::removePlotReactor(ZqApPlotReactor* reactor) { plotReactors.remove(reactor); }

Documents& documents() { return singleton<Documents>(); }

}

ZqApDocManager* zqDocManagerPtr() { return &host::documents(); }

ZqString zqediGetDocumentName(const ZqApDocument* document)
{
    return document ? document->fileName.substr(document->fileName.rfind(u'/') + 1) : ZqString();
}

ZqAxDocLock::ZqAxDocLock(ZqApDocument* document) : document_(document)
{
    host::OpenDrawing* const open = host::documents().find(document);
    if (!open)
        lockStatus = zqNoDocument;
    else if (host::shouldFail("lockDocument"))
        lockStatus = zqFailed;
    else
        ++open->locks;
}

ZqAxDocLock::~ZqAxDocLock()
{
    if (lockStatus == zqOk) --host::documents().find(document_)->locks;
}
