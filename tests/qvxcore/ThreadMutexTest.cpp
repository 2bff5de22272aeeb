#include "qvxcore/ThreadMutex.h"
#include "qvxcore/Exception.h"

#include <gtest/gtest.h>

#include <future>

using namespace QVXCore;

TEST(ThreadMutex, isReentrantForTheThreadThatHoldsIt)
{
    QVXThreadMutex mutex;
    EXPECT_THROW(mutex.lock(), QVXUnexpectedException);
    mutex.init();
    EXPECT_THROW(mutex.init(), QVXUnexpectedException);
    const auto anotherThreadCanLock = [&] {
        return std::async(std::launch::async, [&] {
            const bool got = mutex.trylock();
            if (got) mutex.unlock();
            return got;
        }).get();
    };
    mutex.lock();
    mutex.lock();
    mutex.unlock();
    EXPECT_FALSE(anotherThreadCanLock());
    mutex.unlock();
    EXPECT_TRUE(anotherThreadCanLock());
}
