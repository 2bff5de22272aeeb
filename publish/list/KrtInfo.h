// Caches the layouts and page setups of drawings for publish lists and dialogs. A drawing that could be read is not
// read again until the cache is cleared.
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

    void copyBitmap(std::span<const uint8_t> bitmap); // ignores a truncated bitmap
    static size_t getThumbnailSize(std::span<const uint8_t> bitmap);
};

// Iterates over cached records. Invalid after the cache has been cleared.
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
        ZqArray<ZqPublishPlotSettingsInfo> layouts;    // indexed by tab; the record of an unused tab has no name
        ZqArray<ZqPublishPlotSettingsInfo> pageSetups; // sorted by name
    };

    bool jobPlotterSubsetOnly = false; // read only what a job needs
    ZqString documentName;             // the open drawing to check for layouts that are out of date

    // These return null if the drawing cannot be read.
    const DrawingInfo* getDrawingInfo(ZqText drawing);
    std::unique_ptr<ZqPublishKrtInfoIterator> newLayoutIterator(ZqText drawing);
    std::unique_ptr<ZqPublishKrtInfoIterator> newPageSetupIterator(ZqText drawing);

    void clearCache() { drawings_.clear(); }

private:
    std::optional<DrawingInfo> read(ZqText path) const;
    bool readLayouts(const ZqDbDatabase& drawing, ZqArray<ZqPublishPlotSettingsInfo>& layouts) const;
    bool readPageSetups(const ZqDbDatabase& drawing, ZqArray<ZqPublishPlotSettingsInfo>& setups) const;

    struct Drawing {
        std::optional<DrawingInfo> info; // empty if the drawing could not be read
        // When the file was last written. A drawing that could not be read is tried again only after this has changed.
        std::optional<std::filesystem::file_time_type> written;
    };
    std::map<ZqString, Drawing> drawings_; // by path
};

bool IsOutOfDateLayout(ZqText drawing, ZqText layout, ZqPublishKrtInfo& cache);

namespace publish {

ZqString standardScaleName(int type); // for a value of ZqDbPlotSettings::stdScaleType

}
