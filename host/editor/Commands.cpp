#include "host/editor/Commands.h"
#include "host/editor/Documents.h"
#include "host/editor/OwnCommands.h"
#include "host/runtime/RxClass.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/SystemRegistry.h"
#include "host/runtime/Terminal.h"
#include "host/runtime/Text.h"
#include "qvxcore/Scope.h"

#include <algorithm>
#include <utility>

namespace host {

Commands::Commands() { addOwnCommands(*this); }

void Commands::addCommand(ZqText group, ZqText global, ZqText local, int flags, void (*run)())
{
    commands_.push_back({ZqString(group), ZqString(global), ZqString(local), flags, run, {}});
}

void Commands::removeGroup(ZqText group)
{
    std::erase_if(commands_, [group](const Command& command) { return zqStricmp(command.group, group) == 0; });
}

void Commands::setHelp(ZqText command, ZqText topic)
{
    for (Command& known : commands_)
        if (zqStricmp(known.global, command) == 0) known.helpTopic = topic;
}

Commands::Command* Commands::find(ZqText typed)
{
    const bool global = typed.starts_with(u'_');
    if (global) typed.remove_prefix(1);
    const auto found = std::find_if(commands_.begin(), commands_.end(),
        [=](const Command& command) { return zqStricmp(global ? command.global : command.local, typed) == 0; });
    return found == commands_.end() ? nullptr : &*found;
}

void Commands::runAll()
{
    size_t userLines = terminal().typed.size(); // what modules type is inserted before these lines
    while (!stopped) {
        userLines = std::min(userLines, terminal().typed.size());
        typeQueued();
        const bool isUsers = terminal().typed.size() == userLines;
        const auto line = terminal().nextCommand();
        if (line && isUsers) typedLine_ = zqTrim(*line);
        if (line) run(zqTrim(*line));
        if (interrupted() && !terminal().isAttended()) {
            if (!line || !cancelled_) terminal().printError(u"Interrupted"); // otherwise the command has reported it
            failed = true;
            stop();
        } else if (interrupted()) {
            terminal().typed.clear(); // drops what modules have typed
        } else if (!line) {
            return;
        }
        forgetInterrupt();
    }
}

void Commands::run(ZqText line)
{
    if (line.empty()) return;
    if (line == u"?") return list();
    const Command* command = find(line);
    if (!command) return refuse(line);
    running_ = *command;
    renewFonts();
    cancelled_ = false;
    reported_.clear();
    const bool failedBefore = std::exchange(failed, false);
    {
        const QVXCore::ValueOverride context(
            documents().inApplicationContext, (command->flags & inApplicationContext) != 0);
        guard(running_->local, [&] {
            documents().refreshAll(); // so that the command sees what others have saved
            running_->run();
        });
    }
    const ZqString name = running_->global;
    running_.reset();
    const bool failedNow = std::exchange(failed, failed || failedBefore);
    // The next lines of the script may depend on the result of this command.
    if (failedNow && !interrupted()) stopScript(u"The script ends at this line: " + typedLine_);
    if (cancelled_) return;
    singleton<Editor>().reactors.notify<ZqEditorReactor>(
        [&](auto& reactor) { guard(name, [&] { reactor.commandEnded(name); }); });
}

void Commands::guard(ZqText name, const std::function<void()>& work)
{
    try {
        return work();
    } catch (...) {
        terminal().printError(ZqString(name) + u" failed: " + currentExceptionMessage());
    }
    fail();
}

void Commands::reportOnce(const ZqString& error)
{
    if (reported_.insert(error).second) terminal().printError(error);
}

void Commands::list() const
{
    ZqArray<ZqString> names;
    for (const Command& command : commands_)
        names.push_back(command.local);
    std::ranges::sort(names);
    for (size_t i = 0; i < names.size(); ++i)
        terminal().print((i == 0 ? u"" : u", ") + names[i]);
    terminal().print(u"\n");
}

// Reports an unknown command. A script ends here, because its next lines may be answers to questions of this command.
void Commands::refuse(ZqText line)
{
    ZqString reason = u"Unknown command: " + ZqString(line);
    if (find(line.substr(0, line.find(u' '))))
        reason += u" (type each of its answers on a line of its own)";
    else if (terminal().isAttended())
        reason += u" (? lists all commands)";
    terminal().printError(reason);
    failed = true;
    stopScript({});
}

// Ends a script. If a person is at the terminal, the host continues, and only the lines that modules have typed are
// dropped.
void Commands::stopScript(ZqText message)
{
    const bool hasMore = !terminal().typed.empty() || terminal().readsInput;
    terminal().typed.clear();
    if (terminal().isAttended()) return;
    if (hasMore && !message.empty()) terminal().printError(message);
    stop();
}

void Commands::stop()
{
    stopped = true;
    terminal().endInput();
}

void Commands::queueInput(ZqApDocument* document, ZqText text) { queued_.push_back({document, ZqString(text)}); }

void Commands::typeQueued()
{
    auto& typed = terminal().typed;
    auto place = typed.begin();
    for (const Queued& queued : std::exchange(queued_, {})) {
        if (queued.document && documents().activateDocument(queued.document) != zqOk) continue; // it was closed
        for (ZqText rest = queued.text; !rest.empty();)
            place = typed.insert(place, ZqString(takePart(rest, u'\n'))) + 1;
    }
}

Commands& commands() { return singleton<Commands>(); }
ZqCommandStack& commandStack() { return singleton<Commands>(); }
ZqEditor& editor() { return singleton<Editor>(); }

}

ZQRX_CLASS(ZqCommandStack, ZqRxObject);
ZQRX_CLASS(ZqEditor, ZqRxObject);
ZQRX_CLASS(ZqEditorReactor, ZqRxObject);

void zqedSetFunHelp(ZqText command, ZqText topic) { host::commands().setHelp(command, topic); }
void zqedFailCommand() { host::commands().failed = true; }
void zqedReportIncompleteResult() { host::commands().isResultIncomplete = true; }
