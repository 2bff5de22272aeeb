// Decides which objects leave memory when there are too many of them.
#pragma once

#include "qvxcore/PagingAdapter.h"

#include <cstddef>

namespace QVXCore {

class QVXMemoryManager;

// The manager calls it under its lock. The store must outlive the strategy.
class QVXPagingStrategyBase {
public:
    explicit QVXPagingStrategyBase(QVXPagingAdapter& store) : store_(store) {}
    virtual ~QVXPagingStrategyBase() = default;
    QVXPagingStrategyBase(const QVXPagingStrategyBase&) = delete;
    QVXPagingStrategyBase& operator=(const QVXPagingStrategyBase&) = delete;

    virtual void pageOut(QVXMemoryManager& manager) = 0;      // there are more than `high`
    virtual void notifyLowUse(QVXMemoryManager& manager) = 0; // there are less than half of `low`

    QVXPagingAdapter& store() const { return store_; }
    std::size_t high() const { return high_; }
    std::size_t low() const { return low_; }
    // Each moves the other along where it has to, so that low never lies above high.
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

// Above `high`, all but the `low` objects that were used last go to the store.
class QVXNruStrategy : public QVXPagingStrategyBase {
public:
    using QVXPagingStrategyBase::QVXPagingStrategyBase;

    void pageOut(QVXMemoryManager& manager) override;
    void notifyLowUse(QVXMemoryManager&) override {}
};

}
