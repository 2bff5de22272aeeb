// Bounds how many of the objects behind proxies (Proxy.h) are in memory at once. A thread pages out only what no other
// running thread has used since, so that threads with objects of their own never disturb each other.
#pragma once

#include "qvxcore/PagingStrategy.h"
#include "qvxcore/ThreadMutex.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <set>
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

    protected:
        friend QVXMemoryManager;
        static constexpr std::uint32_t nobody = UINT32_MAX;

        std::atomic<std::uint32_t> user_ = nobody; // the thread that used the object last, while it is in memory
    };

    // An object in memory. The records are made in blocks and used again.
    struct tInfoHolder {
        void* object = nullptr;            // in a free record, the next free one
        tInfoHolderBase* holder = nullptr; // null while the record is free
        std::uint64_t stamp = 0;           // grows with every access of the thread to any object
        bool modified = false;
    };

    static QVXMemoryManager& instance();

    // For proxies, which hold the lock. May page out other objects first; when the store has no room for them, only
    // reading goes on.
    tInfoHolder* _acquireInfoHolder(bool toRead);
    void releaseInfoHolder(tInfoHolder* record);
    std::uint32_t enterThread(); // returns its number

    static std::uint32_t thread() { return thread_.number; } // 0 before it enters
    static std::uint64_t nextStamp() { return ++thread_.stamp; }

    // The strategy has to stay until another one is set. Objects are sought in its store, so while there are any, that has
    // to be the store of the one before.
    void setStrategy(QVXPagingStrategyBase& strategy);
    QVXPagingStrategyBase& strategy() const { return *strategy_; }
    QVXThreadMutex& mutex() { return mutex_; }

    std::size_t inUse() const { return inUse_; }
    std::vector<tInfoHolder*> objects(); // all in memory that the calling thread may page out

private:
    friend QVXPagingStrategyBase;
    explicit QVXMemoryManager(QVXPagingStrategyBase& strategy);
    void checkMarks();

    struct tThread {
        std::uint32_t number;
        std::uint64_t stamp;
    };
    static inline constinit thread_local tThread thread_{};

    QVXThreadMutex mutex_; // guards all below, the strategy's store, and objects that come, go or change their thread
    std::set<std::uint32_t> running_; // threads
    std::uint32_t lastThread_ = 0;
    QVXPagingStrategyBase* strategy_ = nullptr;
    std::deque<tInfoHolder> records_;
    tInfoHolder* free_ = nullptr;
    std::size_t inUse_ = 0;
    std::size_t tolerated_ = 0; // paging out left as many that it is not tried again before there are more than these
};

}
