// A host with the publishing module, whose insides the test can call as well.
#pragma once

#include "HostFixture.h"

class PublishFixture : public HostFixture {
protected:
    PublishFixture() { zqrxEntryPoint(1, nullptr); }
    ~PublishFixture() override { zqrxEntryPoint(2, nullptr); }
};
