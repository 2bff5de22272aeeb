// The texts that users see, by number.
#pragma once

#include "host/api/PlotTexts.h"
#include "host/api/Resources.h"

#include <optional>

namespace publish {

ZqModule textLibrary(); // null when there is none

ZqString text(unsigned id);
ZqString text(unsigned id, ZqText value); // the value in the place of the text's placeholder

void print(unsigned id);
void print(unsigned id, ZqText value);

// Both tell why a command does nothing, and let it fail. They answer false.
bool refuse(unsigned reason, ZqText value = {});
bool refuseInBox(unsigned reason, unsigned caption = zqMsg::publishingCaption);

bool askAgain(unsigned reason, ZqText value = {}); // as zqedAskAgain

// One of the keywords in the text with that number. Empty: the user typed Enter. None: cancelled.
std::optional<ZqString> askKeyword(ZqText question, unsigned keywords);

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
