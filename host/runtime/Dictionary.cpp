#include "host/runtime/Dictionary.h"

namespace host {

ZqRxObject* Dictionary::at(ZqText name) const
{
    const auto found = objects_.find(name);
    return found == objects_.end() ? nullptr : found->second.get();
}

std::unique_ptr<ZqRxObject> Dictionary::remove(ZqText name)
{
    const auto found = objects_.find(name);
    if (found == objects_.end()) return nullptr;
    auto removed = std::move(found->second);
    objects_.erase(found);
    return removed;
}

}
