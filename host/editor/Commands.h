// Finds commands by what the user types, and runs them.
#pragma once

#include "host/api/Document.h"
#include "host/api/Editor.h"
#include "host/runtime/ReactorList.h"

#include <functional>
#include <optional>
#include <set>
#include <vector>

namespace host {

inline constexpr ZqText hostGroup = u"ZQHOST"; // the group of the host's own commands

class Commands : public ZqCommandStack {
public:
    static constexpr int inApplicationContext = 0x200000; // a flag for addCommand

    Commands(); // registers the host's own commands

    void addCommand(ZqText group, ZqText global, ZqText local, int flags, void (*run)()) override;
    void removeGroup(ZqText group) override;
    void setHelp(ZqText command, ZqText topic);

    // Reads and runs commands until the input ends or `stopped` is set.
    void runAll();

    // Types text for the user. It is used as soon as the current command has ended, before any other input.
    void queueInput(ZqApDocument* document, ZqText text);

    bool isRunning() const { return running_.has_value(); }
    ZqString helpTopic() const { return running_ ? running_->helpTopic : ZqString(); }
    void cancel() { cancelled_ = true; } // reactors are not notified that the command has ended
    void fail() { cancelled_ = failed = true; }

    // Calls a function that may run code of modules. If it throws, the user is told, and the current command fails. The
    // name is for the message.
    void guard(ZqText name, const std::function<void()>& work);

    void reportOnce(const ZqString& error); // does nothing if the current command has already reported the same error

    bool failed = false;             // a command has failed: the host will exit with status 1
    bool isResultIncomplete = false; // a result is incomplete: the host will exit with status 1, but scripts continue
    bool stopped = false;            // no more commands are run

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
    void stopScript(ZqText message);
    void stop();
    void typeQueued();

    std::vector<Command> commands_;
    std::optional<Command> running_; // a copy, because a command may unload its own module
    std::vector<Queued> queued_;
    ZqString typedLine_; // the last command that was typed by the user and not by a module
    bool cancelled_ = false;
    std::set<ZqString> reported_; // the errors for reportOnce()
};
Commands& commands();

class Editor : public ZqEditor {
public:
    void addReactor(ZqEditorReactor* reactor) override { reactors.add(reactor); }
    void removeReactor(ZqEditorReactor* reactor) override { reactors.remove(reactor); }

    ReactorList reactors;
};

}
