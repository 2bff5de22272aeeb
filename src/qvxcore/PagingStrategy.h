// Decides which objects leave memory when there are too many of them.
#pragma once

#include "qvxcore/PagingAdapter.h"

#include <cstddef>

namespace QVXCore {

class QVXMemoryManager;

// The memory manager holds its lock while it calls the strategy. The store must outlive the strategy.
class QVXPagingStrategyBase {
public:
    explicit QVXPagingStrategyBase(QVXPagingAdapter& store) : store_(store) {}
    virtual ~QVXPagingStrategyBase() = default;
    QVXPagingStrategyBase(const QVXPagingStrategyBase&) = delete;
    QVXPagingStrategyBase& operator=(const QVXPagingStrategyBase&) = delete;

    virtual void pageOut(QVXMemoryManager& manager) = 0;      // called when there are more than `high` objects
    virtual void notifyLowUse(QVXMemoryManager& manager) = 0; // called when there are fewer than half of `low`

    QVXPagingAdapter& store() const { return store_; }
    std::size_t high() const { return high_; }
    std::size_t low() const { return low_; }
    // Setting one limit also moves the other if necessary, so that `low` never exceeds `high`.
    void setHigh(std::size_t objects);
    void setLow(std::size_t objects);

private:
    friend QVXMemoryManager;
    void setMarks(std::size_t high, std::size_t low);

    QVXPagingAdapter& store_;
    QVXMemoryManager* manager_ = nullptr;
    std::size_t high_ = 10240;
    std::size_t low_ = 5120;
};

// If there are more than `high` objects, pages out those that the calling thread may page out, except for the `low`
// most recently used ones.
class QVXNruStrategy : public QVXPagingStrategyBase {
public:
    using QVXPagingStrategyBase::QVXPagingStrategyBase;

    void pageOut(QVXMemoryManager& manager) override;
    void notifyLowUse(QVXMemoryManager&) override {}
};

}
