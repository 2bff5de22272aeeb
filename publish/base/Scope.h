// Changes that the module makes in the host until the end of a scope, and who answers questions.
#pragma once

#include "host/api/Editor.h"
#include "qvxcore/Scope.h"

#include <optional>

namespace publish {

using QVXCore::AtExit;
using QVXCore::ValueOverride;

std::optional<int> intVariable(ZqText name); // none when it cannot be read as a number

// Whether the answers to questions come from one of these places. When nobody knows, they do.
enum AnswerPlace { fromScript = 4, fromDialogScript = 16, fromProgram = 32 };
bool answersCome(int places);

// Gives a variable of the host another value until the end of the scope. One that cannot be read stays as it is.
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
