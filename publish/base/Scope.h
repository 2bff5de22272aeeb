// Puts things back at the end of a scope, whatever way leads out of it.
#pragma once

#include "host/api/Editor.h"

#include <optional>
#include <utility>

namespace publish {

template<class Function> class AtExit {
public:
    explicit AtExit(Function function) : function_(std::move(function)) {}
    ~AtExit() { function_(); }
    AtExit(const AtExit&) = delete;
    AtExit& operator=(const AtExit&) = delete;

private:
    Function function_;
};

// Gives a value of the host's another one until the end of the scope.
template<class T> class ValueOverride {
public:
    ValueOverride(T& value, T now) : value_(value), old_(std::exchange(value, std::move(now))) {}
    ~ValueOverride() { value_ = std::move(old_); }
    ValueOverride(const ValueOverride&) = delete;
    ValueOverride& operator=(const ValueOverride&) = delete;

private:
    T& value_;
    T old_;
};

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
