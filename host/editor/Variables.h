// Variables the way users write them.
#pragma once

#include "host/api/Editor.h"

#include <optional>

namespace host {

std::optional<ZqString> variableText(ZqText name); // none when it cannot be read
bool setVariableText(ZqText name, ZqText value);   // false when there is none, or it cannot take that

}
