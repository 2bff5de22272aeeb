// A series of questions in the shell. Each question shows the current value, and Enter keeps it. After the user has
// cancelled, all further questions are skipped.
#pragma once

#include "host/api/Editor.h"

namespace publishui {

class Form {
public:
    explicit operator bool() const { return !isCancelled_; }
    bool askAgain(ZqText reason); // after an invalid answer; in scripts, cancels the form and returns false

    // Ask for one of the keywords, which are separated by spaces. The value is the keyword, its index, or true for Yes.
    void choose(ZqText question, ZqText keywords, ZqString& value);
    void choose(ZqText question, ZqText keywords, int& value);
    void decide(ZqText question, bool& value);

    void text(ZqText question, ZqString& value);
    void number(ZqText question, int least, int most, int& value);
    ZqArray<int> numbers(ZqText question, int most); // any numbers from 1 to `most`; can be empty
    void folder(ZqText question, ZqString& value);   // an existing folder; the answer becomes an absolute path

    // Asks for a file in an existing folder. If the answer is only a folder, the file name stays the same. If
    // `isOffered` is false, the current value is not shown, and Enter does not keep it.
    void file(ZqText question, ZqString& value, bool isOffered = true);

    // The answers are not displayed. repeatPassword asks for the password again, until both answers are the same.
    void password(ZqText question, ZqString& value);
    void repeatPassword(ZqString& value);

private:
    // Returns false if the user cancelled or gave no answer. `hint` is shown if the user asks for help.
    bool ask(ZqText question, ZqText present, ZqText hint, ZqString& answer);

    bool isCancelled_ = false;
};

void printNumbered(size_t number, const ZqString& choice); // for the questions that ask for numbers

}
