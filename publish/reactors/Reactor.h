// Reactors let other modules take part in publishing. Derive from one of these classes, override the notifications that
// you need, and register the object. You own it, and must remove it before deleting it. Registering has no effect while
// the publishing module is not loaded.
#pragma once

#include "publish/reactors/ReactorInfo.h"

// Never defined. The dialogs are text prompts without such an interface, so these pointers are always null.
struct IUnknown;

// Is notified of the stages of publish jobs. If a reactor throws, the job logs the reason as an error. Unless the
// output is already complete, the job then ends.
class ZqPublishReactor : public ZqRxObject {
public:
    ~ZqPublishReactor() override;

    virtual void OnAboutToBeginBackgroundPublishing(ZqPublishBeforeJobInfo&) {}
    virtual void OnAboutToBeginPublishing(ZqPublishBeginJobInfo&) {}
    virtual void OnBeginSheet(ZqPublishSheetInfo&) {} // not for sheets that are plotted to devices
    virtual void OnBeginAggregation(ZqPublishAggregationInfo&) {}
    virtual void OnAboutToEndPublishing(ZqPublishReactorInfo&) {}
    virtual void OnAboutToMoveFile(ZqPublishReactorInfo&) {}
    virtual void OnEndPublishing(ZqPublishReactorInfo&) {}               // only here can you start another job
    virtual void OnCancelledOrFailedPublishing(ZqPublishReactorInfo&) {} // can be called twice for a job
};
void ZqGlobAddPublishReactor(ZqPublishReactor* reactor);
void ZqGlobRemovePublishReactor(ZqPublishReactor* reactor);

// Adds settings to the publish dialogs, and stores them below the registry key that it is given.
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

// Provides the table of contents for a job.
class ZqBookmarkReactor : public ZqRxObject {
public:
    ~ZqBookmarkReactor() override;

    virtual void OnCollectBookmarks(ZqBookmarkReactorInfo&) {}
};
void ZqGlobAddBookmarkReactor(ZqBookmarkReactor* reactor);
void ZqGlobRemoveBookmarkReactor(ZqBookmarkReactor* reactor);
