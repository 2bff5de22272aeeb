#include "host/runtime/ReactorList.h"
#include "host/runtime/RxClass.h"

#include <algorithm>

namespace host {
namespace {

class Walk : public ZqRxIterator {
public:
    explicit Walk(std::shared_ptr<const ZqArray<ZqRxObject*>> reactors)
        : now_(*reactors),
          reactors_(std::move(reactors))
    {
    }

    bool done() const override
    {
        while (at_ < now_.size() && std::find(reactors_->begin(), reactors_->end(), now_[at_]) == reactors_->end())
            ++at_;
        return at_ == now_.size();
    }
    void next() override { ++at_; }
    ZqRxObject* object() const override { return done() ? nullptr : now_[at_]; }

private:
    ZqArray<ZqRxObject*> now_;
    std::shared_ptr<const ZqArray<ZqRxObject*>> reactors_;
    mutable size_t at_ = 0;
};

}

void ReactorList::add(ZqRxObject* reactor)
{
    if (reactor && std::find(reactors_->begin(), reactors_->end(), reactor) == reactors_->end())
        reactors_->push_back(reactor);
}

void ReactorList::remove(ZqRxObject* reactor) { std::erase(*reactors_, reactor); }

std::unique_ptr<ZqRxIterator> ReactorList::newIterator() const { return std::make_unique<Walk>(reactors_); }

}
