// The reactor lists that modules get, and those of the host itself.
#pragma once

#include "host/api/Runtime.h"

namespace host {

class ReactorList : public ZqRxReactorList {
public:
    void add(ZqRxObject* reactor) override;
    void remove(ZqRxObject* reactor) override;
    int count() const override { return int(reactors_->size()); }
    std::unique_ptr<ZqRxIterator> newIterator() const override;

    // Calls the function with each reactor, as a T&. The list holds nothing else.
    template<class T, class Function> void notify(const Function& function) const
    {
        for (const auto walk = newIterator(); !walk->done(); walk->next())
            function(static_cast<T&>(*walk->object()));
    }

private:
    using Reactors = ZqArray<ZqRxObject*>;
    std::shared_ptr<Reactors> reactors_ = std::make_shared<Reactors>(); // a walk may outlive its list
};

}
