#include "qvxcore/PagingStrategy.h"

#include "qvxcore/MemoryManager.h"

#include <algorithm>
#include <mutex>

namespace QVXCore {

void QVXPagingStrategyBase::setHigh(std::size_t objects) { setMarks(objects, std::min(low_, objects)); }
void QVXPagingStrategyBase::setLow(std::size_t objects) { setMarks(std::max(high_, objects), objects); }

void QVXPagingStrategyBase::setMarks(std::size_t high, std::size_t low)
{
    std::unique_lock<QVXThreadMutex> lock;
    if (manager_) lock = std::unique_lock(manager_->mutex());
    high_ = high;
    low_ = low;
    if (manager_) manager_->checkMarks();
}

void QVXNruStrategy::pageOut(QVXMemoryManager& manager)
{
    if (manager.inUse() <= high()) return;
    std::vector<QVXMemoryManager::tInfoHolder*> objects = manager.objects();
    if (objects.size() <= low()) return;
    std::ranges::sort(objects, {}, &QVXMemoryManager::tInfoHolder::stamp);
    objects.resize(objects.size() - low());

    // Nothing is freed before all is safe in the store.
    store().begin();
    try {
        for (auto* const object : objects)
            object->holder->save();
        store().commit();
    } catch (...) {
        store().rollback();
        throw;
    }
    for (auto* const object : objects) {
        object->modified = false;
        object->holder->unload();
    }
}

}
