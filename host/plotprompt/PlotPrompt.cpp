#include "host/api/Document.h"
#include "host/api/Editor.h"
#include "host/api/PlotServices.h"
#include "host/drawing/Paper.h"
#include "host/editor/Questions.h"
#include "host/plot/Sheet.h"
#include "host/runtime/SystemRegistry.h"
#include "host/runtime/Text.h"

#include <algorithm>

namespace host {
namespace {

// The bits of the parameter `questions` of promptForDetailedPlotSettings.
enum PlotQuestion { askPaper = 1, askOrientation = 2, askArea = 8, askScale = 32 };

constexpr int allAnswered = 100;
constexpr int cancelled = -2;

ZqString withDefault(ZqText question, ZqText value) { return ZqString(question) + u" <" + ZqString(value) + u">: "; }

bool isLandscape(const ZqDbPlotSettings& settings)
{
    const PaperSize paper = paperSize(settings);
    return paper.width > paper.height;
}

// Each of the following functions asks a question, and returns false if the user cancels.
bool choosePaper(ZqDbPlotSettings& settings)
{
    ZqString known = u"One of these:";
    for (const Paper& paper : papers())
        known += u' ' + ZqString(paper.name);
    for (;;) {
        const auto name = askText(withDefault(u"Paper", settings.canonicalMediaName), false, true, known);
        if (!name || name->empty()) return name.has_value();
        if (const Paper* const paper = findPaper(zqTrim(*name))) {
            const bool hadPaper = settings.paperWidth > 0, wasLandscape = isLandscape(settings);
            settings.canonicalMediaName = paper->name;
            settings.paperWidth = paper->width;
            settings.paperHeight = paper->height;
            if (hadPaper && isLandscape(settings) != wasLandscape) settings.plotRotation ^= 1;
            return true;
        }
        if (!zqedAskAgain(u"No such paper: " + *name + u". " + known)) return false;
    }
}

bool chooseOrientation(ZqDbPlotSettings& settings)
{
    const bool landscape = isLandscape(settings);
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

    ZqText current;
    for (const auto& area : areas)
        if (area.type == settings.plotType) current = area.name;
    const auto answer = settings.modelType
        ? askKeyword(withDefault(u"Area [Display/Extents/Window]", current), u"Display Extents Window")
        : askKeyword(withDefault(u"Area [Layout/Extents/Window]", current), u"Layout Extents Window");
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
    const ZqString current = scale.paper > 0 ? numberText(scale.paper) + u':' + numberText(scale.drawing) : u"Fit";
    for (;;) {
        const auto answer = askText(withDefault(u"Scale, such as 1:50, or Fit", current), false, true,
            u"Two numbers with a colon between them: the length on paper and the length in the drawing. Fit fills the "
            u"paper.");
        if (!answer || answer->empty()) return answer.has_value();
        const bool fits = zqStricmp(zqTrim(*answer), u"Fit") == 0;
        const bool isScale =
            readNumbers(*answer, u':', scale.paper, scale.drawing) && scale.paper > 0 && scale.drawing > 0;
        if (!fits && !isScale) {
            if (!zqedAskAgain(u"Not a scale: " + *answer)) return false;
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

void registerPlotPromptService()
{
    const auto add = [](ZqText name, auto* function) {
        zqrxRegisterFunction(u"BrixPlotCmdLn", name, reinterpret_cast<void*>(function));
    };
    add(u"promptForDetailedPlotCfg", &promptForDetailedPlotCfg);
    add(u"promptForDetailedPlotSettings", &promptForDetailedPlotSettings);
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
