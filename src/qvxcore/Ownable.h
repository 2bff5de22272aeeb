// An object with one owner, which is responsible for deleting it, and any number of observers, which are notified when
// it is deleted.
#pragma once

#include "qvxcore/CoreMemory.h"

#include <memory>
#include <set>

namespace QVXCore {

class IQVXOwnable;

class QVXOwner {
public:
    virtual ~QVXOwner() = default;

    virtual void ownershipReleased(IQVXOwnable*) {}  // this is no longer the owner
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

// Every derived class must call _notifyDelete at the start of its destructor.
class QVXOwnable : public IQVXOwnable {
public:
    QVXOwnable() = default;
    QVXOwnable(const QVXOwnable&) = delete;
    QVXOwnable& operator=(const QVXOwnable&) = delete;

    // The previous owner is notified and becomes an observer.
    void own(QVXOwner* owner) override;
    // Returns false if `owner` is not the owner. The former owner becomes an observer, unless `forget` is set.
    bool disown(QVXOwner* owner, bool forget) override;
    QVXOwner* owner() const override { return owner_; }
    void observe(QVXOwner* observer) override;
    // Returns false for the owner, which has to call disown instead.
    bool unobserve(QVXOwner* observer) override;
    bool isKnownTo(const QVXOwner* holder) const; // whether the holder owns or observes it

protected:
    void _notifyDelete(); // notifies the observers, but not the owner

private:
    void observe(QVXOwner& observer);

    QVXOwner* owner_ = nullptr;
    std::unique_ptr<std::set<QVXOwner*>> observers_; // without the owner; null for most objects
};

}
