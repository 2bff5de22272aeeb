#include "host/runtime/FailPoint.h"
#include "host/runtime/Singleton.h"

bool host::shouldFail(const char* call)
{
    auto& failures = singleton<Failures>();
    return (failures.call.empty() || failures.call == call) && ++failures.calls == failures.at;
}
