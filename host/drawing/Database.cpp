#include "host/api/Database.h"
#include "host/drawing/Fields.h"
#include "host/drawing/Reader.h"
#include "host/drawing/Writer.h"
#include "host/runtime/FailPoint.h"
#include "host/runtime/RxClass.h"
#include "host/runtime/Text.h"
#include "qvxcore/Utf.h"

#include <algorithm>

ZQRX_CLASS(ZqDbObject, ZqGiDrawable);
ZQRX_CLASS(ZqDbDictionary, ZqDbObject);
ZQRX_CLASS(ZqDbSymbolTableRecord, ZqDbObject);
ZQRX_CLASS(ZqDbMaterial, ZqDbSymbolTableRecord);
ZQRX_CLASS(ZqDbLayerTableRecord, ZqDbSymbolTableRecord);
ZQRX_CLASS(ZqDbLinetypeTableRecord, ZqDbSymbolTableRecord);
ZQRX_CLASS(ZqDbTextStyleTableRecord, ZqDbSymbolTableRecord);
ZQRX_CLASS(ZqDbBlockTableRecord, ZqDbSymbolTableRecord);
ZQRX_CLASS(ZqDbFileReference, ZqDbObject);

ZqString ZqDbObjectId::handle() const
{
    ZqDbDatabase* const drawing = database();
    const uint64_t handle = drawing ? drawing->contents().handleOf(*this) : 0;
    if (!handle) return {};
    char digits[16];
    const auto end = std::to_chars(digits, digits + sizeof digits, handle, 16).ptr;
    ZqString text(digits, end);
    std::transform(text.begin(), text.end(), text.begin(), [](char16_t c) { return c >= u'a' ? c - 0x20 : c; });
    return text;
}

ZqStatus ZqDbObject::close()
{
    if (ZqDbDatabase* const drawing = id_.database(); drawing && writing_) drawing->dbmod |= host::objectsChanged;
    writing_ = false;
    return zqOk;
}

ZqStatus ZqDbObject::createExtensionDictionary()
{
    ZqDbDatabase* const drawing = id_.database();
    if (!drawing) return zqNotApplicable;
    if (!extension_.isNull()) return zqOk;
    auto& contents = drawing->contents();
    extension_ = contents.make<ZqDbDictionary>(contents.handleFor(contents.handleOf(id_), u"Extension")).objectId();
    return zqOk;
}

void ZqDbCloser::operator()(ZqDbObject* object) const
{
    if (object->objectId().isNull())
        delete object;
    else
        object->close();
}

ZqDbObject* zqdbOpenObject(ZqDbObjectId id, const ZqRxClass* type, ZqDbOpenMode mode, ZqStatus* why)
{
    ZqStatus status = zqOk;
    const ZqDbDatabase* const drawing = id.database();
    ZqDbObject* const object = drawing ? drawing->contents().find(id) : nullptr;
    if (!object || (type == ZqDbLayout::desc() && host::shouldFail("openLayout")))
        status = zqFailed;
    else if (!object->isA()->isDerivedFrom(type))
        status = zqNotApplicable;
    else if (mode == zqForWrite)
        object->writing_ = true;
    if (why) *why = status;
    return status == zqOk ? object : nullptr;
}

ZqDbObjectId ZqDbDictionary::at(ZqText name) const
{
    const auto found = std::find_if(
        entries.begin(), entries.end(), [name](const auto& entry) { return zqStricmp(entry.first, name) == 0; });
    return found == entries.end() ? ZqDbObjectId{} : found->second;
}

ZqStatus ZqDbDictionary::add(ZqText name, std::unique_ptr<ZqDbObject> object, ZqDbObjectId& id)
{
    ZqDbDatabase* const drawing = objectId().database();
    if (!drawing || !object || name.empty() || name.find(u';') != name.npos || !at(name).isNull())
        return zqNotApplicable;
    auto& contents = drawing->contents();
    const bool isEntity = zqrxCast<ZqDbEntity>(object.get()); // needs an ordinary handle, because it may be saved
    id = contents.add(std::move(object), isEntity ? 0 : contents.handleFor(contents.handleOf(objectId()), name));
    entries.emplace_back(name, id);
    return zqOk;
}

ZqStatus ZqDbDictionary::remove(ZqText name)
{
    const ZqDbObjectId id = at(name);
    if (id.isNull()) return zqFailed;
    std::erase_if(entries, [id](const auto& entry) { return entry.second == id; });
    if (ZqDbDatabase* const drawing = id.database()) drawing->contents().erase(id);
    return zqOk;
}

ZqDbDatabase::ZqDbDatabase(bool withDefaults) : contents_(std::make_unique<Contents>(*this))
{
    if (withDefaults) contents_->makeLayout(u"Sheet 1", false).tabOrder = 1;
}

ZqDbDatabase::~ZqDbDatabase() = default;

ZqStatus ZqDbDatabase::readKrtFile(ZqText path, int)
{
    const ZqString file(path); // a copy, because path may refer to fileName, which is cleared below
    const auto empty = [this] {
        contents_ = std::make_unique<Contents>(*this);
        fileName.clear();
        dbmod = 0;
        insunits = zqMillimetres;
        homeView = {};
        for (const host::DrawingVariable& variable : host::drawingVariables)
            this->*variable.value = variable.defaultValue;
    };
    empty();
    const ZqStatus status = host::shouldFail("readKrtFile") ? zqFailed : host::readDrawing(*this, file);
    if (status != zqOk) empty();
    return status;
}

ZqStatus ZqDbDatabase::krxIn(ZqText path) { return readKrtFile(path); }

// Restores the current layout and the selected tabs after a drawing was read again. Otherwise a command would work on
// the layout that somebody else has saved as the current one. If one of these layouts no longer exists, no tab is
// selected.
static void restoreView(const ZqDbDatabase& old, ZqDbDatabase& now)
{
    const auto before = zqdbOpen<ZqDbDictionary>(old.layoutDictionary);
    const auto after = zqdbOpen<ZqDbDictionary>(now.layoutDictionary);
    ZqString& missing = now.contents().missingLayouts = old.contents().missingLayouts;
    for (const auto& [name, id] : before->entries) {
        const bool isChosen = id == old.currentLayout || zqdbOpen<ZqDbLayout>(id)->tabSelected;
        if (isChosen && after->at(name).isNull()) missing += (missing.empty() ? u"" : u", ") + name;
    }
    for (const auto& [name, id] : after->entries) {
        const auto layout = zqdbOpen<ZqDbLayout>(before->at(name));
        now.contents().get<ZqDbLayout>(id).tabSelected = layout && layout->tabSelected && missing.empty();
        if (!layout || layout->objectId() != old.currentLayout) continue;
        now.currentLayout = id;
        now.cvport = old.cvport;
    }
    now.dbmod = old.dbmod;
}

ZqStatus ZqDbDatabase::refresh()
{
    // Unsaved changes win over the file on disk. If the file was deleted, the loaded drawing stays as it is.
    const bool isKept = (zqdbGetDbmod(this) & ~zqedGetDbModIgnoreMask()) || !ZqFileState::of(fileName).exists();
    const auto isOld = [&](const auto& file) {
        return !(isKept && file.first == fileName) && ZqFileState::of(file.first) != file.second;
    };
    if (std::ranges::none_of(contents_->files, isOld)) return zqOk;
    if (isKept) {
        host::readLinks(*this);
        return zqOk;
    }
    const ZqFileState file = ZqFileState::of(fileName);
    if (contents_->unreadable == file) return zqFailed;
    ZqDbDatabase now;
    now.readsLinks = readsLinks;
    if (const ZqStatus status = now.readKrtFile(fileName); status != zqOk) {
        contents_->unreadable = file;
        return status;
    }
    restoreView(*this, now);
    *this = std::move(now);
    contents_->setDatabase(*this);
    return zqOk;
}

ZqStatus ZqDbDatabase::saveAs(ZqText path)
{
    return host::shouldFail("saveAs") ? zqNotWritable : host::writeDrawing(*this, path);
}

bool ZqDbDatabase::fitsIntoFile() const { return host::fitsIntoFile(*this); }

ZqStatus ZqDbDatabase::krxOut(ZqText path) { return saveAs(path); }

ZqDbObjectId ZqDbDatabase::objectByHandle(ZqText handle) const
{
    uint64_t value = 0;
    return host::readNumber(QVXCore::toUtf8(handle), value, 16) ? contents_->byHandle(value) : ZqDbObjectId{};
}

int zqdbGetDbmod(const ZqDbDatabase* database) { return database ? database->dbmod & 0xFF : 0; }
int zqedGetDbModIgnoreMask() { return host::viewChanged; }
