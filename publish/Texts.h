// The texts that users see, by number.
#pragma once

#include "host/api/Resources.h"

namespace publish {

ZqModule textLibrary(); // null when there is none

ZqString text(unsigned id);
ZqString text(unsigned id, ZqText value); // the value in the place of the text's placeholder

void print(unsigned id);
void print(unsigned id, ZqText value);

// Makes the module's texts the current ones until the end of the scope.
class TemporaryResourceOverride {
public:
    TemporaryResourceOverride();
    ~TemporaryResourceOverride();
    TemporaryResourceOverride(const TemporaryResourceOverride&) = delete;
    TemporaryResourceOverride& operator=(const TemporaryResourceOverride&) = delete;

private:
    ZqModule old_;
};

}
