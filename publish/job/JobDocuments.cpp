#include "publish/job/JobDocuments.h"
#include "publish/services/BackgroundPlot.h"

#include <algorithm>

namespace publish {

JobDocuments::JobDocuments(JobLog& log)
    : log_(log),
      before_(zqDocManagerPtr()->currentDocument()),
      activation_(zqDocManagerPtr()->multiDocumentActivation, true)
{
}

JobDocuments::~JobDocuments()
{
    closeOpened();
    zqDocManagerPtr()->setCurrentDocument(before_);
}

void JobDocuments::closeOpened()
{
    std::erase_if(
        opened_, [](ZqApDocument* document) { return zqDocManagerPtr()->appContextCloseDocument(document) == zqOk; });
}

// Reloads a drawing whose file has changed, but only before its first sheet: all its sheets must show the same state.
bool JobDocuments::bringUpToDate(ZqApDocument& document)
{
    if (std::ranges::count(upToDate_, &document) > 0) return true;
    if (document.refresh() != zqOk) return false;
    upToDate_.push_back(&document);
    warnIfChanged(document);
    return true;
}

// Logs a warning if the drawing or one that it links to has changed since the job last read it. A file can be read more
// than once: several drawings may link to it, and a drawing is reopened if its sheets are not together in the list.
void JobDocuments::warnIfChanged(const ZqApDocument& document)
{
    ZqArray<ZqString> files{document.fileName};
    for (const ZqDbObjectId id : zqdbGetHostKrtXrefGraph(document.database()))
        files.push_back(zqdbOriginalXrefFullPathFor(zqdbOpen<ZqDbBlockTableRecord>(id)->externalDatabase.get()));
    for (const ZqString& file : files) {
        const ZqFileState now = ZqFileState::of(file);
        const auto [known, isNew] = states_.try_emplace(file, now);
        if (!isNew && std::exchange(known->second, now) != now) log_.warning(zqMsg::drawingWasSaved, file);
    }
}

ZqApDocument* JobDocuments::open(ZqText path)
{
    ZqApDocManager& manager = *zqDocManagerPtr();
    ZqApDocument* open = manager.document(path);
    if (open && open == manager.currentDocument()) return bringUpToDate(*open) ? open : nullptr;
    closeOpened();
    open = manager.document(path); // again, because it may just have been closed
    if (open) {
        if (!bringUpToDate(*open) || manager.activateDocument(open) != zqOk) return nullptr;
    } else {
        if (manager.appContextOpenDocument(path) != zqOk) return nullptr;
        opened_.push_back(manager.currentDocument());
        upToDate_.push_back(manager.currentDocument());
        warnIfChanged(*manager.currentDocument());
    }
    applyBackgroundDictionary();
    return manager.currentDocument();
}

}
