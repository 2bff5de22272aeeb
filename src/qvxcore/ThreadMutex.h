// The toolkit's mutex. It works with std::lock_guard.
#pragma once

#include "qvxcore/CoreMemory.h"

#include <mutex>
#include <optional>

namespace QVXCore {

class QVXSynchronization {
public:
    virtual ~QVXSynchronization() = default;
    virtual void init() = 0;
    virtual void destroy() = 0;
    virtual void lock() = 0;
    virtual bool trylock() = 0;
    virtual void unlock() = 0;
};

// A recursive mutex: a thread may lock it several times, and must unlock it as often. It can only be used between init
// and destroy.
class QVXThreadMutex : public QVXSynchronization, public virtual QVXCoreMemory {
public:
    void init() override;
    void destroy() override { mutex_.reset(); }
    void lock() override;
    bool trylock() override;
    void unlock() override;

private:
    std::optional<std::recursive_mutex> mutex_;
};

}
