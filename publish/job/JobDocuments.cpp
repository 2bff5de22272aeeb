#include "publish/job/JobDocuments.h"
#include "publish/neighbours/BackgroundPlot.h"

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

// Only for the first of its sheets: the others are to show the same, whoever saves it meanwhile.
bool JobDocuments::bringUpToDate(ZqApDocument& document)
{
    if (std::ranges::count(upToDate_, &document) > 0) return true;
    if (document.refresh() != zqOk) return false;
    upToDate_.push_back(&document);
    compare(document);
    return true;
}

// Sheets of several drawings can show the same one, and a drawing whose sheets stand apart is read for each of them.
void JobDocuments::compare(const ZqApDocument& document)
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
    open = manager.document(path); // none that was just closed
    if (open) {
        if (!bringUpToDate(*open) || manager.activateDocument(open) != zqOk) return nullptr;
    } else {
        if (manager.appContextOpenDocument(path) != zqOk) return nullptr;
        opened_.push_back(manager.currentDocument());
        upToDate_.push_back(manager.currentDocument());
        compare(*manager.currentDocument());
    }
    applyBackgroundDictionary();
    return manager.currentDocument();
}

}
