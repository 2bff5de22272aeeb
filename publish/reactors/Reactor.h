// How other modules take part in publishing: derive from a reactor, override what you need, register it. It stays
// yours; take it out before it goes. Only the loaded module takes reactors: whoever may come first loads it.
#pragma once

#include "publish/reactors/ReactorInfo.h"

// Never defined: a prompt has no such interface, so every pointer to one is null.
struct IUnknown;

// Follows publish jobs.
class ZqPublishReactor : public ZqRxObject {
public:
    ~ZqPublishReactor() override;

    virtual void OnAboutToBeginBackgroundPublishing(ZqPublishBeforeJobInfo&) {}
    virtual void OnAboutToBeginPublishing(ZqPublishBeginJobInfo&) {}
    virtual void OnBeginSheet(ZqPublishSheetInfo&) {} // for packages and PDF files only
    virtual void OnBeginAggregation(ZqPublishAggregationInfo&) {}
    virtual void OnAboutToEndPublishing(ZqPublishReactorInfo&) {}
    virtual void OnAboutToMoveFile(ZqPublishReactorInfo&) {}
    virtual void OnEndPublishing(ZqPublishReactorInfo&) {}               // the one moment to publish something else
    virtual void OnCancelledOrFailedPublishing(ZqPublishReactorInfo&) {} // comes twice for some jobs
};
void ZqGlobAddPublishReactor(ZqPublishReactor* reactor);
void ZqGlobRemovePublishReactor(ZqPublishReactor* reactor);

// Adds its own settings to the dialogs, and keeps them below the key that it is told.
class ZqPublishUIReactor : public ZqRxObject {
public:
    ~ZqPublishUIReactor() override;

    virtual void OnInitPublishOptionsDialog(IUnknown**, ZqPublishUIReactorInfo&) {}
    virtual void OnInitExportOptionsDialog(IUnknown**, ZqPublishUIReactorInfo&) {}
    virtual void PersistenceRegistryForExportOptionsDialog(ZqText, bool) {} // true: save, false: load
    virtual void OnInitAutoPublishSettingsDialog(IUnknown**, ZqPublishUIReactorInfo&) {}
    virtual void PersistenceRegistryForAutoPublishDialog(ZqText, bool) {}
};
class ZqPublishUIReactor2 : public ZqPublishUIReactor {
public:
    ~ZqPublishUIReactor2() override;

    virtual void PersistenceRegistryForPublishOptionsDialog(ZqText, bool) {}
};
void ZqGlobAddPublishUIReactor(ZqPublishUIReactor* reactor);
void ZqGlobRemovePublishUIReactor(ZqPublishUIReactor* reactor);

// Hands a job its table of contents.
class ZqBookmarkReactor : public ZqRxObject {
public:
    ~ZqBookmarkReactor() override;

    virtual void OnCollectBookmarks(ZqBookmarkReactorInfo&) {}
};
void ZqGlobAddBookmarkReactor(ZqBookmarkReactor* reactor);
void ZqGlobRemoveBookmarkReactor(ZqBookmarkReactor* reactor);
