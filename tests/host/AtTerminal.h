// Puts a terminal in the place of the standard input, as if a person sat there, who types nothing but what a test feeds
// to the host.
#pragma once

#include "host/runtime/Terminal.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fcntl.h>
#include <unistd.h>

class AtTerminal {
public:
    AtTerminal()
    {
        grantpt(person_);
        unlockpt(person_);
        const int terminal = open(ptsname(person_), O_RDWR | O_NOCTTY | O_NONBLOCK); // never waits
        EXPECT_EQ(dup2(terminal, STDIN_FILENO), STDIN_FILENO);
        close(terminal);
        host::terminal().readsInput = true;
    }
    ~AtTerminal()
    {
        host::terminal().readsInput = false;
        dup2(before_, STDIN_FILENO);
        close(before_);
        close(person_);
    }
    AtTerminal(const AtTerminal&) = delete;
    AtTerminal& operator=(const AtTerminal&) = delete;

private:
    const int before_ = dup(STDIN_FILENO), person_ = posix_openpt(O_RDWR | O_NOCTTY);
};
