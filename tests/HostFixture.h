// Runs the CAD host inside a test program. Each test has a temporary folder, feeds the host's input, and can check
// everything that the host printed.
#pragma once

#include "TempFolder.h"
#include "host/api/host.h"
#include "host/editor/Commands.h"
#include "host/plot/AppServices.h"
#include "host/runtime/FailPoint.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/Terminal.h"
#include "qvxcore/Utf.h"

#include <gtest/gtest.h>

#include <initializer_list>

// Fontconfig stores its pointers in a form that the leak checker does not recognise, so it would report false leaks.
// For programs that tests start, ctest sets the same suppression with tests/leaks.supp.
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

    // The path of a file in the test's folder, in the host's string type.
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

    // Makes one of the following calls fail: the n-th call that has a fail point, or the n-th with this name. With 0,
    // no call fails, but callsThatCanFail() counts them.
    void failAt(int n, const char* call = "") { host::singleton<host::Failures>() = {call, n, 0}; }
    int callsThatCanFail() const { return host::singleton<host::Failures>().calls; }

    // What the host tells modules about plots in the background.
    host::BackgroundPlot& background() const { return host::singleton<host::BackgroundPlot>(); }

    const TempFolder folder;
    std::string printed;
};
