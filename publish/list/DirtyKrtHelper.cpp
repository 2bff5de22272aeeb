#include "publish/list/DirtyKrtHelper.h"
#include "host/api/Editor.h"
#include "host/api/Paths.h"
#include "host/api/PlotServices.h"
#include "publish/base/Files.h"
#include "publish/base/Scope.h"
#include "publish/base/Texts.h"
#include "publish/services/BackgroundPlot.h"

#include <algorithm>
#include <unistd.h>
#include <utility>

namespace {

constexpr ZqText folderPrefix = u"ZqPublish_";

// Creates a temporary folder. Returns an empty path if that fails.
ZqString makeFolder()
{
    const ZqString start = zqdbHostApplicationServices()->tempFolder() + ZqString(folderPrefix);
    const unsigned first = static_cast<unsigned>(getpid());
    for (unsigned i = 0; i < 50; ++i) {
        const ZqString folder = start + publish::numberText(first + i) + u'/';
        std::error_code ignored;
        if (std::filesystem::create_directory(zqNativePath(folder), ignored)) return folder;
    }
    return {};
}

// A drawing with contents that no file can hold is published from memory, so it needs no copy.
bool needsCopy(const ZqApDocument& document)
{
    const bool isSaved = document.isNamedDrawing() && !publish::isDrawingModified(document.database());
    return !isSaved && document.database()->fitsIntoFile();
}

bool isInterchangeFile(ZqText path)
{
    CKqUiPathname name;
    return name.Parse(path) && zqStricmp(name.GetExtension(), u"krx") == 0;
}

ZqStatus write(ZqDbDatabase& drawing, ZqText path)
{
    return isInterchangeFile(path) ? drawing.krxOut(path) : drawing.saveAs(path);
}

// Notifies other modules, as for any save. They may refuse it.
ZqStatus save(ZqDbDatabase& drawing, ZqText path)
{
    auto* const event = zqrxCast<ZqRxEvent>(zqrxSysRegistry()->at(u"ZqRxEvent"));
    if (const ZqStatus refused = event->beginSave(&drawing, path); refused != zqOk) return refused;
    ZqStatus status = zqFailed;
    const publish::ScopeExit end(
        [&] { status == zqOk ? event->saveComplete(&drawing, path) : event->abortSave(&drawing); });
    return status = write(drawing, path);
}

// Each copy gets its own folder, because drawings from different folders may have the same name.
ZqStatus copyTo(const ZqString& folder, const ZqString& name, ZqApDocument& document)
{
    std::error_code ignored;
    if (!std::filesystem::create_directory(zqNativePath(folder), ignored)) return zqNoTempFolder;
    const ZqAxDocLock lock(&document);
    return lock.lockStatus == zqOk ? zqdbDatabaseWblockToTemp(document.database(), folder + name) : lock.lockStatus;
}

}

DirtyKrtHelper::DirtyKrtHelper(ZqApDocument* document, bool allDocuments)
{
    if ((allDocuments ? saveAllModified() : saveCurrentDocument(document)) == zqOk) return;
    removeCopies();
    drawings.clear();
}

DirtyKrtHelper::~DirtyKrtHelper()
{
    removeCopies();
    if (skipFieldEvaluation || !database_ || !zqDocManagerPtr()->document(database_)) return;
    database_->evaluateFields(ZqDbDatabase::whenPublishing);
}

void DirtyKrtHelper::removeCopies()
{
    std::error_code ignored;
    if (!folder_.empty()) std::filesystem::remove_all(zqNativePath(folder_), ignored);
    folder_.clear();
}

ZqStatus DirtyKrtHelper::saveCurrentDocument(ZqApDocument* document)
{
    if (!document) return zqNotApplicable;
    const bool isCopied = needsCopy(*document);
    if (isCopied || zqbgAllowBGPlot) database_ = document->database();
    if (!isCopied) return zqOk;
    const ZqString name = zqediGetDocumentName(document);
    return copy(*document, document->isNamedDrawing() && !name.empty() ? name : publish::text(zqMsg::newDrawingName));
}

ZqStatus DirtyKrtHelper::saveAllModified()
{
    unsigned unnamed = 0;
    for (ZqApDocument* document : zqDocManagerPtr()->documents) {
        if (!document->database()) continue;
        if (!needsCopy(*document)) {
            drawings.push_back({document->fileName, {}});
            continue;
        }
        const ZqString name = document->isNamedDrawing()
            ? zqediGetDocumentName(document)
            : publish::text(zqMsg::numberedDrawingName, publish::numberText(++unnamed));
        if (const ZqStatus status = copy(*document, name); status != zqOk) return status;
    }
    return zqOk;
}

ZqStatus DirtyKrtHelper::copy(ZqApDocument& document, const ZqString& name)
{
    if (folder_.empty()) folder_ = makeFolder();
    const ZqString folder = folder_ + publish::numberText(drawings.size()) + u'/';
    const ZqStatus status = folder_.empty() ? zqNoTempFolder : copyTo(folder, name, document);
    if (status == zqOk)
        drawings.push_back({document.fileName, folder + name});
    else
        isComplete = publish::refuse(zqMsg::unsavedNotCopied, name);
    return status;
}

void DirtyKrtHelper::redirectEntries(ZqPlDSDData& list) const
{
    for (ZqPlDSDEntry& entry : list.entries) {
        const ZqApDocument* const open = zqDocManagerPtr()->document(entry.krtName);
        const auto drawing = std::ranges::find_if(
            drawings, [&](const Drawing& d) { return open && !d.copy.empty() && d.original == open->fileName; });
        if (drawing == drawings.end()) continue;
        entry.orgSheetPath = std::exchange(entry.krtName, drawing->copy);
    }
}

ZqStatus zqdbDatabaseWblockToTemp(ZqDbDatabase* drawing, ZqText path)
{
    // Modules that are notified of the save expect this drawing to be the current one.
    ZqApDocManager& documents = *zqDocManagerPtr();
    const publish::ScopeExit restoreDocument(
        [&, old = documents.currentDocument()] { documents.setCurrentDocument(old); });
    documents.setCurrentDocument(documents.document(drawing));
    publish::createBackgroundDictionary();
    if (const ZqStatus status = save(*drawing, path); status != zqOk) return status;
    if (!(drawing->fieldEval & ZqDbDatabase::whenPublishing)) return zqOk;

    // Update the fields in the copy only. They still show the name of the original drawing.
    ZqDbDatabase copy;
    if (!publish::readDrawing(copy, path)) return zqFailed;
    copy.evaluateFields(ZqDbDatabase::whenPublishing);
    copy.fieldEval = ZqDbDatabase::whenPublishing;
    return write(copy, path);
}

bool publish::readDrawing(ZqDbDatabase& drawing, ZqText path)
{
    if (path.empty()) return false;         // the host would report an error without a file name
    if (isDeviceOrPipe(path)) return false; // reading a pipe might never end
    return (isInterchangeFile(path) ? drawing.krxIn(path) : drawing.readKrtFile(path)) == zqOk;
}

bool publish::isDrawingModified(const ZqDbDatabase* drawing)
{
    const int flags = drawing ? zqdbGetDbmod(drawing) : intVariable(u"DBMOD").value_or(0);
    return flags & ~zqedGetDbModIgnoreMask();
}

bool publish::isCurrentDrawingInList(const ZqPlDSDData& list)
{
    const ZqApDocument* document = zqDocManagerPtr()->currentDocument();
    if (!document || document->fileName.empty() || !isDrawingModified(nullptr)) return false;
    return std::ranges::any_of(list.entries,
        [&](const ZqPlDSDEntry& entry) { return zqDocManagerPtr()->document(entry.krtName) == document; });
}

bool publish::isTemporaryCopy(ZqText path)
{
    return path.starts_with(zqdbHostApplicationServices()->tempFolder() + ZqString(folderPrefix));
}
