// Reads variables of the host, or changes them until the end of a scope.
#pragma once

#include "host/api/Editor.h"
#include "qvxcore/Scope.h"

#include <optional>

namespace publish {

using QVXCore::ScopeExit;
using QVXCore::ValueOverride;

std::optional<int> intVariable(ZqText name); // std::nullopt if it is missing or not a number

enum AnswerSource { fromScript = 4, fromDialogScript = 16, fromProgram = 32 };

// Returns whether prompts are answered from one of the given sources, a combination of AnswerSource, rather than by the
// user. Also returns true if the host cannot tell.
bool promptsAreAnswered(int sources);

// Changes a host variable until the end of the scope. A variable that cannot be read is not changed.
class VariableOverride {
public:
    VariableOverride(ZqText name, const ZqValue& value);
    ~VariableOverride();
    VariableOverride(const VariableOverride&) = delete;
    VariableOverride& operator=(const VariableOverride&) = delete;

private:
    ZqString name_;
    std::optional<ZqValue> old_;
};

}
