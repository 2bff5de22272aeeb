// The managers keep the registered reactors and notify them of publish jobs and dialogs. The sender fills in the
// matching ...Info member first. If a reactor throws, the sender gets the exception and the remaining reactors are not
// notified. Only SendEndNotification notifies all reactors before it throws.
#pragma once

#include "publish/reactors/Reactor.h"

namespace publish {

std::unique_ptr<ZqRxReactorList> newReactorList();

template<class Reactor> class Reactors {
public:
    void addReactor(Reactor* reactor)
    {
        if (reactor) list_->add(reactor);
    }
    void removeReactor(Reactor* reactor)
    {
        if (reactor) list_->remove(reactor);
    }

protected:
    template<class Function> void send(const Function& function) const
    {
        for (const auto walk = list_->newIterator(); !walk->done(); walk->next())
            function(static_cast<Reactor&>(*walk->object()));
    }

    const std::unique_ptr<ZqRxReactorList> list_ = newReactorList();
};

}

class ZqPublishReactorManager : public publish::Reactors<ZqPublishReactor> {
public:
    ZqPublishReactorInfo reactorInfo;
    ZqPublishBeforeJobInfo beforeJobInfo;
    ZqPublishBeginJobInfo beginJobInfo;
    ZqPublishSheetInfo sheetInfo;
    ZqPublishAggregationInfo aggregationInfo;

    // While this is true, no other job can start. It is false during SendEndNotification, where reactors can start one.
    bool isPublishing = false;

    int PublishReactorCount() const { return list_->count(); }
    std::unique_ptr<ZqRxIterator> PublishReactorIterator() const { return list_->newIterator(); }

    void SendAboutToBeginPublishingNotification();
    void SendAboutToBeginBackgroundPublishingNotification();
    void SendBeginSheet();
    void SendBeginAggregation();
    void SendAboutToEndPublishingNotification();
    void SendAboutToMoveFileNotification();
    void SendEndNotification();
    void SendOnCancelledOrFailedNotification();
};

class ZqPublishUIReactorManager : public publish::Reactors<ZqPublishUIReactor> {
public:
    ZqPublishUIReactorInfo publishUIReactorInfo;

    int PublishUIReactorCount() const { return list_->count(); }
    std::unique_ptr<ZqRxIterator> PublishUIReactorIterator() const { return list_->newIterator(); }

    void SendOnInitPublishOptionsDialog(IUnknown** dialog, ZqPublishUIReactorInfo& info);
    void SendOnInitExportOptionsDialog(IUnknown** dialog, ZqPublishUIReactorInfo& info);
    void SendOnInitAutoPublishSettingsDialog(IUnknown** dialog, ZqPublishUIReactorInfo& info);
    void PersistenceRegistryForPublishOptionsDialog(ZqText key, bool save);
    void PersistenceRegistryForExportOptionsDialog(ZqText key, bool save);
    void PersistenceRegistryForAutoPublishDialog(ZqText key, bool save);
};

class ZqBookmarkReactorManager : public publish::Reactors<ZqBookmarkReactor> {
public:
    ZqBookmarkReactorInfo bookmarkReactorInfo;

    int BookmarkReactorCount() const { return list_->count(); }
    std::unique_ptr<ZqRxIterator> BookmarkReactorIterator() const { return list_->newIterator(); }

    void SendBookmarkNotification();
};

// Null while the module is not loaded.
ZqPublishReactorManager* ZqPublishGetReactorMgr();
ZqPublishUIReactorManager* GetPublishUIReactorMgr();
ZqBookmarkReactorManager* ZqBookmarkGetReactorMgr();

// Sends the same notifications without access to the manager. Does nothing while the module is not loaded.
struct ZqPublishReactorManagerWrapper {
    static void SendAboutToBeginPublishingNotification();
    static void SendAboutToBeginBackgroundPublishingNotification();
    static void SendBeginSheet();
    static void SendBeginAggregation();
    static void SendAboutToEndPublishingNotification();
    static void SendAboutToMoveFileNotification();
    static void SendEndNotification();
    static void SendOnCancelledOrFailedNotification();
};

// Sets the list in ZqPublishReactorManager::beginJobInfo, and returns the previous one.
ZqPlDSDData* zqplSetDSDData(ZqPlDSDData* list);
