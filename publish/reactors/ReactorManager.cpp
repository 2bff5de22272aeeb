#include "publish/reactors/ReactorManager.h"
#include "publish/base/Lifetime.h"
#include "publish/base/Scope.h"

#include <exception>
#include <utility>

// Defined here so that the type information of these classes exists only in this library. Reactors of other modules
// share it.
ZqPublishReactor::~ZqPublishReactor() = default;
ZqPublishUIReactor::~ZqPublishUIReactor() = default;
ZqPublishUIReactor2::~ZqPublishUIReactor2() = default;
ZqBookmarkReactor::~ZqBookmarkReactor() = default;

std::unique_ptr<ZqRxReactorList> publish::newReactorList()
{
    auto* const services = zqrxCast<ZqRxDictionary>(zqrxSysRegistry()->at(u"ServiceDictionary"));
    auto* const kernel = services ? zqrxCast<ZqRxImpKernel>(services->at(u"KernelServices")) : nullptr;
    if (!kernel) zqrx_abort(u"Publishing needs the host's kernel services");
    return kernel->newReactorList();
}

using Manager = ZqPublishReactorManager;

void Manager::SendAboutToBeginPublishingNotification()
{
    send([this](auto& reactor) { reactor.OnAboutToBeginPublishing(beginJobInfo); });
}
void Manager::SendAboutToBeginBackgroundPublishingNotification()
{
    send([this](auto& reactor) { reactor.OnAboutToBeginBackgroundPublishing(beforeJobInfo); });
}
void Manager::SendBeginSheet()
{
    send([this](auto& reactor) { reactor.OnBeginSheet(sheetInfo); });
}
void Manager::SendBeginAggregation()
{
    send([this](auto& reactor) { reactor.OnBeginAggregation(aggregationInfo); });
}
void Manager::SendAboutToEndPublishingNotification()
{
    send([this](auto& reactor) { reactor.OnAboutToEndPublishing(reactorInfo); });
}
void Manager::SendAboutToMoveFileNotification()
{
    send([this](auto& reactor) { reactor.OnAboutToMoveFile(reactorInfo); });
}
void Manager::SendEndNotification()
{
    const publish::ValueOverride over(isPublishing, false);
    std::exception_ptr failure;
    send([&](auto& reactor) {
        // The reactor may run another job, which overwrites reactorInfo.
        const publish::ValueOverride infoRestorer(reactorInfo, ZqPublishReactorInfo(reactorInfo));
        try {
            reactor.OnEndPublishing(reactorInfo);
        } catch (...) {
            if (!failure) failure = std::current_exception();
        }
    });
    if (failure) std::rethrow_exception(failure);
}
void Manager::SendOnCancelledOrFailedNotification()
{
    send([this](auto& reactor) { reactor.OnCancelledOrFailedPublishing(reactorInfo); });
}

void ZqPublishUIReactorManager::SendOnInitPublishOptionsDialog(IUnknown** dialog, ZqPublishUIReactorInfo& info)
{
    send([&](auto& reactor) { reactor.OnInitPublishOptionsDialog(dialog, info); });
}
void ZqPublishUIReactorManager::SendOnInitExportOptionsDialog(IUnknown** dialog, ZqPublishUIReactorInfo& info)
{
    send([&](auto& reactor) { reactor.OnInitExportOptionsDialog(dialog, info); });
}
void ZqPublishUIReactorManager::SendOnInitAutoPublishSettingsDialog(IUnknown** dialog, ZqPublishUIReactorInfo& info)
{
    send([&](auto& reactor) { reactor.OnInitAutoPublishSettingsDialog(dialog, info); });
}
void ZqPublishUIReactorManager::PersistenceRegistryForPublishOptionsDialog(ZqText key, bool save)
{
    send([&](auto& reactor) {
        if (auto* const newer = dynamic_cast<ZqPublishUIReactor2*>(&reactor))
            newer->PersistenceRegistryForPublishOptionsDialog(key, save);
    });
}
void ZqPublishUIReactorManager::PersistenceRegistryForExportOptionsDialog(ZqText key, bool save)
{
    send([&](auto& reactor) { reactor.PersistenceRegistryForExportOptionsDialog(key, save); });
}
void ZqPublishUIReactorManager::PersistenceRegistryForAutoPublishDialog(ZqText key, bool save)
{
    send([&](auto& reactor) { reactor.PersistenceRegistryForAutoPublishDialog(key, save); });
}

void ZqBookmarkReactorManager::SendBookmarkNotification()
{
    send([this](auto& reactor) { reactor.OnCollectBookmarks(bookmarkReactorInfo); });
}

namespace {

template<class T> T* whileLoaded() { return publish::isLoaded() ? &publish::singleton<T>() : nullptr; }

void send(void (Manager::*notification)())
{
    if (Manager* const manager = ZqPublishGetReactorMgr()) (manager->*notification)();
}

}

ZqPublishReactorManager* ZqPublishGetReactorMgr() { return whileLoaded<ZqPublishReactorManager>(); }
ZqPublishUIReactorManager* GetPublishUIReactorMgr() { return whileLoaded<ZqPublishUIReactorManager>(); }
ZqBookmarkReactorManager* ZqBookmarkGetReactorMgr() { return whileLoaded<ZqBookmarkReactorManager>(); }

void ZqGlobAddPublishReactor(ZqPublishReactor* reactor)
{
    if (auto* const manager = ZqPublishGetReactorMgr()) manager->addReactor(reactor);
}
void ZqGlobRemovePublishReactor(ZqPublishReactor* reactor)
{
    if (auto* const manager = ZqPublishGetReactorMgr()) manager->removeReactor(reactor);
}
void ZqGlobAddPublishUIReactor(ZqPublishUIReactor* reactor)
{
    if (auto* const manager = GetPublishUIReactorMgr()) manager->addReactor(reactor);
}
void ZqGlobRemovePublishUIReactor(ZqPublishUIReactor* reactor)
{
    if (auto* const manager = GetPublishUIReactorMgr()) manager->removeReactor(reactor);
}
void ZqGlobAddBookmarkReactor(ZqBookmarkReactor* reactor)
{
    if (auto* const manager = ZqBookmarkGetReactorMgr()) manager->addReactor(reactor);
}
void ZqGlobRemoveBookmarkReactor(ZqBookmarkReactor* reactor)
{
    if (auto* const manager = ZqBookmarkGetReactorMgr()) manager->removeReactor(reactor);
}

using Wrapper = ZqPublishReactorManagerWrapper;

void Wrapper::SendAboutToBeginPublishingNotification() { send(&Manager::SendAboutToBeginPublishingNotification); }
void Wrapper::SendAboutToBeginBackgroundPublishingNotification()
{
    send(&Manager::SendAboutToBeginBackgroundPublishingNotification);
}
void Wrapper::SendBeginSheet() { send(&Manager::SendBeginSheet); }
void Wrapper::SendBeginAggregation() { send(&Manager::SendBeginAggregation); }
void Wrapper::SendAboutToEndPublishingNotification() { send(&Manager::SendAboutToEndPublishingNotification); }
void Wrapper::SendAboutToMoveFileNotification() { send(&Manager::SendAboutToMoveFileNotification); }
void Wrapper::SendEndNotification() { send(&Manager::SendEndNotification); }
void Wrapper::SendOnCancelledOrFailedNotification() { send(&Manager::SendOnCancelledOrFailedNotification); }

ZqPlDSDData* zqplSetDSDData(ZqPlDSDData* list)
{
    Manager* const manager = ZqPublishGetReactorMgr();
    return manager ? std::exchange(manager->beginJobInfo.dsdData, list) : nullptr;
}
