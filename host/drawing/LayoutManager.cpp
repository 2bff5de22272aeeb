#include "host/drawing/LayoutManager.h"
#include "host/api/Document.h"
#include "host/drawing/Contents.h"
#include "host/runtime/FailPoint.h"

#include <algorithm>

namespace {

class LayoutManager : public ZqLayoutManager {
public:
    ZqDbObjectId findLayoutNamed(ZqText name) const override
    {
        const ZqDbDatabase* const drawing = current();
        const auto layouts = zqdbOpen<ZqDbDictionary>(drawing ? drawing->layoutDictionary : ZqDbObjectId{});
        return layouts ? layouts->at(name) : ZqDbObjectId{};
    }

    ZqStatus setCurrentLayout(ZqText name) override
    {
        const ZqDbObjectId id = findLayoutNamed(name);
        if (id.isNull() || host::shouldFail("setCurrentLayout")) return zqFailed;
        ZqDbDatabase& drawing = *current();
        if (drawing.currentLayout == id) return zqOk;
        drawing.currentLayout = id;
        drawing.cvport = activeLayoutBlock() == drawing.modelSpace ? 2 : 1;
        drawing.dbmod |= host::viewChanged;
        return zqOk;
    }

    ZqString activeLayoutName(bool modelAllowed) const override
    {
        const auto layout = active();
        return layout && (modelAllowed || !layout->modelType) ? layout->layoutName : ZqString();
    }

    ZqDbObjectId activeLayoutBlock() const override
    {
        const auto layout = active();
        return layout ? layout->blockTableRecordId : ZqDbObjectId{};
    }

private:
    static ZqDbDatabase* current() { return zqdbHostApplicationServices()->workingDatabase(); }
    static ZqDbPtr<ZqDbLayout> active()
    {
        const ZqDbDatabase* const drawing = current();
        return zqdbOpen<ZqDbLayout>(drawing ? drawing->currentLayout : ZqDbObjectId{});
    }
};

class Validator : public ZqPlotSettingsValidator {
public:
    ZqStatus setPlotType(ZqDbPlotSettings& settings, int type) override
    {
        const auto& window = settings.window;
        const bool hasWindow = window[0] < window[2] && window[1] < window[3];
        const bool sensible = type == settings.displayArea || type == settings.extentsArea ||
            (type == settings.windowArea && hasWindow) || (type == settings.layoutArea && !settings.modelType);
        if (!sensible) return zqNotApplicable;
        settings.plotType = type;
        return zqOk;
    }

    ZqStatus setPlotWindowArea(ZqDbPlotSettings& settings, double x0, double y0, double x1, double y1) override
    {
        const double corners[] = {x0, y0, x1, y1};
        const bool sensible = std::all_of(corners, corners + 4, [](double x) { return std::abs(x) < 1e12; });
        if (!sensible || x0 >= x1 || y0 >= y1) return zqNotApplicable;
        std::copy(corners, corners + 4, settings.window);
        return zqOk;
    }
};

}

ZqLayoutManager& host::layoutManager()
{
    static LayoutManager manager;
    return manager;
}

ZqPlotSettingsValidator& host::plotSettingsValidator()
{
    static Validator validator;
    return validator;
}
