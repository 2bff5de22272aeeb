#include "publish/commands/AutoPublish.h"
#include "host/api/Dialogs.h"
#include "host/api/Document.h"
#include "host/api/Paths.h"
#include "publish/base/Files.h"
#include "publish/base/Lifetime.h"
#include "publish/base/RegistryPaths.h"
#include "publish/base/Scope.h"
#include "publish/base/Texts.h"
#include "publish/commands/Execute.h"
#include "publish/job/JobPlotter.h"
#include "publish/list/FolioNames.h"
#include "publish/list/LayoutEntries.h"
#include "publish/options/Options.h"

#include <algorithm>
#include <unistd.h>

namespace publish {
namespace {

enum When { afterSave, atClose };

// Tells whether the next run was triggered by saving or closing a drawing. Otherwise, the user has called the command.
struct NextRun {
    bool isAutomatic = false;
};

class SaveReactor : public ZqEditorReactor {
public:
    SaveReactor() { editor()->addReactor(this); }
    ~SaveReactor() override { editor()->removeReactor(this); }

    void commandEnded(ZqText command) override
    {
        constexpr ZqText saves[] = {u"QSAVE", u"SAVEAS", u"SAVE"};
        const bool isSave = std::ranges::any_of(saves, [=](ZqText save) { return !zqStricmp(save, command); });
        if (!isSave || intVariable(u"AUTOMATICPUB").value_or(0) == 0) return;
        singleton<NextRun>().isAutomatic = true;
        zqDocManagerPtr()->sendToCommandLine(zqDocManagerPtr()->activeDocument(), u"_autoPublish\n");
    }

private:
    static ZqEditor* editor() { return zqrxCast<ZqEditor>(zqrxSysRegistry()->at(u"ZqEditor")); }
};

uint32_t publishOn()
{
    uint32_t value = 0;
    ReadDlgRegKey(GetZqAutoPublishRegPath(), u"PublishOn", value);
    return value;
}

bool userAgrees()
{
    ZqPlDSDData list;
    updateAutoPublishList(list);
    constexpr int yesOrNo = 0x44, yes = 6;
    return zqMessageBox(
               text(outputFormats[FolioFormatOfList(list)].question), text(zqMsg::autoPublishCaption), yesOrNo) == yes;
}

// Returns whether an automatic run should publish now, and asks the user if the options say so. It does not ask in
// scripts: the question would consume their next line.
bool isDue(When when, const ZqDbDatabase& drawing)
{
    const uint32_t on = publishOn();
    if (on <= 3 && on % 2 != when) return false;
    if (on != 2 && on != 3) return true;
    if (zqedIsAttended()) return userAgrees();
    print(zqMsg::noTerminal, drawing.fileName);
    return false;
}

// Where to publish this time.
struct Place {
    ZqString folder;      // empty: as the options say
    bool isCloud = false; // other programs watch the folder; write the errors there, too, and ignore the user's options
};

std::optional<ZqString> pickFolder()
{
    constexpr int folders = 2048;
    ZqString folder;
    if (zqedGetFileNavDialog(text(zqMsg::whichFolder), {}, folders, folder) != zqNormal || folder.empty())
        return std::nullopt;
    return folder;
}

std::optional<ZqString> askFolder()
{
    if (!promptsAreAnswered(fromScript | fromProgram) && intVariable(u"FILEDIA") != 0) return pickFolder();
    for (;;) {
        ZqString folder;
        if (zqedGetString(true, text(zqMsg::folder), folder) != zqNormal) return std::nullopt;
        if (folder == u"~" && !promptsAreAnswered(fromScript)) return pickFolder();
        if (isFolder(folder)) return folder;
        if (!askAgain(zqMsg::noSuchFolder, folder)) return std::nullopt;
    }
}

std::optional<Place> askPlace()
{
    const auto answer = askKeyword(text(zqMsg::publishWhere), zqMsg::placeKeywords);
    if (!answer) return std::nullopt;
    if (answer->empty() || *answer == u"AutoPublish") return Place();
    if (*answer == u"Location") {
        const auto folder = askFolder();
        return folder ? std::optional(Place{*folder, false}) : std::nullopt;
    }
    Place cloud;
    cloud.isCloud = true;
    if (zqedGetString(true, text(zqMsg::folder), cloud.folder) != zqNormal) return std::nullopt;
    if (cloud.folder.empty() || isFolder(cloud.folder)) return cloud;
    refuse(zqMsg::noSuchFolder, cloud.folder);
    return std::nullopt;
}

ZqString folderByOptions(const ZqAutoPublishOptions& options, const ZqString& drawingFolder)
{
    if (options.publishToOption == 0 && !options.location.empty()) return options.location;
    if (options.publishToOption != 2) return drawingFolder;
    const ZqString folder = drawingFolder + u"QVX and PDF/";
    std::error_code ignored;
    create_directory(zqNativePath(folder), ignored); // if this fails, the job reports an error
    return folder;
}

int layoutsToInclude(int option)
{
    return option == 0 ? modelLayout : option == 2 ? modelLayout | paperLayouts : paperLayouts;
}

void publishTo(const Place& place, ZqDbDatabase& drawing, bool isAutomatic)
{
    ZqAutoPublishOptions options;
    if (!place.isCloud) options.InitializeFromRegistry(GetZqAutoPublishRegPath());
    const ZqString drawingFolder = drawing.fileName.substr(0, drawing.fileName.rfind(u'/') + 1);
    ZqString folder = place.folder.empty() ? folderByOptions(options, drawingFolder) : place.folder;
    PathAddAndFixSlash(folder);

    ZqPlDSDData list;
    const int layouts = layoutsToInclude(options.includeOption);
    buildLayoutEntries(drawing, list.entries, layouts);
    const bool isSkipped = isAutomatic && list.entries.empty(); // saving a drawing without sheets is not an error
    if (layouts & paperLayouts) reportLayoutsWithoutPaper(drawing, !isSkipped);
    if (isSkipped) return;
    options.UpdateDSD(list, false);
    if (isAutomatic && list.pwdProtectPublishedQVX && makesPackages(list) && !zqedIsAttended())
        return print(zqMsg::noTerminal, drawing.fileName);
    list.projectPath = folder;
    list.destinationName = folder + drawing.fileName.substr(drawingFolder.size());
    FixDestinationExtension(list);
    list.promptForQvxName = false;
    list.autoPublish = true;
    list.acceptUninitialized = true; // as in EXPORTPDF, model space does not need a paper size

    const ScopeExit clearErrorLog([] { ZqPublishJobPlotter::msRequiredCloudLogFileName.clear(); });
    if (place.isCloud)
        ZqPublishJobPlotter::msRequiredCloudLogFileName = folder + u"publishLog" + numberText(getpid()) + u".xml";
    const VariableOverride inForeground(u"BACKGROUNDPLOT", 0);
    zqplPublishExecute(std::move(list), nullptr, true);
}

void publishCurrentDrawing(When when)
{
    const TemporaryResourceOverride texts;
    const bool isAutomatic = std::exchange(singleton<NextRun>().isAutomatic, false);
    ZqDbDatabase* const drawing = zqdbHostApplicationServices()->workingDatabase();
    if (!drawing || drawing->fileName.empty()) {
        if (!isAutomatic) refuseInMessageBox(drawing ? zqMsg::saveFirst : zqMsg::noOpenDrawing);
        return;
    }
    if (isAutomatic && !isDue(when, *drawing)) return;
    if (const auto place = isAutomatic ? Place() : askPlace()) publishTo(*place, *drawing, isAutomatic);
}

}

void watchSaves() { singleton<SaveReactor>(); }

}

using namespace publish;

void autoPublish() { publishCurrentDrawing(afterSave); }

void autoPublishOnClose()
{
    singleton<NextRun>().isAutomatic = true;
    publishCurrentDrawing(atClose);
}

bool publishOnSave()
{
    const uint32_t on = publishOn();
    return singleton<NextRun>().isAutomatic = on == 0 || on == 2;
}
