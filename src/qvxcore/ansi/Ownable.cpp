#include "qvxcore/Ownable.h"

#include <utility>

namespace QVXCore {

void QVXOwnable::own(QVXOwner* owner)
{
    if (owner == owner_) return;
    if (owner) observers_.insert(owner);
    if (QVXOwner* const before = std::exchange(owner_, owner)) before->ownershipReleased(this);
}

bool QVXOwnable::disown(QVXOwner* owner, bool forget)
{
    if (!owner_ || owner != owner_) return false;
    if (forget) observers_.erase(owner);
    owner_ = nullptr;
    owner->ownershipReleased(this);
    return true;
}

void QVXOwnable::observe(QVXOwner* observer) { observers_.insert(observer); }

bool QVXOwnable::unobserve(QVXOwner* observer)
{
    if (observer == owner_) return false;
    observers_.erase(observer);
    return true;
}

void QVXOwnable::_notifyDelete()
{
    // Who is told may stop observing, and make others stop: so each is taken out before its call.
    while (!observers_.empty()) {
        QVXOwner* const observer = observers_.extract(observers_.begin()).value();
        if (observer != owner_) observer->ownedObjectDeleted(this);
    }
}

}
