// Where a service of the host may fail for reasons outside of it, a test can make it fail.
#pragma once

#include <string>

namespace host {

struct Failures {
    std::string call; // empty: any
    int at = 0;       // the number of the call that fails, from 1; 0: none
    int calls = 0;    // made so far
};

// To be asked once in each such call. True: fail now.
bool failsHere(const char* call);

}
