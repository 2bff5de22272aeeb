// Lets tests simulate failures that have their cause outside of the host, such as a drawing that cannot be read.
#pragma once

#include <string>

namespace host {

// Set by tests.
struct Failures {
    std::string call; // the name of the call; empty: any
    int at = 0;       // which one of these calls fails, counted from 1; 0: none
    int calls = 0;    // the number of these calls so far
};

// Each call that can fail in this way asks this once, with its own name. Returns true if the call has to fail.
bool shouldFail(const char* call);

}
