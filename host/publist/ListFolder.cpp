#include "host/publist/ListFolder.h"
#include "host/api/Document.h"
#include "host/api/Paths.h"
#include "host/drawing/Links.h"
#include "qvxcore/Utf.h"

#include <algorithm>

namespace fs = std::filesystem;

namespace host {
namespace {

constexpr size_t maxNames = 100'000; // how many names are compared for one list

bool hasDrive(ZqText name) { return name.size() > 1 && name[1] == u':'; }

// Such names do not depend on the list's folder.
bool isEmptyOrUrl(ZqText name) { return name.empty() || zqdbHostApplicationServices()->isURL(name); }

ZqString withSlashes(ZqText name)
{
    ZqString changed(name);
    std::replace(changed.begin(), changed.end(), u'\\', u'/');
    return changed;
}

bool isFile(const fs::path& path)
{
    std::error_code ignored;
    return fs::is_regular_file(path, ignored);
}

}

bool isForeignPath(ZqText name) { return hasDrive(name) || name.starts_with(u'\\'); }

ListFolder::ListFolder(ZqText list) : givenFolder_(folderOf(list)), absoluteFolder_(folderOf(absolutePath(list, {}))) {}

ZqString ListFolder::findSource(ZqText name)
{
    if (isEmptyOrUrl(name)) return ZqString(name);
    const ZqString absolute = findReferencedFile(name, absoluteFolder_);
    if (isFile(zqNativePath(absolute)) || name.starts_with(u'/')) return absolute;

    ZqString relative = withSlashes(name);
    if (isForeignPath(name)) relative.erase(0, relative.find_last_of(u"/:") + 1);
    const ZqString found = search(relative);
    if (!found.empty()) return found;
    return isForeignPath(name) ? ZqString(name) : absolutePath(relative, absoluteFolder_);
}

ZqString ListFolder::search(ZqText name)
{
    std::error_code ignored;
    fs::path at = zqNativePath(absoluteFolder_);
    for (const fs::path& element : zqNativePath(name)) {
        if (fs::exists(at / element, ignored)) {
            at /= element;
            continue;
        }
        const Names& names = namesIn(at);
        const auto found = names.find(zqLower(QVXCore::toUtf16(element.native())));
        if (found == names.end() || found->second.empty()) return {};
        at /= zqNativePath(found->second);
    }
    return isFile(at) ? QVXCore::toUtf16(at.lexically_normal().native()) : ZqString();
}

const ListFolder::Names& ListFolder::namesIn(const fs::path& folder)
{
    const auto [entry, isNew] = listed_.try_emplace(folder.native());
    std::error_code ignored;
    if (isNew)
        for (fs::directory_iterator file(folder, ignored), end; file != end && namesListed_ < maxNames;
             file.increment(ignored)) {
            const ZqString name = QVXCore::toUtf16(file->path().filename().native());
            const auto [same, isOnly] = entry->second.try_emplace(zqLower(name), name);
            if (!isOnly) same->second.clear();
            ++namesListed_;
        }
    return entry->second;
}

ZqString ListFolder::targetPath(ZqText name) const
{
    if (isEmptyOrUrl(name)) return ZqString(name);
    const ZqString path = withSlashes(name);
    return path.front() == u'/' || hasDrive(path) ? path : givenFolder_ + path;
}

bool ListFolder::leadsOutside(ZqText name, ZqText path) const
{
    return !isEmptyOrUrl(name) && !isForeignPath(name) && !name.starts_with(u'/') && nameFor(path).starts_with(u'/');
}

ZqString ListFolder::nameFor(ZqText path, const std::set<ZqString>& relative) const
{
    if (isEmptyOrUrl(path) || isForeignPath(path)) return ZqString(path);
    const ZqString absolute = absolutePath(path, {});
    if (absolute == absoluteFolder_ || absolute + u'/' == absoluteFolder_) return u".";
    if (absolute.starts_with(absoluteFolder_)) return absolute.substr(absoluteFolder_.size());
    return pathToStore(absoluteFolder_, absolute, relative.contains(absolute));
}

}
