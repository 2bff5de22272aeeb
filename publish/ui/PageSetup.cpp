#include "host/api/Layouts.h"
#include "publish/services/Linker.h"
#include "publish/ui/Dialogs.h"

// Lets the host ask for the plot settings, except for the area and the device, which exports choose elsewhere.
bool publishui::pageSetup(ZqApHostDialogPageSetupParams& params)
{
    constexpr int allButTheArea = 935, allAnswered = 100;
    zqrxLoadModule(u"ZqPlotPrompt", true, false);
    const auto ask =
        publish::findFunction<int(ZqDbPlotSettings&, int)>(u"BrixPlotCmdLn", u"promptForDetailedPlotSettings");
    ZqDbPlotSettings settings(*params.plotSettings);
    return ask && ask(settings, allButTheArea) == allAnswered && params.plotSettings->copyFrom(&settings) == zqOk;
}
