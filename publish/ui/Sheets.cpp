#include "host/api/Document.h"
#include "host/api/Paths.h"
#include "publish/base/Files.h"
#include "publish/commands/Execute.h"
#include "publish/commands/Inputs.h"
#include "publish/list/DirtyKrtHelper.h"
#include "publish/list/FolioNames.h"
#include "publish/list/LayoutEntries.h"
#include "publish/options/Options.h"
#include "publish/ui/Dialogs.h"
#include "publish/ui/Form.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>

namespace publishui {
namespace {

// Adds the sheets of all drawings in `copies`, or those of the current drawing if there are none. If a drawing has no
// sheets, adds its model space.
void addSheets(ZqArray<ZqPlDSDEntry>& entries, const DirtyKrtHelper& copies)
{
    for (const ZqApDocument* const document : zqDocManagerPtr()->documents) {
        const auto isThisDocument = [document](const auto& drawing) { return drawing.original == document->fileName; };
        const bool isWanted = copies.drawings.empty() ? document == zqDocManagerPtr()->currentDocument()
                                                      : std::ranges::any_of(copies.drawings, isThisDocument);
        if (!isWanted) continue;
        const size_t before = entries.size();
        publish::buildLayoutEntries(*document->database(), entries, publish::paperLayouts);
        publish::reportLayoutsWithoutPaper(*document->database());
        if (entries.size() == before) publish::buildLayoutEntries(*document->database(), entries, publish::modelLayout);
    }
}

bool begin(ZqPlDSDData& list, const ZqApPublishDialogParams& params)
{
    if (params.dsdData) list = *params.dsdData;
    if (!params.dsdPath.empty()) {
        if (list.readDSD(params.dsdPath) != zqOk) return false; // the user has been told why
        rememberList(params.dsdPath);
    }
    if (!params.dirtyKrtHelper) return true;

    list.acceptUninitialized |= params.dsdPath.empty();
    if (list.entries.empty()) addSheets(list.entries, *params.dirtyKrtHelper);
    publish::setOutput(list, defaultFormat(), true);
    zqplUpdatePublishDSD(&list);
    FixDestinationExtension(list);
    UseFirstSheetKrtForQvx(list);
    params.dirtyKrtHelper->redirectEntries(list);
    return true;
}

ZqString outputOf(const ZqPlDSDData& list)
{
    if (publish::plotsToDevices(list)) return u"The plotter of each sheet";
    const ZqString format(publish::outputFormats[FolioFormatOfList(list)].name);
    return IsMultiSheetDSD(list) ? format + u", one file: " + list.destinationName
                                 : format + u", a file for each sheet in " + list.projectPath;
}

void show(const ZqPlDSDData& list)
{
    zqutPrintf(outputOf(list) + u'\n');
    const auto nameOf = [](const ZqPlDSDEntry& sheet) { return sheet.title.empty() ? sheet.layout : sheet.title; };
    std::map<ZqString, int> count; // sheets with the same name are shown with their drawings and layouts
    for (const ZqPlDSDEntry& sheet : list.entries)
        ++count[nameOf(sheet)];
    for (size_t i = 0; i < list.entries.size(); ++i) {
        const ZqPlDSDEntry& sheet = list.entries[i];
        const ZqString name = nameOf(sheet), setup = sheet.has3dQvxSetup ? u"3D model" : sheet.NPS;
        const ZqString& drawing = sheet.orgSheetPath.empty() ? sheet.krtName : sheet.orgSheetPath;
        const ZqString place = count[name] > 1 ? u": " + drawing + u", " + sheet.layout : u"";
        printNumbered(i + 1, name + (setup.empty() ? setup : u" (" + setup + u')') + place);
    }
}

bool hasSheets(const ZqPlDSDData& list)
{
    if (!list.entries.empty()) return true;
    zqutPrintf(u"There are no sheets to publish\n");
    zqedFailCommand();
    return false;
}

void removeSheets(Form& form, ZqPlDSDData& list)
{
    const ZqArray<int> numbers = form.numbers(u"Sheets to remove", int(list.entries.size()));
    for (const int number : std::set<int, std::greater<>>(numbers.begin(), numbers.end()))
        list.entries.erase(list.entries.begin() + number - 1);
}

void choosePageSetup(Form& form, ZqPlDSDData& list, const ZqApPublishDialogParams& params)
{
    const ZqArray<int> numbers = form.numbers(u"Sheets", int(list.entries.size()));
    for (size_t i = 0; i < params.npsArray.size(); ++i)
        printNumbered(i + 1, params.npsArray[i]);
    int setup = 1;
    form.number(u"Page setup", 1, int(params.npsArray.size()), setup);
    if (!form) return;
    for (const int number : numbers) {
        ZqPlDSDEntry& sheet = list.entries[size_t(number - 1)];
        sheet.NPS = params.npsArray[size_t(setup - 1)];
        sheet.NPSSourceKRT = size_t(setup) <= params.npsKrtsArray.size() ? params.npsKrtsArray[size_t(setup - 1)] : u"";
    }
}

void chooseType(Form& form, ZqPlDSDData& list)
{
    constexpr int device = std::size(publish::outputFormats); // the keyword after those of the formats
    constexpr int maxCopies = 9999;                           // the limit of publish lists
    int type = publish::plotsToDevices(list) ? device : int(FolioFormatOfList(list));
    bool oneFile = IsMultiSheetDSD(list);
    form.choose(u"Type", formatKeywords() + u" Device", type);
    if (type == device) {
        form.number(u"Copies", 0, maxCopies, list.noOfCopies);
        list.sheetType = list.devices;
    } else {
        form.decide(u"All sheets in one file", oneFile);
        if (IsMultiSheetDSD(list) && !oneFile) list.projectPath = folderOf(list.destinationName);
        publish::setOutput(list, ZqPlDSDData::FolioFormat(type), oneFile);
        FixDestinationExtension(list);
        UseFirstSheetKrtForQvx(list);
    }
}

void chooseFile(Form& form, ZqPlDSDData& list)
{
    if (!IsMultiSheetDSD(list)) {
        form.folder(u"Folder", list.projectPath);
        // Sheets for devices may still become one file if they share a page setup. This is its folder.
        if (publish::plotsToDevices(list)) PathAddAndFixSlash(list.destinationName = list.projectPath);
        return;
    }
    form.file(u"File", list.destinationName);
    list.promptForQvxName = false;
    FixDestinationExtension(list);
}

bool changeOptions(ZqPlDSDData& list, const ZqApPublishDialogParams& params)
{
    ZqApHostDialogPublishOptsParams options;
    options.dsdData = &list;
    options.plotConfig = params.plotConfig;
    options.optDlgTiltle = params.optsDlgTitle;
    return publishOptions(options, params.dirtyKrtHelper);
}

// The file of the list, and the hash of its contents when it was last read or saved.
struct ListFile {
    explicit ListFile(ZqText name) : path(name), hash(zqFileHash(name)) {}

    ZqString path;
    size_t hash; // 0: the file did not exist
};

// If somebody else has changed the list file in the meantime, asks before it is replaced. A file that is not a publish
// list is never replaced.
bool mayReplaceList(const ZqString& path, const ListFile& own)
{
    const bool isOwn = path == own.path;
    if (isOwn && zqFileHash(path) == own.hash) return true;
    if (const ZqString target = zqFollowLinks(path); listName(target) != target) {
        zqutPrintf(path + u" is a link to " + target + u", which is not a publish list\n");
        return false;
    }
    if (isOwn && ZqFileState::of(path).exists())
        zqutPrintf(path + u" was saved by somebody else since it was opened\n");
    return publish::mayReplaceInScripts(path);
}

bool save(Form& form, ZqPlDSDData list, ListFile& own)
{
    ZqString path = own.path;
    form.file(u"Publish list", path);
    path = listName(path);
    if (!form || path.empty() || !mayReplaceList(path, own)) return false;
    ZqString& output = list.destinationName; // list files must name a folder here
    if (!output.empty() && folderOf(output).empty()) output = u"./" + output;
    if (list.writeDSD(path) != zqOk) {
        zqutPrintf(u"Not saved: " + path + u'\n');
        zqedFailCommand();
        return false;
    }
    own = ListFile(path);
    zqutPrintf(u"Saved " + path + u'\n');
    rememberList(path);
    return true;
}

}

bool publishSheets(ZqApPublishDialogParams& params)
{
    ZqPlDSDData list;
    ListFile file(params.dsdPath);
    if (!begin(list, params) || !hasSheets(list)) return false;
    const ZqString actions = ZqString(u"Remove Type File Options ") + (params.npsArray.empty() ? u"" : u"PAgesetup ") +
        u"Save Publish Close";
    if (!params.optsBtnText.empty()) zqutPrintf(u"Options: " + params.optsBtnText + u'\n');
    ZqString action;
    for (Form form; action != u"Publish";) {
        show(list);
        action = u"Publish";
        form.choose(u"Sheets", actions, action);
        if (action == u"Remove") removeSheets(form, list);
        if (action == u"Type") chooseType(form, list);
        if (action == u"File") chooseFile(form, list);
        if (action == u"PAgesetup") choosePageSetup(form, list, params);
        const bool isDone =
            (action != u"Options" || changeOptions(list, params)) && (action != u"Save" || save(form, list, file));
        if (!isDone && !zqedIsAttended()) { // the next lines of a script expect that this step has succeeded
            zqedFailCommand();
            return false;
        }
        // The options have a form of their own, so Ctrl-C there does not cancel this one.
        if (!form || action == u"Close" || zqedIsInterrupted()) return false;
    }
    if (!hasSheets(list)) return false; // the user may have removed all
    zqplPublishExecute(
        std::move(list), params.plotConfig ? std::make_shared<ZqPlPlotConfig>(*params.plotConfig) : nullptr, false);
    return true;
}

}
