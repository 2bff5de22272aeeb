// The implementation of reactor lists, for modules and for the host itself.
#pragma once

#include "host/api/Runtime.h"

namespace host {

class ReactorList : public ZqRxReactorList {
public:
    void add(ZqRxObject* reactor) override;
    void remove(ZqRxObject* reactor) override;
    int count() const override { return int(reactors_->size()); }
    std::unique_ptr<ZqRxIterator> newIterator() const override;

    // Calls the function with each reactor as a T&. The list must contain nothing but objects of this class.
    template<class T, class Function> void notify(const Function& function) const
    {
        for (const auto walk = newIterator(); !walk->done(); walk->next())
            function(static_cast<T&>(*walk->object()));
    }

private:
    using Reactors = ZqArray<ZqRxObject*>;
    std::shared_ptr<Reactors> reactors_ = std::make_shared<Reactors>(); // shared with iterators, which may outlive this
};

}
