// Remembers what lists and dialogs ask about drawings: their layouts and page setups. A drawing that could be read is
// not read again until the cache is cleared.
#pragma once

#include "host/api/Layouts.h"

#include <filesystem>
#include <map>
#include <optional>
#include <span>

// A layout or a page setup.
class ZqPublishPlotSettingsInfo {
public:
    bool isModel = false;
    bool isInitialized = false; // has a paper size
    bool isStdScale = false;
    bool isOutOfDate = false;
    int dpi = -1;
    double paperWidth = 0;
    double paperHeight = 0;
    int plotPaperUnits = 0;
    int scaleType = 0;
    int plotRotation = 0;
    ZqString name;
    ZqString currentSettingsName; // a layout's page setup
    ZqString deviceName;
    ZqArray<uint8_t> bitmapInfo;

    void copyBitmap(std::span<const uint8_t> bitmap); // one that is cut off is left out
    static size_t getThumbnailSize(std::span<const uint8_t> bitmap);
};

// Goes through records of the cache, and is valid as long as they are.
class ZqPublishKrtInfoIterator {
public:
    explicit ZqPublishKrtInfoIterator(const ZqArray<ZqPublishPlotSettingsInfo>& records) : records_(&records) {}

    void reset() { index_ = 0; }
    void next() { ++index_; }
    bool done() const { return index_ >= records_->size(); }
    const ZqPublishPlotSettingsInfo& get() const; // past the end it throws std::out_of_range

private:
    const ZqArray<ZqPublishPlotSettingsInfo>* records_;
    size_t index_ = 0;
};

class ZqPublishKrtInfo {
public:
    struct DrawingInfo {
        ZqArray<ZqPublishPlotSettingsInfo> layouts;    // by tab; a tab that no layout has gives a record without name
        ZqArray<ZqPublishPlotSettingsInfo> pageSetups; // by name
    };

    bool jobPlotterSubsetOnly = false; // read only what a job needs
    ZqString documentName;             // the open drawing that knows which layouts are out of date

    const DrawingInfo* getDrawingInfo(ZqText drawing); // null, like the next two, when it cannot be read
    std::unique_ptr<ZqPublishKrtInfoIterator> newLayoutIterator(ZqText drawing);
    std::unique_ptr<ZqPublishKrtInfoIterator> newPageSetupIterator(ZqText drawing);
    void clearCache() { drawings_.clear(); }

private:
    std::optional<DrawingInfo> read(ZqText path) const;
    bool readLayouts(const ZqDbDatabase& drawing, ZqArray<ZqPublishPlotSettingsInfo>& layouts) const;
    bool readPageSetups(const ZqDbDatabase& drawing, ZqArray<ZqPublishPlotSettingsInfo>& setups) const;

    struct Drawing {
        std::optional<DrawingInfo> info;                        // none: it cannot be read,
        std::optional<std::filesystem::file_time_type> written; // and is not tried again until it has changed
    };
    std::map<ZqString, Drawing> drawings_; // by path
};

bool IsOutOfDateLayout(ZqText drawing, ZqText layout, ZqPublishKrtInfo& cache);

namespace publish {

ZqString standardScaleName(int type); // by the number that plot settings keep

}
