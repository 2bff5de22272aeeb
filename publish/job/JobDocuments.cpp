#include "publish/job/JobDocuments.h"
#include "publish/neighbours/BackgroundPlot.h"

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
    ZqApDocument* open = manager.document(path);
    if (open && open == manager.currentDocument()) return open->refresh() == zqOk ? open : nullptr;
    closeOpened();
    open = manager.document(path); // none that was just closed
    if (open) {
        if (open->refresh() != zqOk || manager.activateDocument(open) != zqOk) return nullptr;
    } else {
        if (manager.appContextOpenDocument(path) != zqOk) return nullptr;
        opened_.push_back(manager.currentDocument());
    }
    applyBackgroundDictionary();
    return manager.currentDocument();
}

}
