// Finds commands by what the user types, and runs them.
#pragma once

#include "host/api/Document.h"
#include "host/api/Editor.h"
#include "host/runtime/ReactorList.h"

#include <functional>
#include <optional>
#include <vector>

namespace host {

inline constexpr ZqText hostGroup = u"ZQHOST"; // of the host's own commands

class Commands : public ZqCommandStack {
public:
    static constexpr int inApplicationContext = 0x200000; // the flag of a command that runs there

    Commands(); // with the host's own

    void addCommand(ZqText group, ZqText global, ZqText local, int flags, void (*run)()) override;
    void removeGroup(ZqText group) override;
    void setHelp(ZqText command, ZqText topic);

    // Runs what is typed until the end of input, or until it stops.
    void runAll();
    void typeNext(ZqApDocument* document, ZqText text); // before anything else, when the command that runs has ended

    bool isRunning() const { return running_.has_value(); }
    ZqString helpTopic() const { return running_ ? running_->helpTopic : ZqString(); }
    void cancel() { cancelled_ = true; } // the command that runs will not count as ended
    void fail() { cancelled_ = failed = true; }

    // Whatever modules throw meanwhile is told and counts as a failure; the host and its drawings go on.
    void guard(ZqText name, const std::function<void()>& work);

    bool failed = false;       // the host will end with status 1
    bool lacksContent = false; // so it will after a plot without all that belongs there, but scripts go on
    bool stopped = false;      // nothing more is run

private:
    struct Command {
        ZqString group, global, local;
        int flags;
        void (*run)();
        ZqString helpTopic;
    };
    struct Queued {
        ZqApDocument* document;
        ZqString text;
    };

    Command* find(ZqText typed);
    void run(ZqText line);
    void list() const;
    void refuse(ZqText line);
    void stopScript(ZqText news);
    void stop();
    void typeQueued();

    std::vector<Command> commands_;
    std::optional<Command> running_; // a copy, for a command may unload its own module
    std::vector<Queued> queued_;
    ZqString typedLine_; // the user's last command, which those that modules type follow from
    bool cancelled_ = false;
};
Commands& commands();

class Editor : public ZqEditor {
public:
    void addReactor(ZqEditorReactor* reactor) override { reactors.add(reactor); }
    void removeReactor(ZqEditorReactor* reactor) override { reactors.remove(reactor); }

    ReactorList reactors;
};

}
