// How layouts are exported: the format, the area, and for each layout page settings of its own, which lie in the
// drawing. Setters answer whether the value could be kept.
#pragma once

#include "host/api/Layouts.h"
#include "host/api/PublishList.h"

namespace publish {
enum ExportArea { displayArea, extentsArea, allLayouts = 3, windowArea, layoutArea }; // as ZqDbPlotSettings counts them
}

class ZqPlPageSetupOverrideManager {
public:
    // Only the areas of the current space can be changed.
    int getPaperSpaceExportArea() const;
    bool setPaperSpaceExportArea(int area);
    int getModelSpaceExportArea() const;
    bool setModelSpaceExportArea(int area);

    ZqPlDSDData::FolioFormat getExportFormat() const;
    bool setExportFormat(ZqPlDSDData::FolioFormat format);

    bool getPageSetupOverride() const; // whether exports use the settings below
    bool setPageSetupOverride(bool use);

    // A copy of the current layout's export settings, or of its own when it has none. Null without a layout.
    ZqDbPtr<ZqDbPlotSettings> getOverrideSettings() const;
    bool saveOverrideSettings(const ZqDbPlotSettings& settings);

    // A page setup by name: the current drawing's own object, or a copy out of the drawing at the path.
    ZqDbPtr<ZqDbPlotSettings> importNamedPageSetup(ZqText name, ZqText drawing = {}) const;

    // The settings to export the current layout with; null: its own.
    ZqDbPtr<ZqDbPlotSettings> getExportPlotSettings() const;

    void applyExportAreaToOverride();
};
ZqPlPageSetupOverrideManager* zqplPageSetupOverrideManagerPtr();
