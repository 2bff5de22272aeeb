// The settings of the EXPORT commands: the format, the area, and page settings for each layout, which are stored in the
// drawing. The setters return false if the value could not be stored.
#pragma once

#include "host/api/Layouts.h"
#include "host/api/PublishList.h"

namespace publish {
// All but allLayouts have the values of ZqDbPlotSettings::PlotType.
enum ExportArea { displayArea, extentsArea, allLayouts = 3, windowArea, layoutArea };
}

class ZqPlPageSetupOverrideManager {
public:
    // Only the area of the current space, model or paper, can be changed.
    int getPaperSpaceExportArea() const;
    bool setPaperSpaceExportArea(int area);
    int getModelSpaceExportArea() const;
    bool setModelSpaceExportArea(int area);

    ZqPlDSDData::FolioFormat getExportFormat() const;
    bool setExportFormat(ZqPlDSDData::FolioFormat format);

    bool getPageSetupOverride() const; // whether exports use the settings below
    bool setPageSetupOverride(bool use);

    // Returns a copy of the current layout's export settings. If it has none, returns a copy of its normal plot
    // settings. Null if there is no layout.
    ZqDbPtr<ZqDbPlotSettings> getOverrideSettings() const;
    bool saveOverrideSettings(const ZqDbPlotSettings& settings);

    // Finds a page setup by name. Without a path, returns the object in the current drawing, otherwise a copy from the
    // drawing at that path. Null if it is not found.
    ZqDbPtr<ZqDbPlotSettings> importNamedPageSetup(ZqText name, ZqText drawing = {}) const;

    // The settings to export the current layout with; null: its own.
    ZqDbPtr<ZqDbPlotSettings> getExportPlotSettings() const;

    void applyExportAreaToOverride();
};
ZqPlPageSetupOverrideManager* zqplPageSetupOverrideManagerPtr();
