#include "host/api/Layouts.h"
#include "host/api/PlotConfig.h"
#include "publish/Linker.h"
#include "publish/ui/Dialogs.h"
#include "publish/ui/Form.h"

namespace publishui {
namespace {

// Paper, orientation, area and scale are asked for by the host's own questions.
bool promptForSheet(ZqDbPlotSettings& settings)
{
    constexpr int allQuestions = 935, allAnswered = 100;
    zqrxLoadModule(u"ZqPlotPrompt", true, false);
    const auto ask =
        publish::findFunction<int(ZqDbPlotSettings&, int)>(u"BrixPlotCmdLn", u"promptForDetailedPlotSettings");
    return ask && ask(settings, allQuestions) == allAnswered;
}

}

bool pageSetup(ZqApHostDialogPageSetupParams& params)
{
    ZqDbPlotSettings settings(*params.plotSettings);
    Form form;
    for (const ZqString present = settings.plotCfgName;; settings.plotCfgName = present) {
        form.text(u"Plot configuration", settings.plotCfgName);
        if (settings.plotCfgName == present || zqplPlotConfigManagerPtr()->config(settings.plotCfgName)) break;
        zqutPrintf(u"No such plot configuration: " + settings.plotCfgName + u'\n');
    }
    return form && promptForSheet(settings) && params.plotSettings->copyFrom(&settings) == zqOk;
}

}
