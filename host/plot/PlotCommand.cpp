#include "host/api/Editor.h"
#include "host/api/Paths.h"
#include "host/api/PlotEngine.h"
#include "host/editor/Commands.h"
#include "host/editor/Documents.h"
#include "host/editor/OwnCommands.h"
#include "host/plot/Configurations.h"
#include "host/plot/InternalServices.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/Terminal.h"

#include <algorithm>
#include <utility>

namespace host {
namespace {

ZqString nameOf(ZqDbObjectId id)
{
    const auto layout = zqdbOpen<ZqDbLayout>(id);
    return layout ? layout->layoutName : ZqString();
}

ZqString configurationOf(ZqDbObjectId id)
{
    const auto layout = zqdbOpen<ZqDbLayout>(id);
    return layout ? layout->plotCfgName : ZqString();
}

// Whether the sheet would go to another plotter than the one that its own configuration names. Nobody would look for it
// there. When plotting to a file, this doesn't matter.
bool hasOtherPlotter(const ZqPlPlotInfo& sheet)
{
    const ZqString own = configurationOf(sheet.layout);
    const auto& device = sheet.deviceOverride;
    return device && !device->plotsToFile && !own.empty() && zqStricmp(own, device->name) != 0;
}

ZqString configurationProblem(ZqDbObjectId id)
{
    ZqString missing = configurationOf(id);
    // A layout without a device is plotted as a PDF.
    if (missing.empty()) missing = configurations().standardName(ZqPlPlotConfigManager::pdfFiles);
    ZqString reason = u": its plot configuration was not found: " + missing;
    ZqText divider = u". There are ";
    for (const ZqString& name : configurations().names()) {
        if (zqStricmp(name, missing) == 0) return u": its plot configuration has an error: " + missing;
        reason += ZqString(std::exchange(divider, u", ")) + name;
    }
    return reason;
}

ZqString reason(ZqStatus status)
{
    switch (status) {
    case zqDeviceNotReady:
        return u": the device is not ready";
    case zqNoMatchingPaper:
        return u": the device does not have its paper";
    default:
        return u": plotting failed";
    }
}

// Returns the selected layouts in the order of their tabs, or the current layout if none is selected.
ZqArray<ZqDbObjectId> selectedLayouts(const ZqDbDatabase& drawing)
{
    std::vector<std::pair<int, ZqDbObjectId>> selected;
    if (const auto layouts = zqdbOpen<ZqDbDictionary>(drawing.layoutDictionary))
        for (const auto& [name, id] : layouts->entries)
            if (const auto layout = zqdbOpen<ZqDbLayout>(id); layout && layout->tabSelected)
                selected.emplace_back(layout->tabOrder, id);
    std::stable_sort(selected.begin(), selected.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    ZqArray<ZqDbObjectId> ids;
    for (const auto& [tab, id] : selected)
        ids.push_back(id);
    if (ids.empty()) ids.push_back(drawing.currentLayout);
    return ids;
}

// Checks the settings of a sheet. A layout without a paper is plotted on A4, and one without a device as a PDF. The
// drawing is not changed.
ZqStatus prepare(ZqPlPlotInfo& sheet)
{
    const auto layout = zqdbOpen<ZqDbLayout>(sheet.layout);
    if (!layout) return zqFailed;
    ZqDbPlotSettings settings;
    settings.copyFrom(layout.get());
    InternalServices::initSettings(settings);
    auto& configs = *zqplPlotConfigManagerPtr();
    if (!sheet.deviceOverride && settings.plotCfgName.empty())
        sheet.deviceOverride = configs.config(configs.standardName(configs.pdfFiles));
    sheet.overrideSettings = &settings;
    const ZqStatus status = ZqPlPlotInfoValidator().validate(sheet); // copies the settings
    sheet.overrideSettings = nullptr;
    return status;
}

ZqStatus plotPage(ZqPlPlotEngine& engine, ZqPlPlotInfo& sheet, bool last)
{
    ZqPlPlotPageInfo page;
    ZqStatus status = engine.beginPage(page, sheet, last);
    if (status == zqOk) status = engine.beginGenerateGraphics();
    if (status == zqOk) status = engine.endGenerateGraphics();
    const ZqStatus end = engine.endPage(nullptr);
    return status == zqOk ? end : status;
}

// After an error, the destructor of the engine closes everything that is still open.
ZqStatus plotAll(ZqArray<ZqPlPlotInfo>& sheets, ZqText drawing, ZqText file)
{
    std::unique_ptr<ZqPlPlotEngine> engine;
    ZqStatus status = ZqPlPlotFactory::createPublishEngine(engine);
    if (status != zqOk) return status;
    PlotProgressHelper progress(nullptr, false, int(sheets.size()), nullptr, true, false);
    status = engine->beginPlot(progress.get_progdlg());
    if (status == zqOk) status = engine->beginDocument(sheets.front(), drawing, 1, !file.empty(), file);
    for (size_t i = 0; i < sheets.size() && status == zqOk; ++i) {
        progress.SetProgressInfo(drawing, nameOf(sheets[i].layout), int(i), int(sheets.size()), 2);
        status = plotPage(*engine, sheets[i], i + 1 == sheets.size());
    }
    if (status == zqOk) status = engine->endDocument();
    return status == zqOk ? engine->endPlot() : status;
}

}

void plotSelectedLayouts(OpenDrawing& drawing)
{
    if (drawing.refreshSelection() != zqOk) return commands().fail();
    ZqArray<ZqPlPlotInfo> sheets;
    for (const ZqDbObjectId id : selectedLayouts(*drawing.database())) {
        ZqPlPlotInfo& sheet = sheets.emplace_back();
        sheet.layout = id;
        if (sheets.size() > 1) sheet.deviceOverride = sheets.front().validatedConfig; // all go into one file or job
        if (hasOtherPlotter(sheet))
            return refuse(nameOf(id) + u" uses " + configurationOf(id) + u", but " + nameOf(sheets.front().layout) +
                u" uses " + sheet.deviceOverride->name + u". Plot them separately.");
        const ZqStatus status = prepare(sheet);
        if (status == zqNoPlotConfig) return refuse(nameOf(id) + configurationProblem(id));
        if (status != zqOk) return refuse(nameOf(id) + reason(status));
    }

    CKqUiPathname path;
    path.Parse(drawing.fileName);
    const ZqPlPlotConfig& config = *sheets.front().validatedConfig;
    ZqString file;
    if (config.plotsToFile) {
        auto& services = singleton<InternalServices>();
        file = services.getPlotFileName(&config, path.GetFilename(), nameOf(sheets.front().layout));
        if (!services.promptPlotFileName(file)) return;
        if (!zqMayHoldPlots(file)) return refuse(file + u": a plot cannot replace a drawing, a publish list or a log");
        if (zqHasOtherFormatExtension(file, config.defaultExtension))
            return refuse(
                file + u": " + config.name + u" makes " + config.defaultExtension + u" files. Choose another name.");
        if (!mayReplace(file)) return;
    }
    const ZqStatus status = plotAll(sheets, path.GetBasename(), file);
    if (status == zqPlotFileError && !interrupted()) return commands().fail(); // the reason was already reported
    if (status != zqOk)
        refuse(interrupted() ? u"Cancelled" : (file.empty() ? config.deviceName : file) + reason(status));
    else
        zqutPrintf((file.empty() ? u"Sent to " + config.deviceName : u"Wrote " + file) + u'\n');
}

}
