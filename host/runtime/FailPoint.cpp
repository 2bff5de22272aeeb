#include "host/runtime/FailPoint.h"
#include "host/runtime/The.h"

bool host::failsHere(const char* call)
{
    auto& failures = the<Failures>();
    return (failures.call.empty() || failures.call == call) && ++failures.calls == failures.at;
}
