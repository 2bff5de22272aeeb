#include "qvxcore/Ownable.h"
#include "qvxcore/Pointer.h"

#include <gtest/gtest.h>

using namespace QVXCore;

namespace {

struct Thing : QVXOwnable {
    ~Thing() override { _notifyDelete(); }
};

struct Listener : QVXOwner {
    int released = 0, deleted = 0;
    QVXOwner* observerToRemove = nullptr; // stops observing when this listener is notified

    void ownershipReleased(IQVXOwnable*) override { ++released; }
    void ownedObjectDeleted(IQVXOwnable* thing) override
    {
        ++deleted;
        if (observerToRemove) thing->unobserve(observerToRemove);
    }
};

}

TEST(Ownable, notifiesObserversAndFormerOwnersOfItsDeletion)
{
    Listener first, second, watcher;
    {
        Thing thing;
        thing.own(&first);
        thing.own(&second);
        thing.own(&second);
        thing.observe(&watcher);
        EXPECT_EQ(thing.owner(), &second);
        EXPECT_EQ(first.released, 1);
        EXPECT_FALSE(thing.unobserve(&second));
        EXPECT_FALSE(thing.disown(&first, true));
    }
    EXPECT_EQ(first.deleted, 1);
    EXPECT_EQ(second.deleted, 0);
    EXPECT_EQ(watcher.deleted, 1);

    for (const bool forget : {false, true}) {
        Listener owner;
        {
            Thing thing;
            thing.own(&owner);
            EXPECT_TRUE(thing.disown(&owner, forget));
        }
        EXPECT_EQ(owner.released, 1);
        EXPECT_EQ(owner.deleted, forget ? 0 : 1);
    }
}

TEST(Ownable, canBeReleasedAndOwnedAgain)
{
    Listener owner;
    {
        Thing thing;
        thing.own(&owner);
        thing.own(nullptr);
        EXPECT_EQ(thing.owner(), nullptr);
        thing.own(&owner);
    }
    EXPECT_EQ(owner.released, 1);
    EXPECT_EQ(owner.deleted, 0);
}

TEST(Ownable, observersCanBeRemovedDuringANotification)
{
    Listener both[2];
    both[0].observerToRemove = &both[1];
    both[1].observerToRemove = &both[0];
    {
        Thing thing;
        thing.observe(&both[0]);
        thing.observe(&both[1]);
    }
    EXPECT_EQ(both[0].deleted + both[1].deleted, 1);
}

TEST(Pointer, deletesWhatItHolds)
{
    static int alive = 0;
    struct Counted {
        Counted() { ++alive; }
        ~Counted() { --alive; }
    };
    {
        QVXPointer<Counted> one(new Counted);
        const QVXPointer<Counted> array(new Counted[3], true), none;
        EXPECT_EQ(alive, 4);
        one = new Counted;
        EXPECT_EQ(alive, 4);
    }
    EXPECT_EQ(alive, 0);
}
