// Questions that belong together. Each shows the present value, which Enter keeps. Once the user cancels, the rest is
// skipped.
#pragma once

#include "host/api/Editor.h"

namespace publishui {

class Form {
public:
    explicit operator bool() const { return !isCancelled_; }
    bool askAgain(ZqText reason); // for an answer that won't do; false, and cancelled, where nobody can be asked

    // One of the keywords: itself, its number from 0, or Yes and No.
    void choose(ZqText question, ZqText keywords, ZqString& value);
    void choose(ZqText question, ZqText keywords, int& value);
    void decide(ZqText question, bool& value);

    void text(ZqText question, ZqString& value);
    void number(ZqText question, int least, int most, int& value);
    ZqArray<int> numbers(ZqText question, int most); // any of 1 to the last one; none when the user thinks better of it
    void folder(ZqText question, ZqString& value);   // one that exists; what is typed becomes absolute

    // The file lies in a folder that exists; a folder alone keeps the name. What is not offered is not kept by Enter
    // either.
    void file(ZqText question, ZqString& value, bool isOffered = true);

    // Neither is shown. One that differs the second time is asked for anew.
    void password(ZqText question, ZqString& value);
    void samePassword(ZqString& value);

private:
    // False: cancelled, or there is none. The hint says what can be answered.
    bool answers(ZqText question, ZqText present, ZqText hint, ZqString& answer);

    bool isCancelled_ = false;
};

void printNumbered(size_t number, const ZqString& choice); // for the questions that ask for numbers

}
