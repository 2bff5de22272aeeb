#include "publish/list/FolioNames.h"
#include "host/api/Paths.h"
#include "publish/base/Files.h"
#include "publish/base/RegistryPaths.h"
#include "qvxcore/Utf.h"

#include <algorithm>

using publish::OutputFormat;

namespace {

ZqString titledFile(ZqString folder, const ZqPlDSDEntry& sheet, bool keepDots, ZqText extension)
{
    PathAddAndFixSlash(folder);
    return folder + publish::fileNameOf(sheet, keepDots) + ZqString(extension);
}

}

bool IsMultiSheetDSD(const ZqPlDSDData& list) { return formatWith(&OutputFormat::oneFile, list.sheetType); }

ZqPlDSDData::FolioFormat FolioFormatOfList(const ZqPlDSDData& list)
{
    const OutputFormat* const format = publish::formatOfFiles(list);
    return format ? format->id : ZqPlDSDData::QVXx;
}

const OutputFormat* publish::formatOfFiles(const ZqPlDSDData& list)
{
    const OutputFormat* const format = formatWith(&OutputFormat::eachSheet, list.sheetType);
    return format ? format : formatWith(&OutputFormat::oneFile, list.sheetType);
}

bool publish::plotsToDevices(const ZqPlDSDData& list) { return list.sheetType == list.devices; }

bool publish::makesPackages(const ZqPlDSDData& list)
{
    return !plotsToDevices(list) && outputFormats[FolioFormatOfList(list)].isPackage;
}

ZqString zqplGetQvxConfigName(ZqPlPlotConfigManager* manager, ZqPlDSDData::FolioFormat format)
{
    const OutputFormat* const known = formatWith(&OutputFormat::id, format);
    return manager && known ? manager->standardName(known->device) : ZqString();
}

ZqString zqplGetQvxConfigName(ZqPlPlotConfigManager* manager, const ZqPlDSDData& list)
{
    const OutputFormat* const format = publish::formatOfFiles(list);
    return zqplGetQvxConfigName(manager, format ? format->id : ZqPlDSDData::QVX6);
}

ZqString zqplGetQvxConfigName(const ZqPlDSDData& list)
{
    return zqplGetQvxConfigName(zqplPlotConfigManagerPtr(), list);
}

void PathRenameExtensionFolio(const ZqPlDSDData& list, ZqString& path)
{
    path = publish::withExtension(path, publish::extensionOf(FolioFormatOfList(list)));
}

void FixDestinationExtension(ZqPlDSDData& list)
{
    if (!list.destinationName.empty()) PathRenameExtensionFolio(list, list.destinationName);
}

void SetEntryFinalFilePath(const ZqPlDSDData& list, ZqPlDSDEntry& entry)
{
    entry.finalFilePath = titledFile(list.projectPath, entry, false, publish::extensionOf(FolioFormatOfList(list)));
}

void UseFirstSheetKrtForQvx(ZqPlDSDData& list)
{
    ZqString& file = list.destinationName;
    if (list.entries.empty()) file.clear();
    if (list.entries.empty() || !(file.empty() || file.back() == u'/')) return;
    if (file.empty()) {
        if (list.projectPath.empty()) GetProjectPathInRegistry(list.projectPath);
        PathAddAndFixSlash(list.projectPath);
        file = list.projectPath;
    }
    const ZqString& drawing = list.entries.front().orgSheetPath;
    file += drawing.substr(drawing.rfind(u'/') + 1);
    PathRenameExtensionFolio(list, file);
}

ZqString publish::withExtension(ZqText path, ZqText extension)
{
    const bool isFile = !path.empty() && path.back() != u'/' && !isDeviceOrPipe(path);
    return isFile ? ZqString(withoutExtension(path)) += extension : ZqString(path);
}

ZqText publish::withoutExtension(ZqText path)
{
    const size_t name = path.rfind(u'/') + 1; // 0 when there is no folder
    const size_t dot = path.rfind(u'.');
    if (dot == path.npos || dot <= name) return path;
    const auto is = [=](ZqText extension) { return !zqStricmp(extension, path.substr(dot)); };
    const bool isKnown = is(u".krt") || is(u".krx") || std::ranges::any_of(outputFormats, is, &OutputFormat::extension);
    return path.substr(0, isKnown ? dot : path.size());
}

ZqText publish::extensionOf(ZqPlDSDData::FolioFormat format) { return outputFormats[format].extension; }

ZqString publish::fileNameOf(const ZqPlDSDEntry& sheet, bool keepDots)
{
    ZqString name = sheet.title.empty() ? sheet.layout : sheet.title;
    if (name == u"." || name == u"..") keepDots = false;
    const auto isForbidden = [keepDots](char16_t c) { return zqIsForbiddenInFileNames(c) || (c == u'.' && !keepDots); };
    std::ranges::replace_if(name, isForbidden, u'_');

    // File systems allow 255 bytes. This leaves room for the extension, and for a number if sheets have the same name.
    constexpr size_t longest = 240;
    if (name.size() > longest) name.resize(longest);
    while (QVXCore::toUtf8(name).size() > longest)
        name.pop_back();
    if (!name.empty() && QVXCore::isLeadSurrogate(name.back())) name.pop_back(); // half a character
    return name;
}

ZqString publish::wantedFile(const ZqPlDSDData& list, const ZqPlDSDEntry& sheet, ZqText extension)
{
    const ZqString& own = sheet.plotToFileName;
    const bool isPlotFile = zqIsPlotFile(own, extension) && !zqHasOtherFormatExtension(own, extension);
    if (!own.empty()) return isPlotFile ? own : withExtension(own, extension);
    ZqString folder = list.projectPath;
    if (folder.empty() && plotsToDevices(list)) GetProjectPathInRegistry(folder);
    return titledFile(folder, sheet, plotsToDevices(list), extension);
}

bool publish::isSheetNameUnique(const ZqArray<ZqString>& names, ZqText name)
{
    return std::ranges::none_of(names, [name](const auto& other) { return !zqStricmp(other, name); });
}
