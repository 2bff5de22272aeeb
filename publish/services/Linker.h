// Finds functions of other modules by name, and calls them safely.
#pragma once

#include "host/api/Editor.h"
#include "qvxcore/Utf.h"

#include <exception>

namespace publish {

inline ZqRxDynamicLinker& linker() { return *zqrxCast<ZqRxDynamicLinker>(zqrxSysRegistry()->at(u"DynamicLinker")); }

// Returns null if there is no such function. The caller must specify its right type; it is not checked.
template<class Function> Function* findFunction(ZqText service, ZqText name)
{
    return reinterpret_cast<Function*>(linker().symbol(service, name));
}

// Calls a function of another module in a destructor, which must not throw. Exceptions make the command fail instead.
template<class Call> void callAtEnd(const Call& call)
{
    const auto fail = [](const ZqString& reason) {
        zqutPrintf(u"A module failed" + reason + u'\n');
        zqedFailCommand();
    };
    try {
        call();
    } catch (const std::exception& error) {
        fail(u": " + QVXCore::toUtf16(error.what()));
    } catch (...) {
        fail({});
    }
}

}
