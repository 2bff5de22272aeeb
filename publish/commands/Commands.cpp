#include "publish/commands/Commands.h"
#include "export3d/App.h"
#include "host/api/Editor.h"
#include "publish/base/Lifetime.h"
#include "publish/base/Texts.h"
#include "publish/commands/AutoPublish.h"
#include "publish/options/QvxFormat.h"

namespace publish {
namespace {

constexpr ZqText group = u"ZQCORE_PUBLISH";
constexpr int forOtherHosts = 0x2000000; // ignored by this host
constexpr int inApplicationContext = 0x200000;

constexpr struct {
    ZqText name;
    unsigned localName;
    int flags;
    void (*run)();
    ZqText helpTopic;
} commands[] = {
    {u"PUBLISH", zqMsg::publish, forOtherHosts, cmdPublish, u""},
    {u"AUTOPUBLISH", zqMsg::autoPublish, 0, autoPublish, u"AUTOPUBLISH"},
    {u"-PUBLISH", zqMsg::publishTyped, forOtherHosts | inApplicationContext, cmdPublishCli, u""},
    {u"+PUBLISH", zqMsg::publishPlus, forOtherHosts, cmdPlusPublish, u""},
    {u"EXPORTQVX", zqMsg::exportQvx, forOtherHosts, cmdExportQvx, u""},
    {u"EXPORTQVXX", zqMsg::exportQvxx, forOtherHosts, cmdExportQvxx, u""},
    {u"EXPORTPDF", zqMsg::exportPdf, forOtherHosts, cmdExportPdf, u"EXPORTPDF"},
    {u"EXPORTSETTINGS", zqMsg::exportSettings, forOtherHosts, cmdExportSettings, u"EXPORTSETTINGS"},
    {u"QVXFORMAT", zqMsg::qvxFormat, 0, cmdQvxFormat, u"QVXFORMAT"},
    {u"-EXPORT", zqMsg::exportTyped, forOtherHosts, cmdExportCli, u"-EXPORT"},
    {u"3DQVXPUBLISH", zqMsg::export3dPublish, 0, CZq3dPublishApp::cmd3dQvxOut, u""},
    {u"3DQVX", zqMsg::export3d, 0, CZq3dPublishApp::cmd3dQvxOut, u""},
};

ZqCommandStack* commandStack() { return zqrxCast<ZqCommandStack>(zqrxSysRegistry()->at(u"BRIX_REGISTERED_COMMANDS")); }

}

void registerCommands()
{
    for (const auto& [name, localName, flags, run, helpTopic] : commands) {
        commandStack()->addCommand(group, name, text(localName), flags, run);
        if (!helpTopic.empty()) zqedSetFunHelp(name, helpTopic);
    }
    atUnload([] { commandStack()->removeGroup(group); });
}

}
