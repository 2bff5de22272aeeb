#include "publish/list/SheetFiles.h"
#include "host/api/Paths.h"
#include "publish/list/FolioNames.h"
#include "qvxcore/Utf.h"

#include <utility>

namespace publish {
namespace {

// Returns the same name for all paths that lead to a file. It is in lower case, because some file systems ignore case.
ZqString realName(ZqText path)
{
    std::error_code none;
    const std::filesystem::path file = absolute(zqNativePath(path), none), plain = weakly_canonical(file, none);
    const auto& known = plain.empty() ? file : plain; // empty if the path is too long or a folder is not accessible
    return zqLower(QVXCore::toUtf16(known.native()));
}

size_t endOfName(const ZqString& path)
{
    const size_t dot = path.rfind(u'.');
    return dot == path.npos || path.find(u'/', dot) != path.npos ? path.size() : dot;
}

ZqString endingOf(const ZqString& path) { return zqLower(path.substr(endOfName(path))); }

bool takesAll(const ZqString& path)
{
    std::error_code none;
    return is_other(zqNativePath(path), none);
}

}

ZqString numbered(const ZqString& path, int number)
{
    return ZqString(path).insert(endOfName(path), u'-' + QVXCore::toUtf16(std::to_string(number)));
}

SheetFiles::SheetFiles(const ZqPlDSDData& list) : sheets_(list.entries.size())
{
    const ZqText ending = extensionOf(FolioFormatOfList(list)); // for devices, any extension will do here
    ZqArray<ZqString> wanted;
    for (Sheet& sheet : sheets_) {
        wanted.push_back(wantedFile(list, list.entries[wanted.size()], ending));
        sheet.rival = std::exchange(names_[keyOf(wanted.back())], &sheet);
        if (!plotsToDevices(list)) sheet.ending = endingOf(wanted.back());
    }
    // Reserve a numbered name for each sheet that is not the first to want its name.
    for (size_t i = 0; i < sheets_.size(); ++i) {
        Sheet& sheet = sheets_[i];
        if (!sheet.rival) continue;
        sheet.number = sheet.rival->number;
        do
            ++sheet.number;
        while (!names_.try_emplace(keyOf(numbered(wanted[i], sheet.number))).second);
    }
}

ZqString SheetFiles::give(size_t i, const ZqString& wanted)
{
    if (takesAll(wanted)) return wanted;
    Sheet& sheet = sheets_.at(i);
    sheet.ending = endingOf(wanted);
    // Find a rival whose file has the same extension, or whose extension is not known.
    const Sheet* rival = sheet.rival;
    while (rival && rival->ending && rival->ending != sheet.ending)
        rival = rival->rival;
    return unused(rival ? numbered(wanted, sheet.number) : wanted);
}

void SheetFiles::giveNone(size_t sheet) { sheets_.at(sheet).ending.emplace(); }

ZqString SheetFiles::exchange(const ZqString& given, const ZqString& wanted)
{
    given_.erase(realName(given));
    return unused(wanted);
}

ZqString SheetFiles::keyOf(const ZqString& file)
{
    const size_t name = file.rfind(u'/') + 1;
    ZqString& folder = folders_[file.substr(0, name)];
    if (folder.empty()) folder = realName(file.substr(0, name) + u'.');
    return folder + u'/' + zqLower(file.substr(name, endOfName(file) - name));
}

// Appends a number if another sheet already has this file, which is still possible through links and reactors.
ZqString SheetFiles::unused(const ZqString& path)
{
    if (takesAll(path)) return path;
    ZqString name = path;
    for (int& number = given_[realName(path)]; number++ > 0;) {
        name = numbered(path, number);
        if (!names_.contains(keyOf(name)) && given_.try_emplace(realName(name), 1).second) break;
    }
    return name;
}

}
