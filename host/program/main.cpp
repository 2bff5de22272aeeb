// zqhost: opens drawings and runs commands in a terminal, in scripts and in pipes.
#include "host/api/Paths.h"
#include "host/api/Runtime.h"
#include "host/editor/Commands.h"
#include "host/editor/OwnCommands.h"
#include "host/editor/Variables.h"
#include "host/runtime/Folders.h"
#include "host/runtime/Linker.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/Terminal.h"
#include "qvxcore/Utf.h"

#include <fcntl.h>
#include <sys/resource.h>

#include <cstdio>
#include <cstring>
#include <span>
#include <string_view>
#include <utility>

namespace {

constexpr int done = 0, failed = 1, wrongArguments = 2;

constexpr char usage[] = "usage: zqhost [-v NAME=VALUE]... [DRAWING]... [-c LINE]...\n"
                         "Sets variables, opens drawings and types lines, in the order given.\n"
                         "Without -c it reads commands from standard input.\n";

using Arguments = std::span<char* const>;

// Returns the first argument that is not valid, or null.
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

// Allows as many open files as the system permits. The usual limit is 1,024, but publishing keeps the files of all 3D
// models open until it has written the packages.
void allowManyFiles()
{
    rlimit files{};
    if (getrlimit(RLIMIT_NOFILE, &files) != 0) return;
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
}

void loadModules()
{
    const ZqText publishing = u"libzqpublish.so";
    std::error_code ignored;
    if (exists(host::moduleFile(publishing), ignored)) zqrxLoadModule(publishing, true, false);
    for (const ZqString& module : zqrxReadRegisteredSpecialModules(u"Modules"))
        zqrxLoadModule(module, true, false);
}

bool setVariable(const ZqString& assignment)
{
    const size_t equals = assignment.find(u'=');
    if (equals == assignment.npos) {
        host::terminal().printError(u"A variable is set as NAME=VALUE, not as " + assignment);
        return false;
    }
    const ZqString name = assignment.substr(0, equals), value = assignment.substr(equals + 1);
    if (host::setForThisRun(name, value)) return true;
    host::terminal().printError(host::variableErrorMessage(name, value));
    return false;
}

int run(Arguments arguments)
{
    bool typed = false, isWrong = false, isLoaded = false;
    for (size_t i = 0; i < arguments.size() && !host::commands().stopped && !isWrong; ++i) {
        const std::string_view argument = arguments[i];
        if (argument == "-v") {
            isWrong = !setVariable(QVXCore::toUtf16(arguments[++i]));
            continue;
        }
        if (!std::exchange(isLoaded, true)) loadModules(); // after -v, because DEMANDLOAD decides which ones are loaded
        if (argument != "-c") {
            isWrong = !host::openDrawing(QVXCore::toUtf16(argument));
        } else {
            typed = true;
            host::terminal().typed.push_back(QVXCore::toUtf16(arguments[++i]));
            const bool another = i + 1 < arguments.size() && std::strcmp(arguments[i + 1], "-c") == 0;
            if (!another) host::commands().runAll();
        }
    }
    if (!isWrong && !isLoaded) loadModules();
    host::terminal().readsInput = !typed && !isWrong && !host::commands().stopped;
    do {
        host::commands().runAll();
    } while (!host::closeAllDrawings() && host::terminal().isAttended());
    if (isWrong) return wrongArguments;
    return host::commands().failed || host::commands().isResultIncomplete ? failed : done;
}

}

int main(int count, char** values)
{
    // If a standard stream is closed, the next open() would reuse its descriptor, and our output would end up in that
    // file. So /dev/null gets the descriptor. It is opened in the wrong direction, so that using the stream fails.
    for (int stream = 0; stream < 3; ++stream)
        if (fcntl(stream, F_GETFD) < 0) open("/dev/null", stream == 0 ? O_WRONLY : O_RDONLY);

    const Arguments arguments(values + 1, size_t(count - 1));
    if (count == 2 && (!std::strcmp(values[1], "-h") || !std::strcmp(values[1], "--help"))) {
        std::fputs(usage, stdout);
        return done;
    }
    if (const char* wrong = findWrongOne(arguments)) {
        std::fprintf(stderr, "Wrong argument: \"%s\"\n%s", wrong, usage);
        return wrongArguments;
    }
    allowManyFiles();
    host::catchInterrupts();
    host::removeLeftFolders();
    const int status = run(arguments);
    host::end();
    const bool isLost = std::fflush(stdout) != 0 || std::ferror(stdout) != 0; // of the output
    return isLost && status == done ? failed : status;
}
