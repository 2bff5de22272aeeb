// The toolkit's one lock. std::lock_guard works with it.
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

// It exists from init to destroy. A thread that holds it may lock it again, and unlocks it as many times.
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
