// Output for the user, and input from the user or a script.
#pragma once

#include "host/api/Types.h"

#include <deque>
#include <optional>
#include <string>

namespace host {

class Terminal {
public:
    // Input lines from the option -c and from modules. They are used before anything is read from standard input.
    std::deque<ZqString> typed;
    bool readsInput = false; // whether standard input is read when `typed` is empty

    std::string* record = nullptr; // if set, all output and errors are appended here instead of being shown

    void print(ZqText text);
    void printError(ZqText text); // writes a line to standard error

    // Shows the progress of a long job in a line that disappears with the next output. Only terminals show it.
    void showProgress(ZqText text);

    // Returns the next line, or nothing if the input has ended or the user has pressed Ctrl-C. A hidden answer is not
    // shown while it is typed.
    std::optional<ZqString> ask(ZqText prompt, bool hidden = false);
    std::optional<ZqString> nextCommand();

    void endInput(); // also discards the lines in `typed`

    bool isAttended() const;    // a person is at the terminal, not a script or a pipe
    bool isInteractive() const; // a person will type the next line; false while there are lines in `typed`

private:
    std::optional<ZqString> next(bool hidden);
    std::optional<std::string> readLine();

    std::string input_; // what was read from standard input but not returned yet
    bool showsProgress_ = false;
};

Terminal& terminal();

// Handles Ctrl-C and signals that end the program. The first one ends a question, and interrupted() returns true until
// forgetInterrupt() is called. Long jobs check that and stop. A second signal in the meantime kills the program, unless
// it is SIGHUP, or Ctrl-C from a person at the terminal, who might lose unsaved changes.
void catchInterrupts();
bool interrupted();
void forgetInterrupt();

// Ignores an earlier Ctrl-C until the end of the scope. A new one counts.
class NewInterrupts {
public:
    NewInterrupts();
    ~NewInterrupts();
    NewInterrupts(const NewInterrupts&) = delete;
    NewInterrupts& operator=(const NewInterrupts&) = delete;

private:
    const bool earlier_;
};

}
