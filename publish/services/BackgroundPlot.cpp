#include "publish/services/BackgroundPlot.h"
#include "host/api/PlotServices.h"
#include "host/api/PublishServices.h"
#include "publish/services/Linker.h"

namespace {

constexpr ZqText service = u"BGPLOT", moduleFile = u"libzqbgplot.so";

ZqString& currentSheet()
{
    static ZqString path;
    return path;
}

// Finds a function of the background plot module, and loads the module if necessary. Null if it is not available.
template<class Function> Function* function(ZqText name)
{
    if (!zqrxServiceIsRegistered(service)) zqrxLoadModule(moduleFile, false, true);
    if (!zqrxServiceIsRegistered(service)) return nullptr;
    return publish::findFunction<Function>(service, name);
}

}

bool zqbgDenyPlotLock(CWnd* parent)
{
    if (zqplProcessPlotState() != 2) return false;
    ZqPlGetHostAppServices()->alertBackgroundPlotInProgress(parent);
    return true;
}

bool ZqPlGetCurrentPublishedSheetPath(ZqString& path)
{
    path = currentSheet();
    return !path.empty();
}

namespace publish {

void setCurrentPublishedSheet(const ZqPlDSDEntry& entry, int number, int count, bool preview)
{
    currentSheet() = entry.orgSheetPath;
    if (!zqedIsInBackgroundMode() || preview) return;
    if (auto* notify = function<decltype(zqbgCurrentSheetInfo)>(u"zqbgCurrentSheetInfo")) notify(entry, number, count);
}

void clearCurrentPublishedSheet() { currentSheet().clear(); }

bool publishInBackground(ZqPlDSDData& list)
{
    auto* const run = function<decltype(zqbgPackageAndRun)>(u"zqbgPackageAndRun");
    return run && run(list);
}

void notifyBackgroundOfFile(ZqText path)
{
    if (auto* notify = function<decltype(zqbgQVXOutput)>(u"zqbgQVXOutput")) notify(path);
}

void createBackgroundDictionary()
{
    if (auto* create = function<decltype(zqbgCreateBGPlotDict)>(u"zqbgCreateBGPlotDict")) create();
}

void applyBackgroundDictionary()
{
    if (auto* apply = function<decltype(zqbgApplyBGPlotDict)>(u"zqbgApplyBGPlotDict")) apply();
}

}
