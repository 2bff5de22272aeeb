// Variables the way users write them.
#pragma once

#include "host/api/Editor.h"

#include <optional>

namespace host {

std::optional<ZqString> variableText(ZqText name); // none when it cannot be read
// False when there is none, or it cannot take that.
bool setVariableText(ZqText name, ZqText value);
bool setForThisRun(ZqText name, ZqText value);   // later ones find the value that was kept before
ZqString whyNotSet(ZqText name, ZqText value);   // to tell the user
void applyThisRunsValues(ZqDbDatabase& drawing); // for the drawing's own variables; its file keeps their old values
ZqString variableNames();
ZqString valuesOf(ZqText name); // "a whole number from 0 to 2"

}
