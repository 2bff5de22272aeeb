#include "host/drawing/Links.h"
#include "host/api/Document.h"
#include "host/api/Editor.h"
#include "host/api/Images.h"
#include "host/api/Paths.h"
#include "host/drawing/Contents.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/Text.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <set>

namespace host {

ZqString absolutePath(ZqText path, ZqText folder)
{
    std::error_code ignored;
    const auto absolute = std::filesystem::absolute(zqNativePath(folder) / zqNativePath(path), ignored);
    const ZqString exact = QVXCore::toUtf16(absolute.native());
    const ZqString shorter = QVXCore::toUtf16(absolute.lexically_normal().native());
    return zqIsSameFile(exact, shorter) ? shorter : exact; // different files if ".." follows a symbolic link
}

ZqString findReferencedFile(ZqText path, ZqText folder)
{
    const ZqString name = absolutePath(path, folder);
    std::error_code ignored;
    if (exists(zqNativePath(name), ignored)) return name;
    const std::filesystem::path beforeLink = zqNativePath(name).lexically_normal();
    return exists(beforeLink, ignored) ? QVXCore::toUtf16(beforeLink.native()) : name;
}

ZqString folderOf(ZqText path) { return ZqString(path.substr(0, path.rfind(u'/') + 1)); }

ZqString pathToStore(ZqText folder, ZqText path, bool isRelative)
{
    if (!isRelative || folder.starts_with(zqdbHostApplicationServices()->tempFolder())) return ZqString(path);
    const std::filesystem::path from = zqNativePath(folder), to = zqNativePath(path);
    const ZqString relative = QVXCore::toUtf16(to.lexically_relative(from).native());
    if (zqIsSameFile(absolutePath(relative, folder), path)) return relative;
    // The path must lead from one real folder to the other, because after a symbolic link ".." leads elsewhere.
    std::error_code ignored;
    const std::filesystem::path toFolder =
        weakly_canonical(to.parent_path(), ignored).lexically_relative(weakly_canonical(from, ignored));
    return QVXCore::toUtf16((toFolder / to.filename()).native());
}

std::map<ZqString, ZqString>& originals()
{
    struct Originals : std::map<ZqString, ZqString> {};
    return singleton<Originals>();
}

const ZqString& originalFileOf(const ZqDbDatabase& drawing)
{
    return drawing.originalFileName.empty() ? drawing.fileName : drawing.originalFileName;
}

std::map<const ZqDbDatabase*, ZqString> linkNames(const ZqDbDatabase& drawing)
{
    std::map<const ZqDbDatabase*, ZqString> names;
    for (const ZqDbObjectId link : zqdbGetHostKrtXrefGraph(&drawing)) {
        const ZqDbDatabase* const linked = zqdbOpen<ZqDbBlockTableRecord>(link)->externalDatabase.get();
        names[linked] = linked->fileName.substr(0, linked->fileName.rfind(u'.'));
    }
    const auto fullNames = names;
    for (auto& [linked, name] : names) {
        size_t start = name.rfind(u'/');
        const auto endsAlike = [&, &name = name](const auto& other) {
            return other.second != name && other.second.ends_with(ZqText(name).substr(start));
        };
        while (start > 0 && std::ranges::any_of(fullNames, endsAlike))
            start = name.rfind(u'/', start - 1);
        name.erase(0, start + 1);
    }
    return names;
}

}

namespace {

bool isFile(const ZqString& path)
{
    std::error_code ignored;
    return std::filesystem::is_regular_file(zqNativePath(path), ignored);
}

}

ZqString zqFindTexture(const ZqString& path)
{
    if (isFile(path)) return path;
    ZqValue folders;
    CKqUiPathname name;
    if (zqedGetVar(u"RNDMAPS", folders) != zqNormal || !name.Parse(path)) return {};
    for (ZqText rest = std::get<ZqString>(folders); !rest.empty();) {
        const ZqText folder = zqTrim(host::takePart(rest, u';'));
        const ZqString found = ZqString(folder) + (folder.ends_with(u'/') ? u"" : u"/") + name.GetBasename();
        if (!folder.empty() && isFile(found)) return found;
    }
    return {};
}

ZqStatus ZqDbFileReference::load()
{
    const ZqDbDatabase* const drawing = objectId().database();
    activeFileName = host::findReferencedFile(sourceFileName, drawing ? host::folderOf(drawing->fileName) : ZqString());
    isLoaded = isFile(activeFileName);
    return isLoaded ? zqOk : zqFailed;
}

ZqArray<ZqDbObjectId> zqdbGetHostKrtXrefGraph(const ZqDbDatabase* database)
{
    ZqArray<ZqDbObjectId> links;
    ZqArray<const ZqDbDatabase*> drawings{database};
    std::set<const ZqDbDatabase*> known{nullptr, database}; // several drawings may link the same
    for (size_t i = 0; database && i < drawings.size(); ++i)
        for (const ZqDbObjectId id : drawings[i]->contents().tables[host::Contents::blocks]) {
            const auto block = zqdbOpen<ZqDbBlockTableRecord>(id);
            const ZqDbDatabase* const linked = block ? block->externalDatabase.get() : nullptr;
            if (linked) links.push_back(id);
            if (known.insert(linked).second) drawings.push_back(linked);
        }
    return links;
}

bool ZqDbBlockTableRecord::isCyclicLink(const ZqArray<ZqDbObjectId>& references) const
{
    const auto isThis = [this](ZqDbObjectId inDrawing) {
        const ZqDbDatabase* const drawing = inDrawing.database();
        return drawing && zqIsSameFile(host::originalFileOf(*drawing), activePathName);
    };
    return !externalDatabase && (isThis(objectId()) || std::ranges::any_of(references, isThis));
}

ZqString zqdbOriginalXrefFullPathFor(const ZqDbDatabase* linked) { return linked ? linked->fileName : ZqString(); }
