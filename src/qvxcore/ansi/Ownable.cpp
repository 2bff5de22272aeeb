#include "qvxcore/Ownable.h"

#include <utility>

namespace QVXCore {

void QVXOwnable::own(QVXOwner* owner)
{
    if (owner == owner_) return;
    if (owner_) observe(*owner_);
    if (observers_) observers_->erase(owner);
    if (QVXOwner* const before = std::exchange(owner_, owner)) before->ownershipReleased(this);
}

bool QVXOwnable::disown(QVXOwner* owner, bool forget)
{
    if (!owner_ || owner != owner_) return false;
    if (!forget) observe(*owner);
    owner_ = nullptr;
    owner->ownershipReleased(this);
    return true;
}

void QVXOwnable::observe(QVXOwner& observer)
{
    if (!observers_) observers_ = std::make_unique<std::set<QVXOwner*>>();
    observers_->insert(&observer);
}

void QVXOwnable::observe(QVXOwner* observer)
{
    if (observer != owner_) observe(*observer);
}

bool QVXOwnable::unobserve(QVXOwner* observer)
{
    if (observer == owner_) return false;
    if (observers_) observers_->erase(observer);
    return true;
}

bool QVXOwnable::isKnownTo(const QVXOwner* holder) const
{
    return holder == owner_ || (observers_ && observers_->contains(const_cast<QVXOwner*>(holder)));
}

void QVXOwnable::_notifyDelete()
{
    // A notified observer may remove itself or others from the set. So each one is taken out before its call.
    while (observers_ && !observers_->empty())
        observers_->extract(observers_->begin()).value()->ownedObjectDeleted(this);
}

}
