#include "publish/services/PlotStamp.h"
#include "host/api/PublishServices.h"
#include "publish/base/Files.h"
#include "publish/services/Linker.h"

namespace {

constexpr ZqText service = u"CvanPltStamp", moduleFile = u"libzqplotstamp.so";

template<class Function> Function* function(ZqText name)
{
    return PlotStampHelper::LoadPlotStampZqm() ? publish::findFunction<Function>(service, name) : nullptr;
}

// An empty path means that the stamp needs no settings.
bool hasSettings(ZqText path) { return path.empty() || publish::pathExists(path); }

// Returns whether the stamp has the settings that it needs. If they are missing, the user can create them in a dialog.
bool checkSettings()
{
    auto* const getPath = PlotStampHelper::getGetPSSFileFuncPtr();
    if (!getPath) return false;
    ZqString path;
    getPath(path);
    if (hasSettings(path)) return true;
    auto* const runDialog = PlotStampHelper::getRunPltStampDlgFuncPtr();
    if (!runDialog) return false;
    runDialog();
    path.clear();
    getPath(path);
    return !path.empty() && hasSettings(path);
}

}

bool PlotStampHelper::LoadPlotStampZqm()
{
    return zqrxServiceIsRegistered(service) || publish::linker().loadModule(moduleFile) == 1;
}

bool (*PlotStampHelper::getGetPlotStampOnFuncPtr())() { return function<decltype(GetPlotStampOn)>(u"GetPlotStampOn"); }
void (*PlotStampHelper::getSetPlotStampOnFuncPtr())(bool)
{
    return function<decltype(SetPlotStampOn)>(u"SetPlotStampOn");
}
void (*PlotStampHelper::getGetPSSFileFuncPtr())(ZqString&)
{
    return function<decltype(GetPlotStampSettingsPath)>(u"GetPlotStampSettingsPath");
}
void (*PlotStampHelper::getRunPltStampDlgFuncPtr())()
{
    return function<decltype(runPltStampDialogCommand)>(u"runPltStampDialogCommand");
}

void PlotStampHelper::setPlotStampDrawingName(const ZqString* drawing)
{
    if (auto* set = function<decltype(SetPlotStampDrawingName)>(u"SetPlotStampDrawingName")) set(drawing);
}

PlotStampOverride::PlotStampOverride(const ZqPlDSDData& list)
{
    if (!PlotStampHelper::LoadPlotStampZqm()) return;
    const bool wantsStamp = list.plotStampOn && checkSettings();
    auto* const isOn = PlotStampHelper::getGetPlotStampOnFuncPtr();
    if (!isOn || isOn() == wantsStamp) return;
    before_ = isOn();
    changed_ = true;
    // Not `wantsStamp`: a stamp that is already on stays on, even without settings.
    if (auto* set = PlotStampHelper::getSetPlotStampOnFuncPtr()) set(list.plotStampOn);
}

PlotStampOverride::~PlotStampOverride()
{
    if (!changed_) return;
    if (auto* set = PlotStampHelper::getSetPlotStampOnFuncPtr()) publish::callAtEnd([&] { set(before_); });
}
