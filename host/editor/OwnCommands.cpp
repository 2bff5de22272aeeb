#include "host/editor/OwnCommands.h"
#include "host/api/Dialogs.h"
#include "host/api/Paths.h"
#include "host/drawing/Contents.h"
#include "host/drawing/Links.h"
#include "host/drawing/Reader.h"
#include "host/editor/Commands.h"
#include "host/editor/Documents.h"
#include "host/editor/Questions.h"
#include "host/editor/Variables.h"
#include "host/runtime/FileLock.h"
#include "host/runtime/SystemRegistry.h"
#include "host/runtime/Terminal.h"
#include "host/runtime/Text.h"
#include "host/runtime/TextFiles.h"
#include "qvxcore/Scope.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <stdexcept>

namespace host {
namespace {

OpenDrawing* currentDrawing()
{
    OpenDrawing* const drawing = documents().find(documents().currentDocument());
    if (!drawing) refuse(u"No drawing is open");
    return drawing;
}

// Returns a function of the publishing module, or null if the module is not loaded.
template<class Function> Function* publishing(const char16_t* name)
{
    return reinterpret_cast<Function*>(dynamicLinker().symbol(u"CvanPublish", name));
}

bool save(OpenDrawing& drawing, ZqText path)
{
    ZqDbDatabase* const database = drawing.database();
    if (saveEvents().beginSave(database, path) != zqOk) {
        refuse(u"The drawing cannot be saved now");
        return false;
    }
    ZqStatus status = zqFailed;
    {
        const QVXCore::ScopeExit end(
            [&] { status == zqOk ? saveEvents().saveComplete(database, path) : saveEvents().abortSave(database); });
        status = path.ends_with(u".krx") ? database->krxOut(path) : database->saveAs(path);
    }
    if (status == zqOk || status == zqMissingPart) { // the file was written
        auto& files = database->contents().files;
        const bool hasNewName = database->fileName != path;
        files.erase(database->fileName);
        files[ZqString(path)] = ZqFileState::of(path);
        drawing.fileName = database->fileName = path;
        // Linked drawings can now show the old file, which would have been circular before.
        if (hasNewName) readLinks(*database);
    }
    if (status != zqOk) { // the user has been told why
        commands().fail();
        return false;
    }
    database->dbmod = 0;
    zqutPrintf(u"Saved " + ZqString(path) + u"\n");
    return true;
}

// Whether the file is missing, is a pipe, or still has the contents that it had when this host read or saved it.
bool isUnchanged(const ZqString& path, const FileLock& lock, const ZqDbDatabase& drawing)
{
    std::error_code ignored;
    const auto type = std::filesystem::status(zqNativePath(path), ignored).type();
    if (type == std::filesystem::file_type::not_found || type == std::filesystem::file_type::fifo) return true;
    // A new version can have the same size and time, because some network shares only store full seconds.
    const int file = lock.descriptor(); // -1 if it cannot be opened; reading it by its name then throws the reason
    const size_t hash =
        std::hash<std::string>()(file < 0 ? wholeFile(path, maxDrawingSize) : wholeFile(file, maxDrawingSize));
    return std::ranges::any_of(drawing.contents().hashes,
        [&](const auto& known) { return known.second == hash && zqIsSameFile(known.first, path); });
}

enum class Replace { unchangedFile, anyFile };
enum class SaveResult { saved, failed, changedByOthers };

// Saves a drawing while no other host can save the same file. With Replace::unchangedFile, the file is not replaced if
// somebody else has changed it.
SaveResult saveLocked(OpenDrawing& drawing, const ZqString& path, Replace replace)
{
    try {
        const FileLock lock(zqNativePath(path));
        if (replace == Replace::unchangedFile && !isUnchanged(path, lock, *drawing.database()))
            return SaveResult::changedByOthers;
        return save(drawing, path) ? SaveResult::saved : SaveResult::failed;
    } catch (const std::runtime_error& error) {
        refuse(path + u": not saved: " + QVXCore::toUtf16(error.what()));
        return SaveResult::failed;
    }
}

// Saves a drawing under its own name. If somebody else has saved the file since it was read, it is only replaced if the
// user agrees. A drawing is not saved to the pipe that it was read from, because nobody would read it there.
bool saveOwnFile(OpenDrawing& drawing)
{
    const ZqString file = drawing.fileName;
    std::error_code ignored;
    const bool isPipe = std::filesystem::is_fifo(zqNativePath(file), ignored);
    if (isPipe && !drawing.database()->contents().hashes.contains(file)) {
        refuse(file + u" is a pipe; use SAVEAS to save the drawing to a file");
        return false;
    }
    const SaveResult result = saveLocked(drawing, file, Replace::unchangedFile);
    if (result != SaveResult::changedByOthers) return result == SaveResult::saved;
    const ZqString message = file + u" was saved by somebody else since it was opened";
    if (!terminal().isAttended()) {
        refuse(message + u". SAVEAS keeps both versions.");
        return false;
    }
    const auto answer = askKeyword(message + u". Replace it? [Yes/No] <No>: ", u"Yes No");
    if (answer == u"Yes") return saveLocked(drawing, file, Replace::anyFile) == SaveResult::saved;
    commands().cancel();
    return false;
}

bool isDrawingName(const ZqString& path)
{
    const ZqString name = zqLower(path);
    return name.ends_with(u".krt") || name.ends_with(u".krx");
}

bool saveUnderName(OpenDrawing& drawing)
{
    const auto typed = askText(u"File name <" + drawing.fileName + u">: ");
    if (!typed) return false;
    ZqString path = absolutePath(typed->empty() ? drawing.fileName : *typed, {});
    if (path.ends_with(u'/')) path += zqediGetDocumentName(&drawing);
    if (!isDrawingName(path)) path += u".krt"; // the extension keeps plots from replacing the file
    const ZqApDocument* const alreadyOpen = documents().document(path);
    if (alreadyOpen && alreadyOpen != &drawing) {
        refuse(path + u" is open; close it first");
        return false;
    }
    if (alreadyOpen) return saveOwnFile(drawing);
    if (const ZqString file = zqFollowLinks(path); !isDrawingName(file)) {
        refuse(path + u" is a link to " + file + u", which is not a drawing");
        return false;
    }
    return mayReplace(path) && saveLocked(drawing, path, Replace::anyFile) == SaveResult::saved;
}

bool saveQuickly(OpenDrawing& drawing)
{
    return drawing.isNamedDrawing() ? saveOwnFile(drawing) : saveUnderName(drawing);
}

enum class Changes { none, saved, discarded };

// Asks whether to save unsaved changes before a drawing is closed. Returns nothing if the drawing has to stay open.
std::optional<Changes> askAboutChanges(OpenDrawing& drawing)
{
    if (!(zqdbGetDbmod(drawing.database()) & ~zqedGetDbModIgnoreMask())) return Changes::none;
    const auto answer =
        askKeyword(u"Save the changes of " + drawing.fileName + u"? [Yes/No] <Yes>: ", u"Yes No", false);
    if (!answer && (interrupted() || terminal().isAttended())) { // the user does not want to close it any more
        commands().cancel();
        return std::nullopt;
    }
    if (!answer) {
        terminal().printError(u"The changes were not saved: " + drawing.fileName);
        commands().failed = true;
    }
    if (!answer || *answer == u"No") return Changes::discarded;
    return saveQuickly(drawing) ? std::optional(Changes::saved) : std::nullopt;
}

// Publishes a drawing automatically while it is being closed. If the user publishes at each save and changes were just
// saved, the drawing is published as after any other save.
void publishOnClose(OpenDrawing& drawing, Changes changes)
{
    const auto publishesOnSave = publishing<bool()>(u"publishOnSave");
    if (!publishesOnSave || variableText(u"AUTOMATICPUB") == u"0") return;
    if (drawing.refresh() != zqOk) return commands().fail();
    commands().guard(u"Publishing", [&] {
        publishing<void()>(changes == Changes::saved && publishesOnSave() ? u"autoPublish" : u"autoPublishOnClose")();
    });
}

bool closeDrawing(OpenDrawing& drawing)
{
    documents().activateDocument(&drawing);
    const auto changes = askAboutChanges(drawing);
    if (!changes) return false;
    if (changes != Changes::discarded) publishOnClose(drawing, *changes);
    const ZqString file = drawing.isNamedDrawing() ? drawing.fileName : ZqString();
    if (documents().appContextCloseDocument(&drawing) != zqOk) {
        refuse(u"The drawing is in use: " + drawing.fileName);
        return false;
    }
    // The user did not save the changes, so they must not be published. Open the file again and publish that.
    if (changes != Changes::discarded || file.empty() || variableText(u"AUTOMATICPUB") == u"0") return true;
    if (!openDrawing(file)) return true;
    OpenDrawing& unchanged = *documents().find(documents().currentDocument());
    publishOnClose(unchanged, Changes::none);
    return documents().appContextCloseDocument(&unchanged) == zqOk;
}

void open()
{
    const auto path = askText(u"Drawing (Enter makes a new one): ");
    if (path) openDrawing(*path);
}

void close()
{
    if (OpenDrawing* const drawing = currentDrawing()) closeDrawing(*drawing);
}

void quickSave()
{
    if (OpenDrawing* const drawing = currentDrawing()) saveQuickly(*drawing);
}

void saveAs()
{
    if (OpenDrawing* const drawing = currentDrawing()) saveUnderName(*drawing);
}

void setVariable()
{
    auto name = askText(u"Variable: ", false, true, u"One of these: " + variableNames());
    if (!name) return;
    name = zqTrim(*name);
    const auto old = variableText(*name);
    if (!old) return refuse(variableErrorMessage(*name, {}));
    const auto value = askText(
        u"New value <" + *old + u">: ", false, true, u"It takes " + valuesOf(*name) + u". Enter leaves it as it is.");
    if (value && !value->empty() && !setVariableText(*name, *value)) refuse(variableErrorMessage(*name, *value));
}

ZqString layoutNames(const OpenDrawing& drawing)
{
    ZqString names;
    for (const auto& [name, id] : zqdbOpen<ZqDbDictionary>(drawing.database()->layoutDictionary)->entries)
        names += (names.empty() ? u"" : u", ") + name;
    return names;
}

void setLayout()
{
    OpenDrawing* const drawing = currentDrawing();
    if (!drawing) return;
    ZqLayoutManager& layouts = *zqdbHostApplicationServices()->layoutManager();
    const auto typed = askText(u"Layout <" + layouts.activeLayoutName() + u">: ", false, true,
        u"One of these, or several separated by \";\": " + layoutNames(*drawing));
    if (!typed || typed->empty()) return;

    ZqArray<ZqDbObjectId> selected;
    ZqText shown;
    for (ZqText rest = *typed; !rest.empty();) {
        ZqText name = takePart(rest, u';');
        if (layouts.findLayoutNamed(name).isNull()) name = zqTrim(name); // some names begin or end with blanks
        if (selected.empty()) shown = name;
        selected.push_back(layouts.findLayoutNamed(name));
        if (selected.back().isNull())
            return refuse(u"No such layout: " + ZqString(name) + u". There are " + layoutNames(*drawing));
    }
    if (layouts.setCurrentLayout(shown) != zqOk) return refuse(u"The layout cannot be shown");

    ZqDbDatabase* const database = drawing->database();
    const int changes = database->dbmod | viewChanged;
    if (const auto all = zqdbOpen<ZqDbDictionary>(database->layoutDictionary))
        for (const auto& [name, id] : all->entries)
            if (const auto layout = zqdbOpen<ZqDbLayout>(id, zqForWrite))
                layout->tabSelected = std::find(selected.begin(), selected.end(), id) != selected.end();
    database->dbmod = changes;
    database->contents().missingLayouts.clear();
}

void quit() { commands().stopped = closeAllDrawings(); }

void plot()
{
    if (OpenDrawing* const drawing = currentDrawing()) plotSelectedLayouts(*drawing);
}

void setAutoPublish()
{
    if (const auto show = publishing<void(CWnd*)>(u"ZqPlAutoPublishDlg"))
        show(nullptr);
    else
        refuse(u"The publishing module is not loaded");
}

void publishLayouts()
{
    if (const auto show = publishing<void(bool)>(u"ZqPlPublishSelectedLayouts"))
        show(false);
    else
        refuse(u"The publishing module is not loaded");
}

}

void refuse(ZqText reason)
{
    terminal().printError(reason);
    commands().fail();
}

bool mayReplace(ZqText path)
{
    std::error_code ignored;
    const auto status = std::filesystem::status(zqNativePath(path), ignored);
    if (!exists(status) || is_other(status)) return true; // writing to a device or a pipe replaces nothing
    const auto answer = askKeyword(ZqString(path) + u" exists. Replace it? [Yes/No] <No>: ", u"Yes No");
    if (answer == u"Yes") return true;
    commands().cancel();
    return false;
}

bool openDrawing(ZqText path)
{
    std::error_code ignored;
    const bool isFile = exists(zqNativePath(path), ignored); // preferred to an unsaved drawing of the same name
    const ZqString name = isFile ? absolutePath(path, {}) : ZqString(path);
    if (ZqApDocument* const open = name.empty() ? nullptr : documents().document(name))
        return documents().activateDocument(open) == zqOk;
    if (documents().appContextOpenDocument(path) == zqOk) return true;
    commands().fail();
    return false;
}

bool closeAllDrawings()
{
    while (!documents().documents.empty())
        if (!closeDrawing(*documents().find(documents().documents.back()))) return false;
    return true;
}

void addOwnCommands(Commands& commands)
{
    constexpr struct {
        const char16_t* name;
        void (*run)();
    } own[] = {
        {u"OPEN", open},
        {u"CLOSE", close},
        {u"SAVE", saveAs},
        {u"SAVEAS", saveAs},
        {u"QSAVE", quickSave},
        {u"SETVAR", setVariable},
        {u"LAYOUT", setLayout},
        {u"PLOT", plot},
        {u"QUIT", quit},
        {u"AUTOPUBLISHSETTINGS", setAutoPublish},
        {u"PUBLISHLAYOUTS", publishLayouts},
    };
    for (const auto& [name, run] : own)
        commands.addCommand(hostGroup, name, name, Commands::inApplicationContext, run);
}

}
