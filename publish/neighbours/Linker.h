// Finds what other modules offer by name.
#pragma once

#include "host/api/Editor.h"
#include "qvxcore/Utf.h"

#include <exception>

namespace publish {

inline ZqRxDynamicLinker& linker() { return *zqrxCast<ZqRxDynamicLinker>(zqrxSysRegistry()->at(u"DynamicLinker")); }

// Null when there is no such function. Its type is up to the caller.
template<class Function> Function* findFunction(ZqText service, ZqText name)
{
    return reinterpret_cast<Function*>(linker().symbol(service, name));
}

// For calls of other modules at the end of a scope, where nothing may be thrown. The command fails instead.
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
