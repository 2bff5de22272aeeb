// zqhost: opens drawings and runs commands in a terminal, in scripts and in pipes.
#include "host/api/Paths.h"
#include "host/api/Runtime.h"
#include "host/editor/Commands.h"
#include "host/editor/OwnCommands.h"
#include "host/editor/Terminal.h"
#include "host/editor/Variables.h"
#include "host/runtime/Linker.h"
#include "host/runtime/The.h"
#include "qvxcore/Utf.h"

#include <cstdio>
#include <cstring>
#include <span>
#include <string_view>

namespace {

constexpr int done = 0, failed = 1, wrongArguments = 2;

constexpr char usage[] = "usage: zqhost [-v NAME=VALUE]... [DRAWING]... [-c LINE]...\n"
                         "Sets variables, opens drawings and types lines, in the order given.\n"
                         "Without -c it reads commands from standard input.\n";

using Arguments = std::span<char* const>;

// Answers the one that makes no sense, or null.
const char* findWrongOne(Arguments arguments)
{
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string_view argument = arguments[i];
        const bool takesValue = argument == "-v" || argument == "-c";
        if ((!takesValue && argument.starts_with('-')) || argument.empty()) return arguments[i];
        if (takesValue && ++i == arguments.size()) return arguments[i - 1];
    }
    return nullptr;
}

void loadModules()
{
    const ZqText publishing = u"libzqpublish.so";
    std::error_code none;
    if (exists(host::moduleFile(publishing), none)) zqrxLoadModule(publishing, true, false);
    for (const ZqString& module : zqrxReadRegisteredSpecialModules(u"Modules"))
        zqrxLoadModule(module, true, false);
}

bool setVariable(const ZqString& assignment)
{
    const size_t equals = assignment.find(u'=');
    const ZqString name = assignment.substr(0, equals);
    if (equals != assignment.npos && host::setForThisRun(name, assignment.substr(equals + 1))) return true;
    host::terminal().complain(
        host::variableText(name) ? u"No variable takes this: " + assignment : host::whyNoVariable(name));
    return false;
}

int run(Arguments arguments)
{
    loadModules();
    bool typed = false;
    for (size_t i = 0; i < arguments.size() && !host::commands().stopped; ++i) {
        const std::string_view argument = arguments[i];
        if (argument == "-v") {
            if (!setVariable(QVXCore::toUtf16(arguments[++i]))) return wrongArguments;
        } else if (argument != "-c") {
            if (!host::openDrawing(QVXCore::toUtf16(argument))) return wrongArguments;
        } else {
            typed = true;
            host::terminal().typed.push_back(QVXCore::toUtf16(arguments[++i]));
            const bool another = i + 1 < arguments.size() && std::strcmp(arguments[i + 1], "-c") == 0;
            if (!another) host::commands().runAll();
        }
    }
    host::terminal().readsInput = !typed && !host::commands().stopped;
    do {
        host::commands().runAll();
    } while (!host::closeAllDrawings() && host::terminal().isInteractive());
    return host::commands().failed ? failed : done;
}

}

int main(int count, char** values)
{
    const Arguments arguments(values + 1, size_t(count - 1));
    if (count == 2 && (!std::strcmp(values[1], "-h") || !std::strcmp(values[1], "--help"))) {
        std::fputs(usage, stdout);
        return done;
    }
    if (const char* wrong = findWrongOne(arguments)) {
        std::fprintf(stderr, "Wrong argument: \"%s\"\n%s", wrong, usage);
        return wrongArguments;
    }
    host::catchInterrupts();
    const int status = run(arguments);
    host::end();
    return std::fflush(stdout) != 0 && status == done ? failed : status;
}
