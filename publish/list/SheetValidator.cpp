#include "publish/list/SheetValidator.h"
#include "host/api/Document.h"
#include "publish/base/Files.h"
#include "publish/base/Texts.h"

#include <algorithm>

namespace {

const ZqPublishPlotSettingsInfo* find(const ZqArray<ZqPublishPlotSettingsInfo>& records, ZqText name)
{
    const auto found = std::ranges::find_if(records, [&](const auto& r) { return zqStricmp(r.name, name) == 0; });
    return found == records.end() ? nullptr : &*found;
}

}

ZqPublishSheetValidator::DSDEntryReadStatus ZqPublishSheetValidator::validateEntry(
    const ZqPlDSDEntry* entry, bool distinct)
{
    if (!entry) return noEntry;
    const ZqString key = entry->krtName + u'\n' + entry->layout + u'\n' + entry->NPS + u'\n' + entry->NPSSourceKRT;
    const bool isRemembered = !entry->has3dQvxSetup;
    if (const auto known = results_.find(key); known != results_.end() && isRemembered) return known->second;
    const DSDEntryReadStatus status = validate(*entry);
    if (isRemembered) results_[key] = status;
    return status == valid && distinct ? distinctValid : status;
}

ZqPublishSheetValidator::DSDEntryReadStatus ZqPublishSheetValidator::validate(const ZqPlDSDEntry& entry)
{
    if (entry.has3dQvxSetup && jobType == toDevices) return modelForDevice;
    const bool isKnown = publish::pathExists(entry.krtName) || zqDocManagerPtr()->document(entry.krtName);
    if (!isKnown && !IsUrl(entry.krtName)) return noDrawing;
    const DSDEntryReadStatus layout = doLayoutValidationOnly(entry);
    if (layout != valid || entry.NPS.empty()) return layout;

    const ZqString& source = entry.NPSSourceKRT.empty() ? entry.krtName : entry.NPSSourceKRT;
    const auto* drawing = drawings_.getDrawingInfo(source);
    if (!drawing) return unreadableSetupDrawing;
    return find(drawing->pageSetups, entry.NPS) ? valid : noPageSetup;
}

ZqPublishSheetValidator::DSDEntryReadStatus ZqPublishSheetValidator::doLayoutValidationOnly(const ZqPlDSDEntry& entry)
{
    const auto* drawing = drawings_.getDrawingInfo(entry.krtName);
    if (!drawing) return unreadableDrawing;
    const ZqPublishPlotSettingsInfo* layout = find(drawing->layouts, entry.layout);
    if (!layout) return noLayout;
    const bool hasForeignSetup = layout->isModel && !entry.NPSSourceKRT.empty();
    const bool needsPaper = !entry.has3dQvxSetup && !hasForeignSetup;
    return layout->isInitialized || !needsPaper ? valid : uninitializedLayout;
}

ZqString GetStatusDescription(unsigned status)
{
    for (const auto& texts : publish::sheetStatusTexts)
        if (status & texts.status) return publish::text(texts.description);
    return {};
}

bool publish::PlottableTest::operator()(const ZqPlDSDEntry& entry) const
{
    if (entry.plotStatus != 0) return false;
    const auto status = validator.validateEntry(&entry, false);
    return status == validator.valid || (status == validator.uninitializedLayout && acceptUninitialized);
}
