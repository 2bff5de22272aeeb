#include "publish/job/JobDocuments.h"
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
    const auto isWanted = [path](const ZqApDocument* document) { return document && document->fileName == path; };
    if (isWanted(manager.currentDocument())) return manager.currentDocument();
    closeOpened();
    if (const auto open = std::ranges::find_if(manager.documents, isWanted); open != manager.documents.end()) {
        if (manager.activateDocument(*open) != zqOk) return nullptr;
    } else {
        if (manager.appContextOpenDocument(path) != zqOk) return nullptr;
        opened_.push_back(manager.currentDocument());
    }
    applyBackgroundDictionary();
    return manager.currentDocument();
}

}
