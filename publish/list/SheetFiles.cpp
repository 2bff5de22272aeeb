#include "publish/list/SheetFiles.h"
#include "host/api/Paths.h"
#include "publish/base/Files.h"
#include "publish/base/Texts.h"
#include "publish/list/FolioNames.h"
#include "qvxcore/Utf.h"

#include <utility>

namespace publish {
namespace {

// Returns the same name for all paths that lead to a file. It is in lower case, because some file systems ignore case.
ZqString realName(ZqText path)
{
    std::error_code ignored;
    const std::filesystem::path file = absolute(zqNativePath(path), ignored), plain = weakly_canonical(file, ignored);
    const auto& known = plain.empty() ? file : plain; // empty if the path is too long or a folder is not accessible
    return zqLower(QVXCore::toUtf16(known.native()));
}

size_t endOfName(const ZqString& path)
{
    const size_t dot = path.rfind(u'.');
    return dot == path.npos || path.find(u'/', dot) != path.npos ? path.size() : dot;
}

ZqString extensionInPath(const ZqString& path) { return zqLower(path.substr(endOfName(path))); }

}

ZqString numbered(const ZqString& path, int number)
{
    return ZqString(path).insert(endOfName(path), u'-' + numberText(number));
}

SheetFiles::SheetFiles(const ZqPlDSDData& list) : sheets_(list.entries.size())
{
    const ZqText extension = extensionOf(FolioFormatOfList(list)); // for devices, any extension will do here
    ZqArray<ZqString> wanted;
    for (Sheet& sheet : sheets_) {
        wanted.push_back(wantedFile(list, list.entries[wanted.size()], extension));
        sheet.rival = std::exchange(names_[keyOf(wanted.back())], &sheet);
        if (!plotsToDevices(list)) sheet.extension = extensionInPath(wanted.back());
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

ZqString SheetFiles::assign(size_t i, const ZqString& wanted)
{
    if (isDeviceOrPipe(wanted)) return wanted;
    Sheet& sheet = sheets_.at(i);
    sheet.extension = extensionInPath(wanted);
    // Find a rival whose file has the same extension, or whose extension is not known.
    const Sheet* rival = sheet.rival;
    while (rival && rival->extension && rival->extension != sheet.extension)
        rival = rival->rival;
    return unused(rival ? numbered(wanted, sheet.number) : wanted);
}

void SheetFiles::assignNone(size_t sheet) { sheets_.at(sheet).extension.emplace(); }

ZqString SheetFiles::reassign(const ZqString& given, const ZqString& wanted)
{
    assigned_.erase(realName(given));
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
    if (isDeviceOrPipe(path)) return path;
    ZqString name = path;
    for (int& number = assigned_[realName(path)]; number++ > 0;) {
        name = numbered(path, number);
        if (!names_.contains(keyOf(name)) && assigned_.try_emplace(realName(name), 1).second) break;
    }
    return name;
}

}
