#include "publish/base/Scope.h"

namespace publish {

std::optional<int> intVariable(ZqText name)
{
    ZqValue value;
    if (zqedGetVar(name, value) != zqNormal) return std::nullopt;
    return std::visit(
        [](const auto& known) -> std::optional<int> {
            if constexpr (std::is_arithmetic_v<std::decay_t<decltype(known)>>)
                return int(known);
            else
                return std::nullopt;
        },
        value);
}

bool promptsAreAnswered(int sources) { return (intVariable(u"CMDACTIVE").value_or(-1) & sources) != 0; }

VariableOverride::VariableOverride(ZqText name, const ZqValue& value) : name_(name)
{
    ZqValue old;
    if (zqedGetVar(name, old) == zqNormal && zqedSetVar(name, value) == zqNormal) old_ = old;
}

VariableOverride::~VariableOverride()
{
    if (old_) zqedSetVar(name_, *old_);
}

}
