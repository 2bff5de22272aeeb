#include "publish/options/PageSetupOverrideManager.h"
#include "host/api/Document.h"
#include "host/api/Paths.h"
#include "publish/base/Lifetime.h"
#include "publish/base/Scope.h"
#include "publish/list/DirtyKrtHelper.h"
#include "publish/list/Formats.h"

using namespace publish;

namespace {

constexpr ZqText overrideKey = u"ZqPublish_PlotSettingsOverride";
constexpr ZqText firstPaper = u"ANSI_A_(8.50_x_11.00_Inches)";

bool isModelCurrent() { return intVariable(u"TILEMODE") == 1; }

bool setVariable(ZqText name, int value) { return zqedSetVar(name, static_cast<int16_t>(value)) == zqNormal; }

ZqDbObjectId currentLayout()
{
    const auto block =
        zqdbOpen<ZqDbBlockTableRecord>(zqdbHostApplicationServices()->layoutManager()->activeLayoutBlock());
    return block ? block->layoutId : ZqDbObjectId();
}

ZqDbPtr<ZqDbPlotSettings> copyOf(const ZqDbPlotSettings& source)
{
    ZqDbPtr<ZqDbPlotSettings> copy = std::make_unique<ZqDbPlotSettings>(source.modelType);
    return copy->copyFrom(&source) == zqOk ? std::move(copy) : nullptr;
}

ZqDbObjectId overrideOf(ZqDbObjectId layout)
{
    const auto owner = zqdbOpen<ZqDbLayout>(layout);
    const auto extension = owner ? zqdbOpen<ZqDbDictionary>(owner->extensionDictionary()) : nullptr;
    return extension ? extension->at(overrideKey) : ZqDbObjectId();
}

// Opens the export settings of the current layout. Null if it has none yet.
ZqDbPtr<ZqDbPlotSettings> openOverride(ZqDbOpenMode mode)
{
    return zqdbOpen<ZqDbPlotSettings>(overrideOf(currentLayout()), mode);
}

// The same, but creates missing export settings as a copy of the layout's normal plot settings.
ZqDbPtr<ZqDbPlotSettings> makeOverride()
{
    if (auto existing = openOverride(zqForWrite)) return existing;
    const auto owner = zqdbOpen<ZqDbLayout>(currentLayout(), zqForWrite);
    if (!owner || (owner->extensionDictionary().isNull() && owner->createExtensionDictionary() != zqOk)) return nullptr;
    const auto extension = zqdbOpen<ZqDbDictionary>(owner->extensionDictionary(), zqForWrite);
    auto settings = std::make_unique<ZqDbPlotSettings>(owner->modelType);
    ZqDbObjectId id;
    if (!extension || settings->copyFrom(owner.get()) != zqOk) return nullptr;
    if (extension->add(overrideKey, std::move(settings), id) != zqOk) return nullptr;
    return zqdbOpen<ZqDbPlotSettings>(id, zqForWrite);
}

ZqDbPtr<ZqDbPlotSettings> namedPageSetup(const ZqDbDatabase& drawing, ZqText name)
{
    const auto setups = zqdbOpen<ZqDbDictionary>(drawing.plotSettingsDictionary);
    return setups ? zqdbOpen<ZqDbPlotSettings>(setups->at(name)) : nullptr;
}

// Caches the last page setup that was read from another drawing, because most lists use the same one for all sheets.
struct LastSetup {
    ZqString name, path;
    ZqFileState file;
    ZqDbPtr<ZqDbPlotSettings> settings; // null: the drawing has none of that name, or cannot be read
};

void setPlotType(ZqDbPlotSettings& settings, int area)
{
    zqdbHostApplicationServices()->plotSettingsValidator()->setPlotType(settings, area);
}

}

int ZqPlPageSetupOverrideManager::getPaperSpaceExportArea() const
{
    return !isModelCurrent() && intVariable(u"EXPORTPAPERSPACE") == 1 ? allLayouts : displayArea;
}

bool ZqPlPageSetupOverrideManager::setPaperSpaceExportArea(int area)
{
    if (isModelCurrent()) return area == displayArea;
    return setVariable(u"EXPORTPAPERSPACE", area == allLayouts);
}

int ZqPlPageSetupOverrideManager::getModelSpaceExportArea() const
{
    const auto area = isModelCurrent() ? intVariable(u"EXPORTMODELSPACE") : std::nullopt;
    return area == 0 ? displayArea : area == 1 ? extentsArea : area == 2 ? windowArea : layoutArea;
}

bool ZqPlPageSetupOverrideManager::setModelSpaceExportArea(int area)
{
    if (!isModelCurrent()) return area == layoutArea;
    return setVariable(u"EXPORTMODELSPACE", area == extentsArea ? 1 : area == windowArea ? 2 : 0);
}

ZqPlDSDData::FolioFormat ZqPlPageSetupOverrideManager::getExportFormat() const
{
    const auto* const format = formatWith(&OutputFormat::exportValue, intVariable(u"EXPORTFOLIOFORMAT").value_or(-1));
    return format ? format->id : ZqPlDSDData::QVXx;
}

bool ZqPlPageSetupOverrideManager::setExportFormat(ZqPlDSDData::FolioFormat format)
{
    return setVariable(u"EXPORTFOLIOFORMAT", outputFormats[format].exportValue);
}

bool ZqPlPageSetupOverrideManager::getPageSetupOverride() const { return intVariable(u"EXPORTPAGESETUP") == 1; }
bool ZqPlPageSetupOverrideManager::setPageSetupOverride(bool use) { return setVariable(u"EXPORTPAGESETUP", use); }

ZqDbPtr<ZqDbPlotSettings> ZqPlPageSetupOverrideManager::getOverrideSettings() const
{
    if (const auto own = openOverride(zqForRead)) return copyOf(*own);
    const auto source = zqdbOpen<ZqDbLayout>(currentLayout());
    auto copy = source ? copyOf(*source) : nullptr;
    if (copy && copy->paperWidth == 0) copy->canonicalMediaName = firstPaper; // a default to offer to the user
    return copy;
}

bool ZqPlPageSetupOverrideManager::saveOverrideSettings(const ZqDbPlotSettings& settings)
{
    const auto kept = makeOverride();
    return kept && kept->copyFrom(&settings) == zqOk;
}

ZqDbPtr<ZqDbPlotSettings> ZqPlPageSetupOverrideManager::importNamedPageSetup(ZqText name, ZqText path) const
{
    if (path.empty()) {
        const ZqDbDatabase* current = zqdbHostApplicationServices()->workingDatabase();
        return current ? namedPageSetup(*current, name) : nullptr;
    }
    auto& last = singleton<LastSetup>();
    const ZqFileState file = ZqFileState::of(path);
    if (last.name != name || last.path != path || last.file != file) {
        ZqDbDatabase drawing;
        drawing.readsLinks = false;
        const auto found = readDrawing(drawing, path) ? namedPageSetup(drawing, name) : nullptr;
        last = {ZqString(name), ZqString(path), file, found ? copyOf(*found) : nullptr};
    }
    return last.settings ? copyOf(*last.settings) : nullptr;
}

ZqDbPtr<ZqDbPlotSettings> ZqPlPageSetupOverrideManager::getExportPlotSettings() const
{
    const int area = getModelSpaceExportArea();
    if (getPageSetupOverride()) {
        auto own = openOverride(zqForWrite);
        if (own) setPlotType(*own, area);
        return own;
    }
    const auto source = isModelCurrent() ? zqdbOpen<ZqDbLayout>(currentLayout()) : nullptr;
    auto copy = source ? copyOf(*source) : nullptr;
    if (!copy) return nullptr;
    if (area == windowArea) {
        const auto picked = openOverride(zqForRead); // the window is stored there
        if (!picked) return nullptr;
        const auto& w = picked->window;
        zqdbHostApplicationServices()->plotSettingsValidator()->setPlotWindowArea(*copy, w[0], w[1], w[2], w[3]);
    }
    setPlotType(*copy, area);
    return copy;
}

void ZqPlPageSetupOverrideManager::applyExportAreaToOverride()
{
    if (!isModelCurrent()) return;
    // Create missing settings only if the export will use them.
    const auto own = getPageSetupOverride() ? makeOverride() : openOverride(zqForWrite);
    if (own) setPlotType(*own, getModelSpaceExportArea());
}

ZqPlPageSetupOverrideManager* zqplPageSetupOverrideManagerPtr()
{
    static ZqPlPageSetupOverrideManager manager;
    return &manager;
}
