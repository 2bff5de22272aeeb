#include "publish/job/JobDocuments.h"
#include "host/api/Paths.h"
#include "publish/neighbours/BackgroundPlot.h"

#include <algorithm>

namespace publish {

JobDocuments::JobDocuments()
    : before_(zqDocManagerPtr()->currentDocument()),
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

ZqApDocument* JobDocuments::open(ZqText path)
{
    ZqApDocManager& manager = *zqDocManagerPtr();
    const auto isWanted = [path](const ZqApDocument* document) {
        return document && zqIsSameFile(document->fileName, path);
    };
    if (ZqApDocument* const current = manager.currentDocument(); isWanted(current))
        return current->refresh() == zqOk ? current : nullptr;
    closeOpened();
    if (const auto open = std::ranges::find_if(manager.documents, isWanted); open != manager.documents.end()) {
        if ((*open)->refresh() != zqOk || manager.activateDocument(*open) != zqOk) return nullptr;
    } else {
        if (manager.appContextOpenDocument(path) != zqOk) return nullptr;
        opened_.push_back(manager.currentDocument());
    }
    applyBackgroundDictionary();
    return manager.currentDocument();
}

}
