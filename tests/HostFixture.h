// A host inside a test program: with a folder of its own, answers that are fed to it, and all that it shows.
#pragma once

#include "TempFolder.h"
#include "host/api/host.h"
#include "host/editor/Commands.h"
#include "host/plot/AppServices.h"
#include "host/runtime/FailPoint.h"
#include "host/runtime/Terminal.h"
#include "host/runtime/The.h"
#include "qvxcore/Utf.h"

#include <gtest/gtest.h>

#include <initializer_list>

// Fonts are found with fontconfig, which keeps its pointers in a form that leak detection does not recognise.
extern "C" inline __attribute__((used)) const char* __lsan_default_suppressions() { return "leak:libfontconfig"; }

class HostFixture : public testing::Test {
protected:
    HostFixture()
    {
        setenv("ZQHOST_HOME", (folder / "home").c_str(), 1);
        host::terminal().record = &printed;
    }
    ~HostFixture() override
    {
        host::end();
        zqbgAllowBGPlot = false;
    }

    // The path of a file in the test's folder, as the host takes it.
    ZqString path(const std::string& name) const { return QVXCore::toUtf16(folder / name); }

    void answer(std::initializer_list<ZqText> lines)
    {
        for (const ZqText line : lines)
            host::terminal().typed.emplace_back(line);
    }

    // Types a command and the answers to its questions.
    void run(std::initializer_list<ZqText> lines)
    {
        answer(lines);
        host::commands().stopped = false;
        host::commands().runAll();
    }

    // Lets one of the calls that follow fail: the n-th of all that can, or of those with that name.
    void failAt(int n, const char* call = "") { host::the<host::Failures>() = {call, n, 0}; }
    int callsThatCanFail() const { return host::the<host::Failures>().calls; }

    // Modules are told this about plots in the background.
    host::BackgroundPlot& background() const { return host::the<host::BackgroundPlot>(); }

    const TempFolder folder;
    std::string printed;
};
