#include "publish/Commands.h"
#include "host/api/Editor.h"
#include "publish/Module.h"
#include "publish/Texts.h"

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
    {u"+PUBLISH", 4002, 0x2000000, cmdPlusPublish, u""},
    {u"QVXFORMAT", 6034, 0, cmdQvxFormat, u"QVXFORMAT"},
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
