// Limits how many of the objects held by proxies (Proxy.h) are in memory at the same time. A thread only pages out
// objects that it was the last to use, or whose last user is a thread that has ended. So threads that work on different
// objects never disturb each other.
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
    // The part of a proxy that the manager and its strategy need to know.
    class tInfoHolderBase {
    public:
        virtual ~tInfoHolderBase() = default;
        virtual void save() = 0;   // stores the object if it was changed, and keeps it in memory
        virtual void unload() = 0; // stores the object if it was changed, and frees it

    protected:
        friend QVXMemoryManager;
        static constexpr std::uint32_t nobody = UINT32_MAX;

        std::atomic<std::uint32_t> user_ = nobody; // the thread that used the object last; nobody: not in memory
    };

    // Describes an object in memory. Records are reused.
    struct tInfoHolder {
        void* object = nullptr;            // in a free record: the next free record
        tInfoHolderBase* holder = nullptr; // null while the record is free
        std::uint64_t stamp = 0;           // time of the last use, as a count of that thread's accesses
        bool modified = false;
    };

    static QVXMemoryManager& instance();

    // For proxies, which must hold the lock. May page out other objects first. If the store cannot take them, this
    // throws unless `toRead` is set.
    tInfoHolder* _acquireInfoHolder(bool toRead);
    void releaseInfoHolder(tInfoHolder* record);
    std::uint32_t registerThread(); // returns the number of the calling thread

    static std::uint32_t thread() { return thread_.number; } // 0 before registerThread()
    static std::uint64_t nextStamp() { return ++thread_.stamp; }

    // The strategy must live until another one is set. While there are proxies, a new strategy must have the same store
    // as the old one, because paged-out objects are loaded from there.
    void setStrategy(QVXPagingStrategyBase& strategy);
    QVXPagingStrategyBase& strategy() const { return *strategy_; }
    QVXThreadMutex& mutex() { return mutex_; }

    std::size_t inUse() const { return inUse_; }
    std::vector<tInfoHolder*> objects(); // those in memory that the calling thread may page out

private:
    friend QVXPagingStrategyBase;
    explicit QVXMemoryManager(QVXPagingStrategyBase& strategy);
    void checkMarks();

    struct tThread {
        std::uint32_t number;
        std::uint64_t stamp;
    };
    static constinit thread_local tThread thread_;

    // Guards all members below and the strategy's store. It is also held while an object is loaded, paged out or taken
    // over by another thread.
    QVXThreadMutex mutex_;
    std::set<std::uint32_t> runningThreads_; // the numbers of all registered threads until they end
    std::uint32_t lastThread_ = 0;
    QVXPagingStrategyBase* strategy_ = nullptr;
    std::deque<tInfoHolder> records_;
    tInfoHolder* free_ = nullptr;
    std::size_t inUse_ = 0;
    // If paging out does not free enough, it is tried again only when more objects than this are in memory.
    std::size_t retryAbove_ = 0;
};

}
