#include "qvxcore/BufferInputStream.h"
#include "qvxcore/Exception.h"
#include "qvxcore/Ownable.h"
#include "qvxcore/ThreadMutex.h"
#include "qvxcore/Throw.h"
#include "qvxcore/ZipFileDescriptor.h"

#include <gtest/gtest.h>

#include <future>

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

TEST(ThreadMutex, isReentrantForTheThreadThatHoldsIt)
{
    QVXThreadMutex mutex;
    EXPECT_THROW(mutex.lock(), QVXUnexpectedException);
    mutex.init();
    EXPECT_THROW(mutex.init(), QVXUnexpectedException);
    const auto another = [&] {
        return std::async(std::launch::async, [&] {
            const bool got = mutex.trylock();
            if (got) mutex.unlock();
            return got;
        }).get();
    };
    mutex.lock();
    mutex.lock();
    mutex.unlock();
    EXPECT_FALSE(another());
    mutex.unlock();
    EXPECT_TRUE(another());
}

TEST(Exception, saysWhatFailedAndWhere)
{
    try {
        QVXThreadMutex().unlock();
        FAIL();
    } catch (const QVXException& e) {
        EXPECT_EQ(std::u16string_view(e.className()), u"QVXUnexpectedException");
        EXPECT_EQ(std::u16string_view(e.message()), u"Mutex not initialized");
        EXPECT_STREQ(e.function(), "QVXCore::QVXThreadMutex::unlock");
        EXPECT_EQ(std::u16string_view(e.file()), u"src/qvxcore/ansi/ThreadMutex.cpp");
        EXPECT_GT(e.line(), 0u);
        const std::exception& forAnyone = e;
        EXPECT_STREQ(forAnyone.what(), "Mutex not initialized");
    }
    try {
        QVXBufferInputStream damaged("PK\5\6", 4);
        QVXZipFileDescriptor(&damaged).open();
        FAIL();
    } catch (const QVXInvalidTypeException& e) { // although a helper function threw it
        EXPECT_STREQ(e.function(), "QVXCore::QVXZipFileDescriptor::openIndexed");
    }
    try {
        QVX_THROW(QVXZlibDataException, std::u16string(600, u'x'));
    } catch (const QVXIOException& e) {
        EXPECT_EQ(std::u16string_view(e.message()), std::u16string(511, u'x'));
    }
}
