// A module like those of other developers, for tests. It prints each notification that it gets from publish jobs and
// dialogs, adds data to them, and starts jobs itself. It uses only the public headers and the exported functions of the
// publishing module.
#include "host/api/host.h"
#include "publish/publish.h"

#include <optional>

namespace {

// The tests find the lines of this module by their prefix.
void print(ZqText what, ZqText more = {}) { zqutPrintf(u"> " + ZqString(what) + ZqString(more) + u'\n'); }

ZqString nameOf(ZqText path) { return ZqString(path.substr(path.rfind(u'/') + 1)); }

class Follower : public ZqPublishReactor {
public:
    Follower() { ZqGlobAddPublishReactor(this); }
    ~Follower() override { ZqGlobRemovePublishReactor(this); }

    void OnAboutToBeginPublishing(ZqPublishBeginJobInfo& info) override
    {
        for (const auto& [name, value] : info.GetPrivateData(u"Tags"))
            print(u"job begins, with tag ", name + u'=' + value);
    }
    void OnAboutToBeginBackgroundPublishing(ZqPublishBeforeJobInfo&) override { print(u"background job begins"); }
    void OnBeginSheet(ZqPublishSheetInfo& info) override
    {
        ZqString drawing;
        const bool isPublished = ZqPlGetCurrentPublishedSheetPath(drawing);
        print(u"sheet begins: ", info.dsdEntry->title + (isPublished ? u" of " + nameOf(drawing) : ZqString()));
    }
    void OnBeginAggregation(ZqPublishAggregationInfo& info) override
    {
        info.AddGlobalProperties({{u"Author", u"Follower"}});
        info.AddGlobalResources({{u"notes", u"text/plain", u"/notes.txt"}});
        print(u"aggregation begins: ", nameOf(info.destinationName));
    }
    void OnAboutToMoveFile(ZqPublishReactorInfo& info) override
    {
        print(u"file will be moved: ", nameOf(info.destinationName));
    }
    void OnAboutToEndPublishing(ZqPublishReactorInfo& info) override
    {
        ZqString all = nameOf(info.destinationName);
        if (info.globalMetadata) {
            for (const ZqQXRProperty& property : info.globalMetadata->properties)
                all += u' ' + property.value;
            if (const ZqQXRBookmark* const tree = info.globalMetadata->bookmarks) all += u' ' + tree->name;
        }
        print(u"job is about to end: ", all);
    }
    void OnEndPublishing(ZqPublishReactorInfo&) override { print(u"job ended"); }
    void OnCancelledOrFailedPublishing(ZqPublishReactorInfo&) override { print(u"job failed or was cancelled"); }
};

class Bookmarks : public ZqBookmarkReactor {
public:
    Bookmarks() { ZqGlobAddBookmarkReactor(this); }
    ~Bookmarks() override { ZqGlobRemoveBookmarkReactor(this); }

    void OnCollectBookmarks(ZqBookmarkReactorInfo& info) override
    {
        print(u"bookmarks are collected");
        info.SetBookmarks(&tree_);
    }

private:
    const ZqQXRBookmark tree_{u"Contents", {}, {}};
};

// Prints when the publish dialogs load and save their settings. A module could keep its own settings with them.
class Settings : public ZqPublishUIReactor2 {
public:
    Settings() { ZqGlobAddPublishUIReactor(this); }
    ~Settings() override { ZqGlobRemovePublishUIReactor(this); }

    void PersistenceRegistryForPublishOptionsDialog(ZqText key, bool saves) override { printSettings(key, saves); }
    void PersistenceRegistryForAutoPublishDialog(ZqText key, bool saves) override { printSettings(key, saves); }
    void PersistenceRegistryForExportOptionsDialog(ZqText key, bool saves) override { printSettings(key, saves); }
    void OnInitPublishOptionsDialog(IUnknown**, ZqPublishUIReactorInfo&) override
    {
        print(u"publish options are shown");
    }
    void OnInitAutoPublishSettingsDialog(IUnknown**, ZqPublishUIReactorInfo&) override
    {
        print(u"auto-publish options are shown");
    }
    void OnInitExportOptionsDialog(IUnknown**, ZqPublishUIReactorInfo&) override { print(u"export options are shown"); }

private:
    static void printSettings(ZqText key, bool saves)
    {
        print(saves ? u"settings are saved: " : u"settings are loaded: ", key.substr(key.rfind(u'\\') + 1));
    }
};

struct Reactors {
    Follower follower;
    Bookmarks bookmarks;
    Settings settings;
};
std::optional<Reactors> reactors;

// The first values of ZqPublishJobResult.
constexpr ZqText results[] = {u"published", u"published with warnings", u"published with errors",
    u"published with errors and warnings", u"nothing published"};

// Finds a function of the publishing module by its plain name.
void* symbol(ZqText name)
{
    const auto* const linker = zqrxCast<ZqRxDynamicLinker>(zqrxSysRegistry()->at(u"DynamicLinker"));
    void* const function = linker->symbol(u"CvanPublish", name);
    if (!function) print(u"function is missing: ", name);
    return function;
}

void publishList()
{
    ZqString path;
    if (zqedGetString(true, u"List: ", path) != zqNormal) return;
    const auto publish = reinterpret_cast<decltype(&publishDSD)>(symbol(u"publishDSD"));
    print(u"result: ", results[publish(path, nullptr)]);
}

// Returns a list with the first sheet of the current drawing and its page setup.
ZqPlDSDData findSheet()
{
    ZqPlDSDData list;
    zqplUpdateQuickPublishDSD(&list);
    list.sheetType = list.pdfFiles;
    list.promptForQvxName = false;
    GetProjectPathInRegistry(list.projectPath);
    ZqPlDSDEntry& sheet = list.entries.emplace_back();
    sheet.krtName = zqDocManagerPtr()->currentDocument()->fileName;

    ZqPublishKrtInfo drawings;
    const auto layout = drawings.newLayoutIterator(sheet.krtName);
    while (layout->get().name.empty() || layout->get().isModel)
        layout->next();
    sheet.layout = sheet.title = layout->get().name;
    sheet.NPS = drawings.newPageSetupIterator(sheet.krtName)->get().name;
    setSetupTypeAndPath(list);
    SetEntryFinalFilePath(list, sheet);

    const unsigned status = ZqPublishSheetValidator(drawings).validateEntry(&sheet, false);
    const bool isOutOfDate = IsOutOfDateLayout(sheet.krtName, sheet.layout, drawings);
    print(isOutOfDate ? u"layout is out of date: " : u"layout is up to date: ",
        sheet.layout + u", page setup " + sheet.NPS + u": " + GetStatusDescription(status));
    if (IsValidPath(sheet.finalFilePath)) print(zqplGetQvxConfigName(list), u" writes " + nameOf(sheet.finalFilePath));
    return list;
}

// Sends the notifications of a job, like a module that publishes in its own way.
void sendJobNotifications(ZqPlDSDData& list)
{
    using Notifications = ZqPublishReactorManagerWrapper;
    ZqPublishListInfo{&list}.WritePrivateSection(u"Tags", {{u"reviewed", u"yes"}});
    ZqPublishGetReactorMgr()->sheetInfo.dsdEntry = &list.entries.front();
    ZqPlDSDData* const before = zqplSetDSDData(&list);
    for (const auto notification : {Notifications::SendAboutToBeginBackgroundPublishingNotification,
             Notifications::SendAboutToBeginPublishingNotification, Notifications::SendBeginSheet,
             Notifications::SendBeginAggregation, Notifications::SendAboutToMoveFileNotification,
             Notifications::SendAboutToEndPublishingNotification, Notifications::SendEndNotification,
             Notifications::SendOnCancelledOrFailedNotification})
        notification();
    ZqBookmarkGetReactorMgr()->SendBookmarkNotification();
    zqplSetDSDData(before);
}

// Publishes a sheet in each way that modules can use.
void publishSheet()
{
    ZqPlDSDData list = findSheet();
    sendJobNotifications(list);
    publish::Job job(list);
    print(u"result: ", results[ZqPublishProxyPlotter().plotIt(job.data, false, 0, nullptr)]);
    zqplPublishExecute(list, nullptr, true);
    const ZqString copy = zqTempFileName(u"copy", u".krt");
    if (zqdbDatabaseWblockToTemp(zqdbHostApplicationServices()->workingDatabase(), copy) != zqOk) return;
    list.entries.front().krtName = copy;
    BgPackagingAndPublish(list, job.data, true);
}

// Exports the first entity of the current drawing to a model next to the drawing.
void exportModel()
{
    struct : Zq3dQvxOptionsHandler {
        bool ask(ZqPlDSDData&, ZqArray<ZqPicked>& picked, bool& allObjects) override
        {
            const ZqDbDatabase& drawing = *zqdbHostApplicationServices()->workingDatabase();
            picked = {{zqdbOpen<ZqDbBlockTableRecord>(drawing.modelSpace)->shownEntities().front(), {}}};
            allObjects = false;
            return true;
        }
    } options;
    ZqRegister3dQvxOptsDlgHdlr(&options);
    ZqPl3DQvxOptionsDialog(nullptr);
    ZqRegister3dQvxOptsDlgHdlr(nullptr);
    const auto run = reinterpret_cast<decltype(&export3dQVX)>(symbol(u"export3dQVX"));
    run(false, zqDocManagerPtr()->currentDocument()->fileName + u".qvx", false);
    print(u"model exported: ", CZq3dPublishApp::instance().get3dQvxPublishOptions().title);
}

// Shows each dialog. Without answers to its questions, a dialog is cancelled.
void showDialogs()
{
    ZqPlDSDData list = findSheet();
    ZqPlPlotConfig* device = nullptr;
    ZqPlPublishDialog(list, device, {}, {}, u"", u"");
    ZqPlFolioOptionsDialog(&list, &device, u"Options");
    ZqPlPublishSelectedLayouts(false);
    ZqPlAutoPublishDlg(nullptr);
    ZqPlQuickPublishDlg(nullptr, false);
    for (const ZqText name : {u"autoPublish", u"autoPublishOnClose", u"publishOnSave", u"zqplPublishExecute",
             u"ZqPlPublishDialog", u"ZqPlFolioOptionsDialog", u"ZqPlPublishSelectedLayouts", u"ZqPlAutoPublishDlg"})
        symbol(name);
}

}

extern "C" int zqrxGetApiVersion() { return ZQHOST_API; }

extern "C" int zqrxEntryPoint(int message, void* packet)
{
    auto* const commands = zqrxCast<ZqCommandStack>(zqrxSysRegistry()->at(u"BRIX_REGISTERED_COMMANDS"));
    if (message == 1) {
        zqrxRegisterAppMDIAware(packet);
        commands->addCommand(u"FOLLOWER", u"PUBLISHLIST", u"PUBLISHLIST", 0, publishList);
        commands->addCommand(u"FOLLOWER", u"PUBLISHSHEET", u"PUBLISHSHEET", 0, publishSheet);
        commands->addCommand(u"FOLLOWER", u"EXPORTMODEL", u"EXPORTMODEL", 0, exportModel);
        commands->addCommand(u"FOLLOWER", u"SHOWDIALOGS", u"SHOWDIALOGS", 0, showDialogs);
        reactors.emplace();
    } else if (message == 2) {
        reactors.reset();
        commands->removeGroup(u"FOLLOWER");
    }
    return 0;
}
