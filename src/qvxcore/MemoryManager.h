// Bounds how many of the objects behind proxies (Proxy.h) are in memory at once.
#pragma once

#include "qvxcore/PagingStrategy.h"
#include "qvxcore/ThreadMutex.h"

#include <cstddef>
#include <cstdint>
#include <deque>
#include <vector>

namespace QVXCore {

class QVXMemoryManager : public QVXCoreMemory {
public:
    // A proxy, as the strategy sees it.
    class tInfoHolderBase {
    public:
        virtual ~tInfoHolderBase() = default;
        virtual void save() = 0;   // stores the object if it was changed, and keeps it in memory
        virtual void unload() = 0; // stores the object if it was changed, and frees it
    };

    // An object in memory. The records are made in blocks and used again.
    struct tInfoHolder {
        void* object = nullptr;
        tInfoHolderBase* holder = nullptr; // null while the record is free
        std::uint64_t stamp = 0;           // grows with every access to any object
        bool modified = false;
        tInfoHolder* nextFree = nullptr;
    };

    static QVXMemoryManager& instance();

    tInfoHolder* _acquireInfoHolder(); // may page out other objects first
    static void releaseInfoHolder(tInfoHolder* record);
    static std::uint64_t nextStamp() { return ++stamp_; }

    void setStrategy(QVXPagingStrategyBase& strategy); // which has to stay until another one is set
    QVXPagingStrategyBase& strategy() const { return *strategy_; }
    QVXThreadMutex& mutex() { return mutex_; }

    std::size_t inUse() const { return inUse_; }
    std::vector<tInfoHolder*> objects(); // all that are in memory

private:
    friend QVXPagingStrategyBase;
    explicit QVXMemoryManager(QVXPagingStrategyBase& strategy);
    void checkMarks();

    static inline std::uint64_t stamp_ = 0;
    QVXThreadMutex mutex_; // guards all below, and the strategy's store
    QVXPagingStrategyBase* strategy_ = nullptr;
    std::deque<tInfoHolder> records_;
    tInfoHolder* free_ = nullptr;
    std::size_t inUse_ = 0;
};

}
