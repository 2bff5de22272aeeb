// Settings of the host that are changed while a command or an exported function publishes, and restored afterwards.
#pragma once

#include "publish/base/Scope.h"
#include "publish/base/Texts.h"

#include <deque>

namespace publish {

// Tells the host who is plotting, until the end of the scope. 2: publishing, 3: the preview of an export.
class PlotClient {
public:
    explicit PlotClient(int client);
    ~PlotClient();
    PlotClient(const PlotClient&) = delete;
    PlotClient& operator=(const PlotClient&) = delete;

private:
    int old_ = 0;
};

// Prevents questions, automatic saves and regeneration in the host while publishing. Guards can be nested. Check
// tookEffect first: it is false if the host can only have one drawing open. The user has been told then.
class PublishGuard {
public:
    explicit PublishGuard(bool singleDocumentAllowed = false);

    bool tookEffect = false;

private:
    PlotClient client_{2};
    std::deque<VariableOverride> variables_;
};

// Makes the module's own resources the current ones, as its dialogs expect.
class ModuleResources {
public:
    ModuleResources();
    ~ModuleResources();
    ModuleResources(const ModuleResources&) = delete;
    ModuleResources& operator=(const ModuleResources&) = delete;
};

// Makes the help key show the page `topic` until the end of the scope.
template<const char16_t* topic> class HelpOn {
public:
    HelpOn() { zqedRegisterFilterWinMsg(show); }
    ~HelpOn() { zqedRemoveFilterWinMsg(show); }
    HelpOn(const HelpOn&) = delete;
    HelpOn& operator=(const HelpOn&) = delete;

private:
    static int show(const ZqWinMsg& key)
    {
        if (key != zqHelpKey) return 0;
        const TemporaryResourceOverride texts;
        zqedHelp(topic);
        return 1;
    }
};

}
