#include "host/plot/Sheet.h"
#include "host/drawing/Extents.h"
#include "host/drawing/Paper.h"
#include "host/metadata/ReactorMgr.h"
#include "host/plot/Configurations.h"
#include "host/plot/Painter.h"
#include "host/runtime/Terminal.h"

#include <algorithm>
#include <map>

namespace host {
namespace {

constexpr double inch = 25.4;

// Left free around a drawing that is fitted to the paper, because printers cannot print there. In millimetres.
constexpr double margin = 5;

using Rectangle = DisplayList::Rectangle;

// The part of a layout that is plotted.
struct Part {
    Rectangle area;    // in the coordinates of the view
    bool isClipped;    // nothing outside the area is plotted
    double margin = 0; // millimetres on paper
};

// The bounding box of everything that is drawn, in the coordinates of the view. Empty if there is nothing.
Rectangle measure(const ZqDbBlockTableRecord& contents, const ZqGeMatrix3d& view)
{
    Rectangle box = emptyBox;
    for (const ZqDbObjectId id : contents.entities) {
        const auto entity = zqdbOpen<ZqDbEntity>(id);
        if (!entity || entity->visibility != 0) continue;
        const auto viewport = zqrxCast<ZqDbViewport>(entity.get());
        const bool showsOthers = viewport || zqrxCast<ZqDbBlockReference>(entity.get());
        const auto layer = zqdbOpen<ZqDbLayerTableRecord>(entity->layerId);
        if (layer && !layer->isShown(showsOthers)) continue;
        ZqGePoint3d min, max;
        if (viewport) {
            if (!viewport->isOn || viewport->number == 1) continue;
            const ZqGeVector3d half{viewport->width / 2, viewport->height / 2, 0};
            min = viewport->center - half;
            max = viewport->center + half;
        } else if (!getExtents(*entity, view, min, max)) {
            continue;
        }
        box.reach(min.x, min.y);
        box.reach(max.x, max.y);
    }
    return box.left > box.right ? Rectangle{} : box;
}

Part partOf(const ZqDbLayout& layout, const ZqDbPlotSettings& settings, const ZqDbBlockTableRecord& contents,
    const ZqGeMatrix3d& view, const ZqDbViewport* viewer, const PaperSize& page)
{
    if (settings.plotType == settings.windowArea) {
        const auto [left, right] = std::minmax(settings.window[0], settings.window[2]);
        const auto [bottom, top] = std::minmax(settings.window[1], settings.window[3]);
        return {{left, bottom, right, top}, true};
    }
    if (settings.plotType == settings.displayArea && viewer && viewer->height > 0) {
        const ZqGePoint3d center = ZqGePoint3d(viewer->viewTarget).transformBy(view);
        const double halfHeight = viewer->height / 2, halfWidth = halfHeight * page.width / page.height;
        return {{center.x - halfWidth, center.y - halfHeight, center.x + halfWidth, center.y + halfHeight}, true};
    }
    if (layout.modelType || settings.plotType == settings.extentsArea) return {measure(contents, view), false, margin};
    const PaperSize own = paperSize(layout);
    const PaperSize& paper = own.width > 0 && own.height > 0 ? own : page; // a new layout may have no size
    const double unit = layout.plotPaperUnits == 0 ? inch : 1;
    return {{0, 0, paper.width / unit, paper.height / unit}, false};
}

// Where the plotted part is on the paper.
struct Placement {
    ZqGeMatrix3d matrix; // maps the coordinates of the view to the paper
    Rectangle seen;      // the part of the paper that is drawn on
};

Placement place(const Part& part, const ZqDbPlotSettings& settings, const PaperSize& paper)
{
    const double width = part.area.right - part.area.left, height = part.area.top - part.area.bottom;
    double unit = settings.plotScale() * (settings.plotPaperUnits == 0 ? inch : 1);
    ZqGeVector3d corner{settings.originX, settings.originY, 0};
    if (!(unit > 0)) {
        unit = std::min((paper.width - 2 * part.margin) / width, (paper.height - 2 * part.margin) / height);
        if (!(unit > 0 && std::isfinite(unit))) unit = 1; // there is nothing to fit
        corner = corner + ZqGeVector3d{part.margin, part.margin, 0};
    }
    if (settings.centered) corner = {(paper.width - width * unit) / 2, (paper.height - height * unit) / 2, 0};

    ZqGeMatrix3d size, move, turn;
    size.setToScaling({unit, unit, unit});
    move.setToTranslation(corner - ZqGeVector3d{part.area.left, part.area.bottom, 0} * unit);
    const Rectangle whole{0, 0, paper.width, paper.height};
    Placement placement{move * size,
        part.isClipped ? intersection(whole, {corner.x, corner.y, corner.x + width * unit, corner.y + height * unit})
                       : whole};
    if (settings.plotRotation % 4 >= 2) { // upside down
        turn.setToRotation(std::numbers::pi, {0, 0, 1}, {paper.width / 2, paper.height / 2, 0});
        const Rectangle seen = placement.seen;
        placement = {turn * placement.matrix,
            {paper.width - seen.right, paper.height - seen.top, paper.width - seen.left, paper.height - seen.bottom}};
    }
    return placement;
}

DisplayList emptyPage(const PaperSize& paper, const ZqDbPlotSettings& settings, const ZqPlPlotConfig& config)
{
    const auto limit = [&config, &settings](ZqText name) { // 0: none
        const int own = std::max(optionOf(config, name, 0), 0), most = std::max(settings.rasterDPI, 0);
        return own > 0 && most > 0 ? std::min(own, most) : std::max(own, most);
    };
    DisplayList page;
    page.width = paper.width;
    page.height = paper.height;
    page.name = optionOf(config, u"Sheet Name", ZqString());
    page.drawing = optionOf(config, u"CurrentKrt", ZqString());
    page.origin = optionOf(config, u"Republish Data", page.origin);
    page.multiply = config.lineMerge;
    page.includesLayers = optionOf(config, u"Include_Layer", false);
    page.rasterLimit = limit(u"Raster_Limit");
    page.monochromeLimit = limit(u"Monochrome_Raster_Limit");
    return page;
}

// Removes layers that the page doesn't show, so that people who get the page don't learn their names. Merges layers
// with the same name.
void removeUnusedLayers(DisplayList& page)
{
    const ZqArray<ZqString> all = std::exchange(page.layers, {});
    ZqArray<int> numbers(all.size(), -1);
    std::map<ZqText, int> known;
    for (DisplayList::Item& item : page.items) {
        const size_t old = size_t(item.pen.layer);
        if (numbers[old] < 0) {
            const auto [found, isNew] = known.try_emplace(all[old], int(known.size()));
            if (isNew) page.layers.push_back(all[old]);
            numbers[old] = found->second;
        }
        item.pen.layer = numbers[old];
    }
    if (page.layers.empty()) page.layers.push_back(u"0"); // packages need at least one
}

}

PaperSize paperSize(const ZqDbPlotSettings& settings)
{
    const Paper* const known = findPaper(settings.canonicalMediaName);
    PaperSize paper =
        known ? PaperSize{known->width, known->height} : PaperSize{settings.paperWidth, settings.paperHeight};
    if (settings.plotRotation % 2 != 0) std::swap(paper.width, paper.height);
    return paper;
}

ZqStatus drawSheet(ZqDbObjectId id, const ZqDbPlotSettings& settings, const ZqPlPlotConfig& config,
    ZqPlPlotProgress* progress, DisplayList& page)
{
    const auto layout = zqdbOpen<ZqDbLayout>(id);
    const auto contents = zqdbOpen<ZqDbBlockTableRecord>(layout ? layout->blockTableRecordId : ZqDbObjectId());
    if (!contents) return zqFailed;

    const PaperSize paper = paperSize(settings);
    page = emptyPage(paper, settings, config);
    if (page.name.empty()) page.name = layout->layoutName; // only publish jobs set the name and the drawing
    if (page.drawing.empty()) page.drawing = id.database()->fileName;

    // Model space is plotted from the direction of its current view.
    ZqGeMatrix3d view;
    const auto viewer =
        zqdbOpen<ZqDbViewport>(layout->modelType && !layout->viewports.empty() ? layout->viewports[0] : ZqDbObjectId());
    if (viewer) {
        ZqDbViewport fromOrigin(*viewer);
        fromOrigin.viewTarget = {};
        view = viewMatrix(fromOrigin);
    }
    const Part part = partOf(*layout, settings, *contents, view, viewer.get(), paper);
    const Placement placement = place(part, settings, paper);

    const double dot = inch / std::max(optionOf(config, u"Hardcopy_Resolution", int32_t(config.resolution[0])), 1);
    Painter painter(page, id.database(), placement.matrix * view, placement.seen, dot / 4);
    painter.progress = progress;
    ReactorMgr& metadata = reactorMgr();
    metadata.notifyBeginSheet();
    if (metadata.reactors.count() > 0 && !metadata.currentSheetInfo().isExcluded) painter.metadata = &metadata;
    for (const ZqDbObjectId entity : contents->entities)
        if (const auto open = zqdbOpen<ZqDbEntity>(entity); open && painter.draw(open.get())) break;
    metadata.notifyEndSheet();
    removeUnusedLayers(page);
    if (painter.isFull()) terminal().printError(layout->layoutName + u": there is more to draw than a page can hold");
    return painter.isStopped() || painter.isFull() ? zqFailed : zqOk;
}

}
