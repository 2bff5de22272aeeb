// Sends the notifications of publish jobs and dialogs. Whoever sends one fills the information first. A reactor that
// throws ends the notification, and the sender hears of it; only the end of a job reaches all others first.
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

    // Nothing else can be published meanwhile, but whoever hears of the end may begin the next.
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

// The same notifications for those who have no manager at hand. Without one nothing happens.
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

// Changes the list that the begin-job information carries, and answers the one before.
ZqPlDSDData* zqplSetDSDData(ZqPlDSDData* list);
