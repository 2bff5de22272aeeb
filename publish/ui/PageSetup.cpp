#include "host/api/Layouts.h"
#include "publish/neighbours/Linker.h"
#include "publish/ui/Dialogs.h"

// The host has questions of its own for a sheet. Exports choose their device and their area elsewhere.
bool publishui::pageSetup(ZqApHostDialogPageSetupParams& params)
{
    constexpr int allButTheArea = 935, allAnswered = 100;
    zqrxLoadModule(u"ZqPlotPrompt", true, false);
    const auto ask =
        publish::findFunction<int(ZqDbPlotSettings&, int)>(u"BrixPlotCmdLn", u"promptForDetailedPlotSettings");
    ZqDbPlotSettings settings(*params.plotSettings);
    return ask && ask(settings, allButTheArea) == allAnswered && params.plotSettings->copyFrom(&settings) == zqOk;
}
