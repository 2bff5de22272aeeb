// The implementation of the host's dictionaries.
#pragma once

#include "host/api/Runtime.h"

#include <map>

namespace host {

class Dictionary : public ZqRxDictionary {
public:
    ZqRxObject* at(ZqText name) const override;
    std::unique_ptr<ZqRxObject> remove(ZqText name) override;

    // Replaces an object that has the same name.
    template<class T> T* add(ZqText name, std::unique_ptr<T> object)
    {
        T* const added = object.get();
        objects_[ZqString(name)] = std::move(object);
        return added;
    }

protected:
    std::map<ZqString, std::unique_ptr<ZqRxObject>, std::less<>> objects_;
};

}
