// Makes standard input a terminal, so that the host behaves as if a user were present. The input still comes from the
// test, through host::terminal().typed.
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
        grantpt(master_);
        unlockpt(master_);
        const int terminal = open(ptsname(master_), O_RDWR | O_NOCTTY | O_NONBLOCK); // so that reads never block
        EXPECT_EQ(dup2(terminal, STDIN_FILENO), STDIN_FILENO);
        close(terminal);
        host::terminal().readsInput = true;
    }
    ~AtTerminal()
    {
        host::terminal().readsInput = false;
        dup2(originalInput_, STDIN_FILENO);
        close(originalInput_);
        close(master_);
    }
    AtTerminal(const AtTerminal&) = delete;
    AtTerminal& operator=(const AtTerminal&) = delete;

private:
    const int originalInput_ = dup(STDIN_FILENO), master_ = posix_openpt(O_RDWR | O_NOCTTY);
};
