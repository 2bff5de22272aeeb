// Questions to the user. If the input ends or the user presses Ctrl-C, there is no answer. The current command then
// fails, unless it did not need the answer.
#pragma once

#include "host/api/Types.h"

#include <functional>
#include <optional>

namespace host {

inline constexpr ZqText anyText = u"Any text. Enter accepts what is offered in <>, and Ctrl-C cancels the command.";

// The hint is shown when the user answers "?", unless the current command has help of its own.
std::optional<ZqString> askText(ZqText prompt, bool hidden = false, bool needed = true, ZqText hint = anyText);
std::optional<ZqString> askText(ZqText prompt, bool hidden, bool needed, const std::function<ZqString()>& hint);

// Returns one of the keywords, spelled as in the list, or an empty text if the user has just pressed Enter. The
// keywords are separated by blanks. It is enough to type the capitals of a keyword, or its beginning up to the last
// capital. Letter case does not matter.
std::optional<ZqString> askKeyword(ZqText prompt, ZqText keywords, bool needed = true);

// Asks for two corners, each in the form x,y. With hasDefault, the given ones are the default. Returns false if the
// user cancels.
bool askWindow(bool hasDefault, double& x0, double& y0, double& x1, double& y1);

// Reads two numbers with the given character between them. Returns false if the text is anything else.
bool readNumbers(ZqText text, char16_t between, double& first, double& second);

}
