#include "publish/commands/Guard.h"
#include "host/api/Document.h"
#include "host/api/PlotServices.h"
#include "publish/base/Lifetime.h"
#include "publish/base/Texts.h"

namespace publish {
namespace {

int setClient(int client) { return std::exchange(ZqPlGetHostAppServices()->internalServices()->currentClient, client); }

// The variables that are switched on or off while publishing. A variable that is already in the right state is not
// changed at all, so that it keeps its exact value.
constexpr struct {
    ZqText name;
    bool on;
} switches[] = {
    {u"XLOADCTL", false},
    {u"LAYOUTREGENCTL", false},
    {u"NOMUT", true},
    {u"PLQUIET", true},
    {u"SAVETIME", false},
    {u"PROXYNOTICE", false},
};

}

PlotClient::PlotClient(int client) : old_(setClient(client)) {}
PlotClient::~PlotClient() { setClient(old_); }

PublishGuard::PublishGuard(bool singleDocumentAllowed)
{
    tookEffect = singleDocumentAllowed || intVariable(u"SDI").value_or(0) == 0 ||
        refuseInMessageBox(zqMsg::needsOtherDrawings, zqMsg::publishCaption);
    if (!tookEffect) return;
    if (intVariable(u"PROXYNOTICE").value_or(0) != 0) zqedSetVar(u"PROXYNOTICE", 1); // restored to 1 afterwards
    for (const auto& [name, on] : switches)
        if (const auto value = intVariable(name); value && (*value != 0) != on) variables_.emplace_back(name, int(on));
    ZqValue font;
    if (zqedGetVar(u"FONTALT", font) == zqNormal && font == ZqValue(ZqString()))
        variables_.emplace_back(u"FONTALT", ZqString(u"simplex.ksx"));
}

ModuleResources::ModuleResources() { zqDocManagerPtr()->pushModuleResources(ownModule()); }
ModuleResources::~ModuleResources() { zqDocManagerPtr()->popResources(); }

}
