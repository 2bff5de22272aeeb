#include "publish/list/KrtInfo.h"
#include "host/api/Document.h"
#include "host/api/Entities.h"
#include "host/api/Paths.h"
#include "host/api/PlotConfig.h"
#include "publish/base/Texts.h"
#include "publish/list/DirtyKrtHelper.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>
#include <utility>

namespace {

constexpr int maxTab = 9999; // a higher number counts as no tab

bool anyViewportOutOfDate(const ZqDbLayout& layout, bool flag)
{
    const auto* checker = ZqDbViewportExclusiveViewportPE::current;
    return checker && std::ranges::any_of(layout.viewports, [&](ZqDbObjectId id) {
        const auto viewport = zqdbOpen<ZqDbViewport>(id);
        return viewport && checker->isOutOfDate(*viewport, flag);
    });
}

// Checks the layout in the open drawing if possible, because its file may be older.
bool isOutOfDate(const ZqDbLayout& layout, ZqText documentName)
{
    const ZqApDocument* document = documentName.empty() ? nullptr : zqDocManagerPtr()->document(documentName);
    const auto openLayout =
        document ? zqdbOpen<ZqDbLayout>(document->database()->objectByHandle(layout.objectId().handle())) : nullptr;
    return openLayout && openLayout.get() != &layout ? anyViewportOutOfDate(*openLayout, false)
                                                     : anyViewportOutOfDate(layout, true);
}

void readSettings(const ZqDbPlotSettings& settings, ZqPublishPlotSettingsInfo& info)
{
    const auto config = zqplPlotConfigManagerPtr()->config(settings.plotCfgName);
    info.deviceName = config ? config->deviceName : settings.plotCfgName;
    info.isModel = settings.modelType;
    info.dpi = settings.rasterDPI;
    info.paperWidth = settings.paperWidth;
    info.paperHeight = settings.paperHeight;
    info.plotPaperUnits = settings.plotPaperUnits;
    info.isStdScale = settings.useStandardScale;
    info.scaleType = settings.useStandardScale ? settings.stdScaleType : 0;
    info.plotRotation = settings.plotRotation;
}

}

void ZqPublishPlotSettingsInfo::copyBitmap(std::span<const uint8_t> bitmap)
{
    const size_t size = getThumbnailSize(bitmap);
    if (size > 0) bitmapInfo.assign(bitmap.begin(), bitmap.begin() + static_cast<std::ptrdiff_t>(size));
}

// A bitmap consists of a header, a colour table and rows that are padded to 32 bits.
size_t ZqPublishPlotSettingsInfo::getThumbnailSize(std::span<const uint8_t> bitmap)
{
    struct {
        uint32_t size;
        int32_t width, height;
        uint16_t planes, bitCount;
        uint32_t compression, imageSize;
        int32_t horizontalResolution, verticalResolution;
        uint32_t colorsUsed, colorsImportant;
    } header;
    static_assert(sizeof header == 40);
    if (bitmap.size() < sizeof header) return 0;
    std::memcpy(&header, bitmap.data(), sizeof header);
    if (header.size < sizeof header || header.bitCount > 32) return 0;

    constexpr uint32_t withMasks = 3;
    const uint64_t masks = header.compression == withMasks && header.size == sizeof header ? 12 : 0;
    const uint64_t colors = header.colorsUsed ? header.colorsUsed
        : header.bitCount <= 8                ? uint64_t(1) << header.bitCount
                                              : 0;
    const uint64_t row = (uint64_t(std::abs(int64_t(header.width))) * header.bitCount + 31) / 32 * 4;
    // Limited, so that a damaged header causes no overflow below.
    const uint64_t rows = std::min<uint64_t>(std::abs(int64_t(header.height)), bitmap.size());
    const uint64_t pixels = header.imageSize ? header.imageSize : row * rows;
    const uint64_t size = header.size + masks + 4 * colors + pixels;
    return size <= bitmap.size() ? size : 0;
}

const ZqPublishPlotSettingsInfo& ZqPublishKrtInfoIterator::get() const
{
    if (done()) throw std::out_of_range("invalid vector<T> subscript");
    return (*records_)[index_];
}

const ZqPublishKrtInfo::DrawingInfo* ZqPublishKrtInfo::getDrawingInfo(ZqText path)
{
    auto& [info, written] = drawings_[ZqString(path)];
    std::error_code ignored;
    const auto now = info ? written : std::filesystem::last_write_time(zqNativePath(path), ignored);
    if (std::exchange(written, now) != now) info = read(path);
    return info ? &*info : nullptr;
}

std::optional<ZqPublishKrtInfo::DrawingInfo> ZqPublishKrtInfo::read(ZqText path) const
{
    ZqApDocument* const document = zqDocManagerPtr()->document(path);
    if (document && document->refresh() != zqOk) return {}; // the host has already reported why
    const bool isChanged =
        document && (!document->isNamedDrawing() || publish::isDrawingModified(document->database()));
    ZqDbDatabase file;
    file.readsLinks = false;
    if (!isChanged && !publish::readDrawing(file, path)) return {};
    const ZqDbDatabase& drawing = isChanged ? *document->database() : file;
    DrawingInfo info;
    if (!readLayouts(drawing, info.layouts) || !readPageSetups(drawing, info.pageSetups)) return {};
    return info;
}

bool ZqPublishKrtInfo::readLayouts(const ZqDbDatabase& drawing, ZqArray<ZqPublishPlotSettingsInfo>& layouts) const
{
    const auto dictionary = zqdbOpen<ZqDbDictionary>(drawing.layoutDictionary);
    if (!dictionary) return false;
    layouts.resize(1);                             // the tab of model space
    ZqArray<ZqPublishPlotSettingsInfo> withoutTab; // layouts that have no tab of their own
    for (const auto& [key, id] : dictionary->entries) {
        const auto layout = zqdbOpen<ZqDbLayout>(id);
        if (!layout) continue;
        ZqPublishPlotSettingsInfo info;
        info.name = layout->layoutName;
        info.isInitialized = layout->paperWidth > 0 && layout->paperHeight > 0;
        info.isOutOfDate = isOutOfDate(*layout, documentName);
        info.isModel = layout->modelType;
        if (!jobPlotterSubsetOnly) {
            info.currentSettingsName = layout->plotSettingsName;
            readSettings(*layout, info);
        }
        const int tab = layout->tabOrder;
        const bool hasTab = tab >= 0 && tab <= maxTab;
        if (hasTab && layouts.size() <= size_t(tab)) layouts.resize(size_t(tab) + 1);
        if (hasTab && layouts[size_t(tab)].name.empty()) {
            info.copyBitmap(layout->thumbnail);
            layouts[size_t(tab)] = std::move(info);
        } else
            withoutTab.push_back(std::move(info));
    }
    std::ranges::move(withoutTab, std::back_inserter(layouts));
    return true;
}

bool ZqPublishKrtInfo::readPageSetups(const ZqDbDatabase& drawing, ZqArray<ZqPublishPlotSettingsInfo>& setups) const
{
    const auto dictionary = zqdbOpen<ZqDbDictionary>(drawing.plotSettingsDictionary);
    if (!dictionary) return false;
    for (const auto& [key, id] : dictionary->entries) {
        const auto settings = zqdbOpen<ZqDbPlotSettings>(id);
        if (!settings) continue;
        ZqPublishPlotSettingsInfo& info = setups.emplace_back();
        info.name = settings->plotSettingsName;
        if (jobPlotterSubsetOnly) continue;
        info.isInitialized = true;
        readSettings(*settings, info);
    }
    std::ranges::stable_sort(setups, [](const auto& a, const auto& b) { return zqStricmp(a.name, b.name) < 0; });
    return true;
}

std::unique_ptr<ZqPublishKrtInfoIterator> ZqPublishKrtInfo::newLayoutIterator(ZqText drawing)
{
    const DrawingInfo* info = getDrawingInfo(drawing);
    return info ? std::make_unique<ZqPublishKrtInfoIterator>(info->layouts) : nullptr;
}

std::unique_ptr<ZqPublishKrtInfoIterator> ZqPublishKrtInfo::newPageSetupIterator(ZqText drawing)
{
    const DrawingInfo* info = getDrawingInfo(drawing);
    return info ? std::make_unique<ZqPublishKrtInfoIterator>(info->pageSetups) : nullptr;
}

bool IsOutOfDateLayout(ZqText drawing, ZqText layout, ZqPublishKrtInfo& cache)
{
    const auto* info = cache.getDrawingInfo(drawing);
    if (!info) return false;
    bool outOfDate = false;
    for (const ZqPublishPlotSettingsInfo& record : info->layouts)
        if (zqStricmp(record.name, layout) == 0) outOfDate = record.isOutOfDate;
    return outOfDate;
}

ZqString publish::standardScaleName(int type)
{
    if (type >= 1 && type <= 18) return text(zqMsg::firstScale + type - 1);
    if (type >= 20 && type <= 34) return text(zqMsg::firstScale + type - 2);
    return text(zqMsg::customScale);
}
