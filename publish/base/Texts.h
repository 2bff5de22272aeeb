// The messages for the user. Their numbers are in host/api/PlotTexts.h.
#pragma once

#include "host/api/PlotTexts.h"
#include "host/api/Resources.h"
#include "qvxcore/Utf.h"

#include <concepts>
#include <optional>
#include <string>

namespace publish {

ZqModule textLibrary(); // holds the messages; null if it cannot be loaded

ZqString text(unsigned id);
ZqString text(unsigned id, ZqText value); // replaces the placeholder in the message with the value

ZqString numberText(std::integral auto number) { return QVXCore::toUtf16(std::to_string(number)); }

void print(unsigned id);
void print(unsigned id, ZqText value);

// Tell the user why a command cannot run, and make it fail. They always return false, so that callers can return that.
bool refuse(unsigned reason, ZqText value = {});
bool refuseInMessageBox(unsigned reason, unsigned caption = zqMsg::publishingCaption);

bool askAgain(unsigned reason, ZqText value = {}); // see zqedAskAgain

// Asks for one of the keywords that the message `keywords` lists. Returns an empty text if the user only pressed Enter,
// and std::nullopt if the user cancelled.
std::optional<ZqString> askKeyword(ZqText question, unsigned keywords);

// Makes the message library the host's current resource library until the end of the scope.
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
