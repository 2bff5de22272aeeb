#include "qvxcore/MemoryManager.h"

#include "qvxcore/paging/PageFile.h"

#include <mutex>

namespace QVXCore {

QVXMemoryManager& QVXMemoryManager::instance()
{
    struct Paging {
        QVXPageFile store;
        QVXNruStrategy strategy{store};
        QVXMemoryManager manager{strategy};
    };
    static Paging& paging = *new Paging; // never destroyed: static objects may hold proxies to the very end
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

QVXMemoryManager::tInfoHolder* QVXMemoryManager::_acquireInfoHolder()
{
    const std::lock_guard lock(mutex_);
    if (inUse_ > strategy_->high()) strategy_->pageOut(*this);
    tInfoHolder* record = free_;
    if (record)
        free_ = record->nextFree;
    else
        record = &records_.emplace_back();
    ++inUse_;
    return record;
}

void QVXMemoryManager::releaseInfoHolder(tInfoHolder* record)
{
    QVXMemoryManager& manager = instance();
    const std::lock_guard lock(manager.mutex_);
    *record = {.nextFree = manager.free_};
    manager.free_ = record;
    --manager.inUse_;
    if (manager.strategy_->low() > 2 * manager.inUse_) manager.strategy_->notifyLowUse(manager);
}

std::vector<QVXMemoryManager::tInfoHolder*> QVXMemoryManager::objects()
{
    std::vector<tInfoHolder*> all;
    all.reserve(inUse_);
    for (tInfoHolder& record : records_)
        if (record.holder) all.push_back(&record);
    return all;
}

}
