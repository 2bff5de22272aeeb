#include "qvxcore/MemoryManager.h"

#include "qvxcore/Exception.h"
#include "qvxcore/paging/PageFile.h"

#include <algorithm>
#include <cassert>
#include <mutex>
#include <utility>

namespace QVXCore {

constinit thread_local QVXMemoryManager::tThread QVXMemoryManager::thread_{};

QVXMemoryManager& QVXMemoryManager::instance()
{
    struct Paging {
        QVXPageFile store;
        QVXNruStrategy strategy{store};
        QVXMemoryManager manager{strategy};
    };
    static Paging& paging = *new Paging; // never destroyed, because static objects may contain proxies
    return paging.manager;
}

QVXMemoryManager::QVXMemoryManager(QVXPagingStrategyBase& strategy)
{
    mutex_.init();
    strategy.setHigh(4094);
    strategy.setLow(409);
    setStrategy(strategy);
}

void QVXMemoryManager::setStrategy(QVXPagingStrategyBase& strategy)
{
    const std::lock_guard lock(mutex_);
    if (strategy_) strategy_->manager_ = nullptr;
    strategy_ = &strategy;
    strategy.manager_ = this;
    checkMarks();
}

void QVXMemoryManager::checkMarks()
{
    if (inUse_ > strategy_->high()) strategy_->pageOut(*this);
    if (strategy_->low() > 2 * inUse_) strategy_->notifyLowUse(*this);
}

std::uint32_t QVXMemoryManager::registerThread()
{
    struct Run {
        ~Run()
        {
            const std::lock_guard lock(instance().mutex_);
            instance().runningThreads_.erase(std::exchange(thread_.number, 0));
        }
    };
    thread_local const Run run;
    // Destructors of other thread-local objects may use proxies after `run` was destroyed. Then the thread needs a new
    // number, or other threads would page out the objects that it uses.
    if (thread_.number == 0) {
        runningThreads_.insert(++lastThread_);
        thread_.number = lastThread_;
    }
    return thread_.number;
}

QVXMemoryManager::tInfoHolder* QVXMemoryManager::_acquireInfoHolder(bool toRead)
{
    if (inUse_ > std::max(strategy_->high(), retryAbove_)) {
        try {
            strategy_->pageOut(*this);
        } catch (const QVXIOException&) {
            if (!toRead) throw;
        }
        // Objects of other threads are still in memory, and so are those that the store could not take. Don't try again
        // for each new object.
        retryAbove_ = inUse_ + strategy_->high() - strategy_->low();
    }
    tInfoHolder* record = free_;
    if (record)
        free_ = static_cast<tInfoHolder*>(record->object);
    else
        record = &records_.emplace_back();
    assert(!record->holder);
    ++inUse_;
    return record;
}

void QVXMemoryManager::releaseInfoHolder(tInfoHolder* record)
{
    assert(inUse_ > 0 && record->holder);
    *record = {.object = free_};
    free_ = record;
    if (--inUse_ <= strategy_->high()) retryAbove_ = 0;
    if (strategy_->low() > 2 * inUse_) strategy_->notifyLowUse(*this);
}

std::vector<QVXMemoryManager::tInfoHolder*> QVXMemoryManager::objects()
{
    std::vector<tInfoHolder*> all;
    all.reserve(inUse_);
    const std::uint32_t thread = registerThread();
    for (tInfoHolder& record : records_) {
        if (!record.holder) continue;
        std::atomic<std::uint32_t>& user = record.holder->user_;
        if (user != thread && !runningThreads_.contains(user)) {
            user = thread;
            record.stamp = 0; // older than all that this thread used itself
        }
        if (user == thread) all.push_back(&record);
    }
    return all;
}

}
