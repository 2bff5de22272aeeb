// How the host asks the user. A question without an answer counts as a cancelled command, and lets the host end with
// status 1 if the answer was needed.
#pragma once

#include "host/api/Types.h"

#include <functional>
#include <optional>

namespace host {

inline constexpr ZqText anyText = u"Any text. Enter takes what stands in <>, Ctrl-C takes back the command.";

// The hint answers "?" where the command that runs has no help of its own.
std::optional<ZqString> askText(ZqText prompt, bool hidden = false, bool needed = true, ZqText hint = anyText);
std::optional<ZqString> askText(ZqText prompt, bool hidden, bool needed, const std::function<ZqString()>& hint);

// One of the keywords, spelled as in the list; empty: the user pressed Enter. Blanks divide the keywords. Typed are
// their capitals, or the whole word, which may be cut anywhere behind its last capital.
std::optional<ZqString> askKeyword(ZqText prompt, ZqText keywords, bool needed = true);

// Two corners, each typed as x,y; the ones given are the default if there is one. False: cancelled.
bool askWindow(bool hasDefault, double& x0, double& y0, double& x1, double& y1);

bool readNumbers(ZqText text, char16_t between, double& first, double& second); // false when they are no two numbers

}
