#include "publish/list/SheetFiles.h"
#include "host/api/Paths.h"
#include "publish/list/FolioNames.h"
#include "qvxcore/Utf.h"

#include <utility>

namespace publish {
namespace {

// One file can be called by many names, and on some disks letter case does not count.
ZqString realName(ZqText path)
{
    std::error_code none;
    const std::filesystem::path file = absolute(zqNativePath(path), none), plain = weakly_canonical(file, none);
    const auto& known = plain.empty() ? file : plain; // it may be too long, or in a folder that nobody may enter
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
    const ZqText ending = extensionOf(FolioFormatOfList(list)); // for devices as good as any other
    ZqArray<ZqString> wanted;
    for (Sheet& sheet : sheets_) {
        wanted.push_back(wantedFile(list, list.entries[wanted.size()], ending));
        sheet.rival = std::exchange(names_[keyOf(wanted.back())], &sheet);
        if (!plotsToDevices(list)) sheet.ending = endingOf(wanted.back());
    }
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

// Links and other modules can still bring two sheets together.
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
