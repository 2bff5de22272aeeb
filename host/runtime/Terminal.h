// The user: what is shown to them and what they answer.
#pragma once

#include "host/api/Types.h"

#include <deque>
#include <optional>
#include <string>

namespace host {

class Terminal {
public:
    // Lines that are answered before anything is read from standard input.
    std::deque<ZqString> typed;
    bool readsInput = false;

    std::string* record = nullptr; // takes what would be shown, errors too

    void print(ZqText text);
    void complain(ZqText text); // a line on standard error

    // How far a long job is, until something else is shown. Nobody but a person needs to know.
    void showProgress(ZqText text);

    // The next line; none at the end of input, or when Ctrl-C was pressed. A hidden answer is not shown.
    std::optional<ZqString> ask(ZqText prompt, bool hidden = false);
    std::optional<ZqString> nextCommand();

    void hangUp(); // nothing more is read

    bool isAttended() const;    // somebody sits there, rather than a script or a pipe
    bool isInteractive() const; // and types the next line, since none is typed already

private:
    std::optional<ZqString> next(bool hidden);
    std::optional<std::string> readLine();

    std::string input_; // read, but not yet asked for
    bool showsProgress_ = false;
};

Terminal& terminal();

// Ctrl-C ends a question and is remembered until it is forgotten; a second one meanwhile ends the program, unless
// somebody sits there with drawings that may not be saved. So does the end of the session, but in good order: nothing
// half done is left behind.
void catchInterrupts();
bool interrupted();
void forgetInterrupt();

// Until the end of the scope, only a new Ctrl-C counts. Then an earlier one does again.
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
