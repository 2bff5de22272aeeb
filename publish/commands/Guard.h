// Settings that hold while a command or an exported function publishes.
#pragma once

#include "publish/base/Scope.h"
#include "publish/base/Texts.h"

#include <deque>

namespace publish {

// Tells who plots: 2 publishing, 3 the preview of an export. Afterwards it is whoever it was before.
class PlotClient {
public:
    explicit PlotClient(int client);
    ~PlotClient();
    PlotClient(const PlotClient&) = delete;
    PlotClient& operator=(const PlotClient&) = delete;

private:
    int old_ = 0;
};

// Keeps the host from asking, saving and regenerating in between. Each guard puts back what it found, so they may nest.
// Look at tookEffect before you go on: when the host holds one drawing only, the user has been told that this won't do.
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

// Lets the help key show a page of its own while questions are asked.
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
