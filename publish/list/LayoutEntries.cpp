#include "publish/list/LayoutEntries.h"
#include "host/api/Document.h"
#include "host/api/Editor.h"
#include "host/api/Paths.h"
#include "publish/base/Texts.h"

#include <algorithm>

namespace publish {
namespace {

bool hasPaper(const ZqDbLayout& layout) { return layout.paperWidth > 0 && layout.paperHeight > 0; }

bool isWanted(const ZqDbLayout& layout, int flags)
{
    if ((flags & selectedTabsOnly) && !layout.tabSelected) return false;
    if (layout.modelType) return flags & modelLayout;
    return (flags & paperLayouts) && ((flags & uninitializedToo) || hasPaper(layout));
}

ZqString drawingName(ZqDbDatabase& drawing)
{
    if (!drawing.fileName.empty()) return drawing.fileName;
    const ZqApDocument* document = zqDocManagerPtr()->document(&drawing);
    return document ? document->fileName : ZqString();
}

ZqString titleOf(ZqText drawing, ZqText layout)
{
    CKqUiPathname name;
    name.Parse(drawing);
    return name.GetFilename() + u'-' + ZqString(layout);
}

ZqPlDSDEntry entryFor(const ZqDbLayout& layout, const ZqString& drawing, int flags)
{
    ZqPlDSDEntry entry;
    entry.krtName = entry.orgSheetPath = drawing;
    entry.layout = layout.layoutName;
    entry.title = titleOf(drawing, layout.layoutName);
    if (flags & exportSettings)
        entry.setupType = entry.forExport;
    else {
        const auto setups = zqdbOpen<ZqDbDictionary>(layout.objectId().database()->plotSettingsDictionary);
        const auto setup = zqdbOpen<ZqDbPlotSettings>(setups->at(layout.plotSettingsName));
        // Use the page setup only if the layout still has the same settings. Otherwise its own changes would be lost.
        if (setup && setup->plotsLike(layout)) entry.NPS = layout.plotSettingsName;
        entry.setupType = entry.NPS.empty() ? entry.ofLayout : entry.ofDrawing;
    }
    return entry;
}

}

void buildLayoutEntries(ZqDbDatabase& drawing, ZqArray<ZqPlDSDEntry>& entries, int flags)
{
    const auto layouts = zqdbOpen<ZqDbDictionary>(drawing.layoutDictionary);
    if (!layouts) return;
    const ZqString name = drawingName(drawing);
    const ZqString current = zqdbHostApplicationServices()->layoutManager()->activeLayoutName();

    ZqArray<std::pair<int, ZqPlDSDEntry>> found;
    for (const auto& [key, id] : layouts->entries) {
        const auto layout = zqdbOpen<ZqDbLayout>(id);
        if (!layout || !isWanted(*layout, flags)) continue;
        if ((flags & currentLayoutOnly) && zqStricmp(layout->layoutName, current) != 0) continue;
        found.emplace_back(layout->tabOrder, entryFor(*layout, name, flags));
    }
    std::ranges::stable_sort(found, {}, &std::pair<int, ZqPlDSDEntry>::first);
    for (auto& [tab, entry] : found)
        entries.push_back(std::move(entry));
}

void reportLayoutsWithoutPaper(const ZqDbDatabase& drawing, bool countsAsFailure)
{
    ZqString names;
    for (const auto& [name, id] : zqdbOpen<ZqDbDictionary>(drawing.layoutDictionary)->entries) {
        const auto layout = zqdbOpen<ZqDbLayout>(id);
        if (!layout || layout->modelType || hasPaper(*layout)) continue;
        names += (names.empty() ? u"" : u", ") + name;
        // An empty layout is no loss: every new drawing has one.
        const auto sheet = zqdbOpen<ZqDbBlockTableRecord>(layout->blockTableRecordId);
        if (countsAsFailure && !sheet->entities.empty()) zqedReportIncompleteResult();
    }
    if (!names.empty()) print(zqMsg::layoutsWithoutPaper, names);
}

void setEntriesForTempDrawing(ZqArray<ZqPlDSDEntry>& entries, ZqText drawing, ZqText copy)
{
    for (ZqPlDSDEntry& entry : entries) {
        entry.krtName = copy;
        entry.orgSheetPath = drawing;
        entry.title = titleOf(copy, entry.layout);
    }
}

}
