// Finds functions of other modules by name, and calls them safely.
#pragma once

#include "host/api/Editor.h"
#include "qvxcore/Utf.h"

#include <exception>
#include <optional>

namespace publish {

inline ZqRxDynamicLinker& linker() { return *zqrxCast<ZqRxDynamicLinker>(zqrxSysRegistry()->at(u"DynamicLinker")); }

// Returns null if there is no such function. The caller must specify its right type; it is not checked.
template<class Function> Function* findFunction(ZqText service, ZqText name)
{
    return reinterpret_cast<Function*>(linker().symbol(service, name));
}

// Calls a function that may throw anything, such as one of another module. Returns why it threw, or std::nullopt if it
// did not.
template<class Call> std::optional<ZqString> failureOf(const Call& call)
{
    try {
        call();
        return std::nullopt;
    } catch (const std::exception& error) {
        return QVXCore::toUtf16(error.what());
    } catch (...) {
        return u"unknown reason";
    }
}

// Calls a function of another module in a destructor, which must not throw. Exceptions make the command fail instead.
template<class Call> void callAtEnd(const Call& call)
{
    const auto failure = failureOf(call);
    if (!failure) return;
    zqutPrintf(u"A module failed: " + *failure + u'\n');
    zqedFailCommand();
}

}
