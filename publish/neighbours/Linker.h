// Finds what other modules offer by name.
#pragma once

#include "host/api/Runtime.h"

namespace publish {

inline ZqRxDynamicLinker& linker() { return *zqrxCast<ZqRxDynamicLinker>(zqrxSysRegistry()->at(u"DynamicLinker")); }

// Null when there is no such function. Its type is up to the caller.
template<class Function> Function* findFunction(ZqText service, ZqText name)
{
    return reinterpret_cast<Function*>(linker().symbol(service, name));
}

}
