// A module for tests. Like the modules of other developers, it includes only the public headers of the host.
#include "host/api/host.h"

#include <csignal>
#include <cstdlib>
#include <optional>

namespace {

class Listener : public ZqEditorReactor {
public:
    void commandEnded(ZqText name) override
    {
        if (name == u"INTERRUPT") throw std::runtime_error("the reactor failed");
        zqutPrintf(u"Ended: " + ZqString(name) + u"\n");
    }
};
std::optional<Listener> listener;

ZqRxDictionary& system() { return *zqrxSysRegistry(); }

void greet()
{
    ZqString name;
    zqedInitGet(u"World PLanet");
    if (zqedGetKword(u"Greet [World/PLanet] <World>: ", name) == zqCancel) return;
    zqutPrintf(u"Hello, " + (name.empty() ? u"World" : name) + u"!\n");
}

void greetLater() { zqDocManagerPtr()->sendToCommandLine(zqDocManagerPtr()->activeDocument(), u"_greet\nPL\n"); }

void giveUp() { zqrx_abort(u"The test module gives up"); }

// Simulates a user who presses Ctrl-C three times.
void interrupt()
{
    for (int i = 0; i < 3; ++i)
        std::raise(SIGINT);
}

void fail() { throw std::runtime_error("something odd"); }
void failOddly() { throw 7; }

// Adds an entity of a class that only this module knows to the current drawing.
void place()
{
    struct Post : ZqDbEntity {};
    const ZqDbDatabase& drawing = *zqdbHostApplicationServices()->workingDatabase();
    ZqDbObjectId id;
    zqdbOpen<ZqDbDictionary>(drawing.namedObjectsDictionary, zqForWrite)->add(u"Post", std::make_unique<Post>(), id);
    zqdbOpen<ZqDbBlockTableRecord>(drawing.modelSpace, zqForWrite)->entities.push_back(id);
}

}

extern "C" int zqrxGetApiVersion() { return ZQHOST_API; }

extern "C" int functionOfTheTestModule() { return 42; }

extern "C" int zqrxEntryPoint(int message, void* packet)
{
    auto* commands = zqrxCast<ZqCommandStack>(system().at(u"BRIX_REGISTERED_COMMANDS"));
    auto* editor = zqrxCast<ZqEditor>(system().at(u"ZqEditor"));
    if (message == 1) {
        zqrxRegisterAppMDIAware(packet);
        zqrxRegisterService(u"TestService");
        for (const ZqText dialog : {u"Existing", u"Own"})
            zqapRegisterDialog(dialog, [](ZqApHostDialogParams*) { return zqOk; });
        commands->addCommand(u"TEST", u"GREET", u"GRUESSE", 0, greet);
        commands->addCommand(u"TEST", u"GREETLATER", u"GREETLATER", 0, greetLater);
        commands->addCommand(u"TEST", u"GIVEUP", u"GIVEUP", 0, giveUp);
        commands->addCommand(u"TEST", u"FAIL", u"FAIL", 0, fail);
        commands->addCommand(u"TEST", u"FAILODDLY", u"FAILODDLY", 0, failOddly);
        commands->addCommand(u"TEST", u"INTERRUPT", u"INTERRUPT", 0, interrupt);
        commands->addCommand(u"TEST", u"PLACE", u"PLACE", 0, place);
        if (std::getenv("NO_LICENCE")) fail();
        editor->addReactor(&listener.emplace());
    } else if (message == 2) {
        editor->removeReactor(&*listener);
        listener.reset();
        commands->removeGroup(u"TEST");
        zqutPrintf(u"Bye\n");
        if (std::getenv("NO_END")) fail();
    }
    return 0;
}
