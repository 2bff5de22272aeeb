#include "host/runtime/ReactorList.h"
#include "host/runtime/RxClass.h"

#include <algorithm>

namespace host {
namespace {

class Iterator : public ZqRxIterator {
public:
    explicit Iterator(std::shared_ptr<const ZqArray<ZqRxObject*>> reactors)
        : snapshot_(*reactors),
          reactors_(std::move(reactors))
    {
    }

    bool done() const override
    {
        while (index_ < snapshot_.size() &&
            std::find(reactors_->begin(), reactors_->end(), snapshot_[index_]) == reactors_->end())
            ++index_;
        return index_ == snapshot_.size();
    }
    void next() override { ++index_; }
    ZqRxObject* object() const override { return done() ? nullptr : snapshot_[index_]; }

private:
    ZqArray<ZqRxObject*> snapshot_;
    std::shared_ptr<const ZqArray<ZqRxObject*>> reactors_;
    mutable size_t index_ = 0;
};

}

void ReactorList::add(ZqRxObject* reactor)
{
    if (reactor && std::find(reactors_->begin(), reactors_->end(), reactor) == reactors_->end())
        reactors_->push_back(reactor);
}

void ReactorList::remove(ZqRxObject* reactor) { std::erase(*reactors_, reactor); }

std::unique_ptr<ZqRxIterator> ReactorList::newIterator() const { return std::make_unique<Iterator>(reactors_); }

}
