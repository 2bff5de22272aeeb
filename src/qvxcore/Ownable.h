// An object with one owner, who is responsible for deleting it, and any number of observers, who hear when it goes.
#pragma once

#include "qvxcore/CoreMemory.h"

#include <memory>
#include <set>

namespace QVXCore {

class IQVXOwnable;

class QVXOwner {
public:
    virtual ~QVXOwner() = default;

    virtual void ownershipReleased(IQVXOwnable*) {}  // it has another owner now, or none
    virtual void ownedObjectDeleted(IQVXOwnable*) {} // an observed object is being deleted
};

class IQVXOwnable {
public:
    virtual void own(QVXOwner* owner) = 0;
    virtual bool disown(QVXOwner* owner, bool forget) = 0;
    virtual QVXOwner* owner() const = 0;
    virtual void observe(QVXOwner* observer) = 0;
    virtual bool unobserve(QVXOwner* observer) = 0;
    virtual ~IQVXOwnable() = default;
};

// Every class that derives from this one calls _notifyDelete first in its destructor.
class QVXOwnable : public IQVXOwnable {
public:
    QVXOwnable() = default;
    QVXOwnable(const QVXOwnable&) = delete;
    QVXOwnable& operator=(const QVXOwnable&) = delete;

    // The owner before is told, and goes on observing.
    void own(QVXOwner* owner) override;
    // False for anybody but the owner, who goes on observing unless told to forget.
    bool disown(QVXOwner* owner, bool forget) override;
    QVXOwner* owner() const override { return owner_; }
    void observe(QVXOwner* observer) override;
    // False for the owner, who always observes.
    bool unobserve(QVXOwner* observer) override;
    bool isKnownTo(const QVXOwner* holder) const; // whether the holder owns or observes it

protected:
    void _notifyDelete(); // tells every observer but the owner

private:
    void observe(QVXOwner& observer);

    QVXOwner* owner_ = nullptr;
    std::unique_ptr<std::set<QVXOwner*>> observers_; // but the owner; most objects never have any
};

}
