// Reads and sets variables in the form in which users write them.
#pragma once

#include "host/api/Editor.h"

#include <optional>

namespace host {

std::optional<ZqString> variableText(ZqText name); // std::nullopt if the variable cannot be read

// Both return false if there is no such variable or if it cannot have this value. setForThisRun does not save the
// value, so the next run of the host starts with the old one.
bool setVariableText(ZqText name, ZqText value);
bool setForThisRun(ZqText name, ZqText value);
ZqString variableErrorMessage(ZqText name, ZqText value); // why one of the two functions above failed

// Some variables are stored in drawings. This gives them the values that were set for this run. The file of the drawing
// keeps the old values.
void applyValuesOfThisRun(ZqDbDatabase& drawing);

ZqString variableNames();
ZqString valuesOf(ZqText name); // describes the possible values, such as "a whole number from 0 to 2"

}
