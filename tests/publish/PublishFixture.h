// Runs the host with the publishing module. The module is linked into the test program, so tests can also call its
// internal functions.
#pragma once

#include "HostFixture.h"

class PublishFixture : public HostFixture {
protected:
    PublishFixture() { zqrxEntryPoint(1, nullptr); }
    ~PublishFixture() override { zqrxEntryPoint(2, nullptr); }
};
