#include "host/plotprompt/PlotPrompt.h"
#include "host/api/Document.h"
#include "host/drawing/Paper.h"
#include "host/editor/Questions.h"
#include "host/editor/Terminal.h"
#include "host/plot/Sheet.h"
#include "host/runtime/Text.h"

#include <algorithm>

namespace host {
namespace {

constexpr int allAnswered = 100;
constexpr int cancelled = -2;

ZqString withDefault(ZqText question, ZqText value) { return ZqString(question) + u" <" + ZqString(value) + u">: "; }

// Each of these answers false when the user has cancelled.
bool choosePaper(ZqDbPlotSettings& settings)
{
    for (;;) {
        const auto name = askText(withDefault(u"Paper", settings.canonicalMediaName));
        if (!name || name->empty()) return name.has_value();
        if (const Paper* paper = findPaper(*name)) {
            settings.canonicalMediaName = paper->name;
            settings.paperWidth = paper->width;
            settings.paperHeight = paper->height;
            return true;
        }
        ZqString known = u"Known papers:";
        for (const Paper& paper : papers())
            known += u' ' + ZqString(paper.name);
        terminal().print(known + u'\n');
    }
}

bool chooseOrientation(ZqDbPlotSettings& settings)
{
    const PaperSize paper = paperSize(settings);
    const bool landscape = paper.width > paper.height;
    const auto answer =
        askKeyword(withDefault(u"Orientation [Portrait/Landscape]", landscape ? u"Landscape" : u"Portrait"),
            u"Portrait Landscape");
    if (answer && !answer->empty() && (*answer == u"Landscape") != landscape) settings.plotRotation ^= 1;
    return answer.has_value();
}

bool chooseArea(ZqDbPlotSettings& settings)
{
    constexpr struct {
        ZqText name;
        int type;
    } areas[] = {{u"Display", ZqDbPlotSettings::displayArea}, {u"Extents", ZqDbPlotSettings::extentsArea},
        {u"Window", ZqDbPlotSettings::windowArea}, {u"Layout", ZqDbPlotSettings::layoutArea}};

    ZqText present;
    for (const auto& area : areas)
        if (area.type == settings.plotType) present = area.name;
    const auto answer = settings.modelType
        ? askKeyword(withDefault(u"Area [Display/Extents/Window]", present), u"Display Extents Window")
        : askKeyword(withDefault(u"Area [Layout/Extents/Window]", present), u"Layout Extents Window");
    if (!answer || answer->empty()) return answer.has_value();
    const int type = std::ranges::find(areas, ZqText(*answer), [](const auto& area) { return area.name; })->type;

    ZqPlotSettingsValidator& validator = *zqdbHostApplicationServices()->plotSettingsValidator();
    if (type == settings.windowArea) {
        auto [x0, y0, x1, y1] = settings.window;
        if (!askWindow(x0 < x1 && y0 < y1, x0, y0, x1, y1)) return false;
        if (validator.setPlotWindowArea(settings, x0, y0, x1, y1) != zqOk) return false;
    }
    return validator.setPlotType(settings, type) == zqOk;
}

bool chooseScale(ZqDbPlotSettings& settings)
{
    Scale scale{settings.scaleNumerator, settings.scaleDenominator};
    if (settings.useStandardScale) scale = standardScales()[size_t(settings.stdScaleType)];
    const ZqString present = scale.paper > 0 ? numberText(scale.paper) + u':' + numberText(scale.drawing) : u"Fit";
    for (;;) {
        const auto answer = askText(withDefault(u"Scale, such as 1:50, or Fit", present));
        if (!answer || answer->empty()) return answer.has_value();
        const bool fits = zqStricmp(*answer, u"Fit") == 0;
        const bool isScale =
            readNumbers(*answer, u':', scale.paper, scale.drawing) && scale.paper > 0 && scale.drawing > 0;
        if (!fits && !isScale) {
            terminal().print(u"No scale: " + *answer + u'\n');
            continue;
        }
        settings.useStandardScale = fits;
        settings.stdScaleType = 0;
        if (isScale) {
            settings.scaleNumerator = scale.paper;
            settings.scaleDenominator = scale.drawing;
        }
        return true;
    }
}

}

void offerPlotPrompt()
{
    const auto offer = [](ZqText name, auto* function) {
        zqrxOfferFunction(u"BrixPlotCmdLn", name, reinterpret_cast<void*>(function));
    };
    offer(u"promptForDetailedPlotCfg", &promptForDetailedPlotCfg);
    offer(u"promptForDetailedPlotSettings", &promptForDetailedPlotSettings);
}

}

int promptForDetailedPlotCfg(bool& wanted)
{
    const auto answer = host::askKeyword(u"Change paper, orientation and scale? [Yes/No] <No>: ", u"Yes No");
    wanted = answer && *answer == u"Yes";
    return answer ? 0 : host::cancelled;
}

int promptForDetailedPlotSettings(ZqDbPlotSettings& settings, int questions)
{
    constexpr struct {
        host::PlotQuestion question;
        bool (*ask)(ZqDbPlotSettings&);
    } all[] = {
        {host::askPaper, host::choosePaper},
        {host::askOrientation, host::chooseOrientation},
        {host::askArea, host::chooseArea},
        {host::askScale, host::chooseScale},
    };
    for (const auto& [question, ask] : all)
        if ((questions & question) && !ask(settings)) return host::cancelled;
    return host::allAnswered;
}
