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

constexpr struct {
    ZqText name;
    unsigned localName;
    int flags;
    void (*run)();
    ZqText helpTopic;
} commands[] = {
    {u"PUBLISH", 4000, 0x2000000, cmdPublish, u""},
    {u"AUTOPUBLISH", 4186, 0, autoPublish, u"AUTOPUBLISH"},
    {u"-PUBLISH", 4001, 0x2200000, cmdPublishCli, u""},
    {u"+PUBLISH", 4002, 0x2000000, cmdPlusPublish, u""},
    {u"EXPORTQVX", 5411, 0x2000000, cmdExportQvx, u""},
    {u"EXPORTQVXX", 5412, 0x2000000, cmdExportQvxx, u""},
    {u"EXPORTPDF", 5413, 0x2000000, cmdExportPdf, u"EXPORTPDF"},
    {u"EXPORTSETTINGS", 5414, 0x2000000, cmdExportSettings, u"EXPORTSETTINGS"},
    {u"QVXFORMAT", 6034, 0, cmdQvxFormat, u"QVXFORMAT"},
    {u"-EXPORT", 6103, 0x2000000, cmdExportCli, u"-EXPORT"},
    {u"3DQVXPUBLISH", 5386, 0, CZq3dPublishApp::cmd3dQvxOut, u""},
    {u"3DQVX", 5387, 0, CZq3dPublishApp::cmd3dQvxOut, u""},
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
