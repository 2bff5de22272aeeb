// Helpers that restore something at the end of a scope, also when an exception leaves it.
#pragma once

#include <utility>

namespace QVXCore {

template<class Function> class ScopeExit {
public:
    explicit ScopeExit(Function function) : function_(std::move(function)) {}
    ~ScopeExit() { function_(); }
    ScopeExit(const ScopeExit&) = delete;
    ScopeExit& operator=(const ScopeExit&) = delete;

private:
    Function function_;
};

// Sets a variable to another value until the end of the scope.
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

}
