#include "host/drawing/Writer.h"
#include "host/api/Document.h"
#include "host/drawing/Fields.h"
#include "host/drawing/Links.h"
#include "host/runtime/Terminal.h"
#include "host/runtime/Text.h"
#include "qvxcore/SavedFile.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <ranges>
#include <set>
#include <stdexcept>

namespace host {
namespace {

// Returns the highest handle that has to be saved. Entities without a handle are numbered when they are read, in the
// order of the file and from the highest saved handle on. So those with higher handles get the same ones again.
uint64_t lastNeededHandle(const ZqArray<uint64_t>& written)
{
    const uint64_t highest = written.empty() ? 0 : *std::ranges::max_element(written);
    if (highest >= Contents::firstNamedHandle / 2) return highest; // the reader might run out of handles
    uint64_t last = highest;
    for (const uint64_t handle : std::views::reverse(written))
        if (handle == last) --last;
    const bool isThere = last == 0 || std::ranges::find(written, last) != written.end();
    return isThere ? last : last + 1;
}

class Writer {
public:
    Writer(const ZqDbDatabase& drawing, ZqText path);

    // Throws a std::runtime_error if the drawing holds a value that could not be read again.
    std::string write(uint64_t maxSize);
    std::string unwrittenNames() const; // lists the objects that the format has no place for: "ZqDbXline 3F"

    template<class T> void required(const char* name, T&& field) { attribute(name, host::write(field)); }
    template<class T> void optional(const char* name, T&& field, std::string_view defaultValue)
    {
        attribute(name, host::write(field), defaultValue);
    }
    void required(const char* name, FilePath&& file) { attribute(name, pathOf(file)); }
    void optional(const char* name, FilePath&& file, std::string_view defaultValue)
    {
        attribute(name, pathOf(file), defaultValue);
    }

    void required(const char* name, Kind, ZqDbObjectId id) { attribute(name, nameOf(id)); }
    void optional(const char* name, Kind, ZqDbObjectId id, std::string_view defaultValue)
    {
        if (!id.isNull()) attribute(name, nameOf(id), defaultValue);
    }
    void optional(const char* name, Kind, const ZqArray<ZqDbObjectId>& ids);

private:
    // A module may have put another object where a dictionary is expected. It counts as an empty dictionary.
    const auto& entries(ZqDbObjectId id) const
    {
        static const ZqDbDictionary none;
        const auto* const dictionary = zqrxCast<ZqDbDictionary>(contents_.find(id));
        return (dictionary ? dictionary : &none)->entries;
    }

    // Notes the names of all objects in a dictionary, and that they are still unwritten.
    void noteUnwritten(ZqDbObjectId dictionary);

    // Returns the object and marks it as written. Null when it is no T.
    template<class T> T* written(ZqDbObjectId id)
    {
        T* const object = zqrxCast<T>(contents_.find(id));
        if (object && !unwritten_.empty()) unwritten_.erase(id);
        return object;
    }

    std::string writeOnce();
    std::string& startLine() { return out_.append(isIndented_ ? 2 * depth_ : 0, ' '); }

    const std::string& nameOf(ZqDbObjectId id) const;
    std::string pathOf(const FilePath& file) const;

    void attribute(const char* name, const std::string& text);
    void attribute(const char* name, const std::string& text, std::string_view defaultValue);
    template<class F, class G> void element(std::string_view name, F&& attributes, G&& inside);
    template<class F> void element(std::string_view name, F&& attributes)
    {
        element(name, attributes, [] {});
    }
    template<class F> bool writesNothing(F&& attributes);

    template<class T> void writeTable(const char* name, Kind kind, size_t builtIn);
    void writeBlock(ZqDbBlockTableRecord& block);
    void writeFiles();
    void writePageSetup(ZqText name, ZqDbObjectId id);
    void writeLayout(ZqDbLayout& layout);
    void writeEntities(const ZqArray<ZqDbObjectId>& ids, unsigned place);
    template<class T> bool writeAs(const EntityElement<T>& element, ZqDbEntity& entity, unsigned place);

    const ZqDbDatabase& drawing_;
    const Contents& contents_;
    const ZqString folder_;
    std::map<ZqDbObjectId, std::string> names_;
    std::map<ZqString, ZqDbObjectId> pageSetups_; // by name, in lower case
    std::set<ZqDbObjectId> unwritten_;            // objects in dictionaries, and entities that couldn't be written
    std::string out_;
    int depth_ = 0;
    bool isIndented_ = true;
    uint64_t lastNeededHandle_ = ~uint64_t(0); // higher handles are not written
    ZqArray<uint64_t> handles_;                // of the entities, in the order of the file

    // The attributes that a layout inherits from its page setup. Only those that differ are written. While
    // collectsInherited_ is true, attributes are collected here instead of being written.
    std::map<std::string_view, std::string> inherited_;
    bool collectsInherited_ = false;
};

Writer::Writer(const ZqDbDatabase& drawing, ZqText path)
    : drawing_(drawing),
      contents_(drawing.contents()),
      folder_(folderOf(absolutePath(path, {})))
{
    for (const auto& table : contents_.tables)
        for (const ZqDbObjectId id : table)
            names_[id] = QVXCore::toUtf8(contents_.get<ZqDbSymbolTableRecord>(id).name);
    for (const ZqDbObjectId dictionary :
        {drawing.namedObjectsDictionary, drawing.plotSettingsDictionary, drawing.layoutDictionary})
        noteUnwritten(dictionary);
    for (const auto& [name, id] : entries(drawing.plotSettingsDictionary))
        if (zqrxCast<ZqDbPlotSettings>(contents_.find(id))) pageSetups_[zqLower(name)] = id;
}

void Writer::noteUnwritten(ZqDbObjectId dictionary)
{
    for (const auto& [name, id] : entries(dictionary)) {
        names_[id] = QVXCore::toUtf8(name);
        noteUnwritten(id);
        const ZqDbObject* const object = contents_.find(id);
        if (object && !zqrxCast<ZqDbDictionary>(object)) unwritten_.insert(id);
    }
}

std::string Writer::unwrittenNames() const
{
    constexpr size_t maxNames = 10;
    std::string names;
    size_t count = 0;
    for (const ZqDbObjectId id : unwritten_)
        if (++count <= maxNames)
            names +=
                (names.empty() ? "" : ", ") + QVXCore::toUtf8(contents_.find(id)->isA()->name + u' ' + id.handle());
    return names + (count > maxNames ? " and " + std::to_string(count - maxNames) + " more" : "");
}

const std::string& Writer::nameOf(ZqDbObjectId id) const
{
    const auto name = names_.find(id);
    if (name == names_.end()) throw std::runtime_error("something refers to an object that is not in the drawing");
    return name->second;
}

// A path stays as it is if it still leads to the same file from the folder where the drawing is saved.
std::string Writer::pathOf(const FilePath& file) const
{
    const bool leadsThere = file.found.empty() || absolutePath(file.path, folder_) == file.found;
    return QVXCore::toUtf8(leadsThere ? file.path : pathToStore(folder_, file.found, !file.path.starts_with(u'/')));
}

void Writer::optional(const char* name, Kind, const ZqArray<ZqDbObjectId>& ids)
{
    std::string names;
    for (const ZqDbObjectId id : ids)
        (names += names.empty() ? "" : ";") += nameOf(id);
    attribute(name, names, "");
}

void Writer::attribute(const char* name, const std::string& text)
{
    ((out_ += ' ') += name) += "=\"";
    appendEscaped(out_, text, true);
    out_ += '"';
}

void Writer::attribute(const char* name, const std::string& text, std::string_view defaultValue)
{
    if (collectsInherited_) {
        inherited_[name] = text;
        return;
    }
    const auto inherited = inherited_.find(name);
    if (text != (inherited == inherited_.end() ? defaultValue : inherited->second)) attribute(name, text);
}

template<class F> bool Writer::writesNothing(F&& attributes)
{
    const size_t start = out_.size();
    attributes();
    const bool nothing = out_.size() == start;
    out_.resize(start);
    return nothing;
}

template<class F, class G> void Writer::element(std::string_view name, F&& attributes, G&& inside)
{
    (startLine() += '<') += name;
    attributes();
    const size_t end = out_.size();
    out_ += ">\n";
    ++depth_;
    inside();
    --depth_;
    if (out_.size() > end + 2)
        ((startLine() += "</") += name) += ">\n";
    else
        out_.replace(end, 2, "/>\n");
}

// If the text is too long, writes it again without indentation, and then also without the handles that the reader would
// assign anyway.
std::string Writer::write(uint64_t maxSize)
{
    std::string text = writeOnce();
    if (text.size() <= maxSize) return text;
    isIndented_ = false;
    text = writeOnce();
    if (text.size() <= maxSize) return text;
    lastNeededHandle_ = lastNeededHandle(handles_);
    return writeOnce();
}

std::string Writer::writeOnce()
{
    handles_.clear();
    element(
        "drawing",
        [this] {
            required("version", 1), optional("units", Words{const_cast<int&>(drawing_.insunits), lengthWords}, "mm");
        },
        [this] {
            for (const DrawingVariable& variable : drawingVariables) {
                const auto own = contents_.valuesToSave.find(variable.name);
                const int value = own == contents_.valuesToSave.end() ? drawing_.*variable.value : own->second;
                if (value != variable.defaultValue)
                    element("variable", [&] { required("name", ZqString(variable.name)), required("value", value); });
            }
            writeTable<ZqDbLinetypeTableRecord>("linetype", Contents::linetypes, 3);
            writeTable<ZqDbTextStyleTableRecord>("textstyle", Contents::textStyles, 1);
            writeFiles();
            writeTable<ZqDbMaterial>("material", Contents::materials, 1);
            writeTable<ZqDbLayerTableRecord>("layer", Contents::layers, 1);
            for (const ZqDbObjectId id : contents_.tables[Contents::blocks])
                writeBlock(contents_.get<ZqDbBlockTableRecord>(id));
            for (const auto& [name, id] : entries(drawing_.plotSettingsDictionary))
                writePageSetup(name, id);
            for (const auto& [name, id] : entries(drawing_.layoutDictionary))
                if (auto* const layout = written<ZqDbLayout>(id)) writeLayout(*layout);
        });
    return std::exchange(out_, {});
}

template<class T> void Writer::writeTable(const char* name, Kind kind, size_t builtIn)
{
    const auto& table = contents_.tables[kind];
    for (size_t i = 0; i < table.size(); ++i) {
        T& record = contents_.get<T>(table[i]);
        if (i < builtIn && writesNothing([&] { fields(*this, record); })) continue; // an unchanged built-in object
        element(name, [&] { required("name", record.name), fields(*this, record); });
    }
}

void Writer::writeFiles()
{
    const auto& named = contents_.get<ZqDbDictionary>(drawing_.namedObjectsDictionary);
    for (size_t kind = 0; kind < std::size(fileWords); ++kind)
        for (const auto& [name, id] : entries(named.at(zqFileReferenceKeys[kind])))
            if (auto* const file = written<ZqDbFileReference>(id))
                element("file", [&, &name = name] {
                    required("name", name);
                    attribute("kind", std::string(fileWords[kind]));
                    fields(*this, *file);
                });
}

void Writer::writeBlock(ZqDbBlockTableRecord& block)
{
    element(
        "block", [&] { required("name", block.name), fields(*this, block); },
        [&] { writeEntities(block.entities, place::block); });
}

void Writer::writePageSetup(ZqText name, ZqDbObjectId id)
{
    if (auto* const setup = written<ZqDbPlotSettings>(id))
        element("pagesetup", [&] { required("name", ZqString(name)), fields(*this, *setup); });
}

void Writer::writeLayout(ZqDbLayout& layout)
{
    const auto attributes = [&] {
        required("name", layout.layoutName);
        if (const auto setup = pageSetups_.find(zqLower(layout.plotSettingsName)); setup != pageSetups_.end()) {
            auto& settings = contents_.get<ZqDbPlotSettings>(setup->second);
            attribute("pagesetup", QVXCore::toUtf8(layout.plotSettingsName));
            collectsInherited_ = true;
            fields(*this, settings);
            collectsInherited_ = false;
            if (zqStricmp(settings.canonicalMediaName, layout.canonicalMediaName) != 0)
                inherited_.erase("paper"); // the size is that of another paper
        }
        if (layout.objectId() == drawing_.currentLayout) attribute("current", "yes");
        fields(*this, layout);
        inherited_.clear();
    };
    element("layout", attributes, [&] {
        const auto view = [&] { viewFields(*this, contents_.get<ZqDbViewport>(layout.viewports.front())); };
        if (layout.modelType && !writesNothing(view)) element("view", view);
        if (layout.modelType && !drawing_.homeView.isNull())
            element("homeview", [&] { viewFields(*this, contents_.get<ZqDbViewport>(drawing_.homeView)); });
        writeEntities(contents_.get<ZqDbBlockTableRecord>(layout.blockTableRecordId).entities,
            layout.modelType ? place::modelSpace : place::sheet);
        if (layout.extensionDictionary().isNull()) return;
        noteUnwritten(layout.extensionDictionary());
        element(
            "extension", [] {},
            [&] {
                for (const auto& [name, id] : entries(layout.extensionDictionary()))
                    writePageSetup(name, id);
            });
    });
}

void Writer::writeEntities(const ZqArray<ZqDbObjectId>& ids, unsigned place)
{
    for (const ZqDbObjectId id : ids) {
        auto* const entity = written<ZqDbEntity>(id);
        const auto write = [&](const auto&... elements) { return (writeAs(elements, *entity, place) || ...); };
        if (entity && !std::apply(write, entityElements)) unwritten_.insert(id);
    }
}

template<class T> bool Writer::writeAs(const EntityElement<T>& element, ZqDbEntity& entity, unsigned place)
{
    if (entity.isA() != T::desc() || !(element.inside & place)) return false;
    T& object = static_cast<T&>(entity);
    noteUnwritten(object.extensionDictionary());
    const auto attributes = [&] {
        const uint64_t handle = drawing_.contents().handleOf(object.objectId());
        if (handle <= lastNeededHandle_) attribute("handle", QVXCore::toUtf8(object.objectId().handle()));
        handles_.push_back(handle);
        entityFields(*this, object);
        fields(*this, object);
    };
    if constexpr (std::is_base_of_v<ZqDbText, T>) {
        (startLine() += '<') += element.name;
        attributes();
        out_ += '>';
        appendEscaped(out_, QVXCore::toUtf8(object.text), true);
        ((out_ += "</") += element.name) += ">\n";
    } else if constexpr (std::is_same_v<ZqDbBlockReference, T>)
        this->element(element.name, attributes, [&] { writeEntities(object.attributes, place::insert); });
    else
        this->element(element.name, attributes);
    return true;
}

}

ZqStatus writeDrawing(const ZqDbDatabase& drawing, ZqText path, uint64_t maxSize)
{
    QVXCore::SavedFile file;
    const auto fail = [&](ZqStatus status, const char* why) {
        terminal().printError(ZqString(path) + u": not saved: " + QVXCore::toUtf16(why));
        return status;
    };
    try {
        Writer writer(drawing, path);
        const std::string text = writer.write(maxSize);
        if (text.size() > maxSize) throw std::runtime_error("it would be too large to be opened again");
        if (!file.open(QVXCore::toUtf8(path))) return fail(zqNotWritable, std::strerror(file.error()));
        if (!file.write(text.data(), text.size()) || !file.close()) return fail(zqFailed, std::strerror(file.error()));
        if (path.starts_with(zqdbHostApplicationServices()->tempFolder())) {
            const ZqApDocument* const open = zqDocManagerPtr()->document(&drawing);
            // In a new document, only the document has a file name, not the drawing.
            originals()[ZqString(path)] = open ? open->fileName : originalFileOf(drawing);
        } else {
            drawing.contents().hashes[absolutePath(path, {})] = std::hash<std::string>()(text);
        }
        const std::string unwrittenNames = writer.unwrittenNames();
        if (unwrittenNames.empty()) return zqOk;
        terminal().printError(ZqString(path) + u": saved, except for " + QVXCore::toUtf16(unwrittenNames) +
            u", which drawing files cannot contain");
        return zqMissingPart;
    } catch (const std::exception& error) {
        return fail(zqFailed, error.what());
    }
}

bool fitsIntoFile(const ZqDbDatabase& drawing)
{
    try {
        Writer writer(drawing, drawing.fileName);
        writer.write(maxDrawingSize);
        return writer.unwrittenNames().empty();
    } catch (const std::exception&) {
        return true; // saving will report the error
    }
}

}
