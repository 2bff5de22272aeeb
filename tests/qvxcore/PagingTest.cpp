#include "qvxcore/Proxy.h"
#include "qvxcore/paging/PageFile.h"

#include "MessageOf.h"
#include "TempFolder.h"
#include "WriteLimit.h"

#include <gtest/gtest.h>

#include <atomic>
#include <barrier>
#include <cstring>
#include <thread>
#include <utility>

using namespace QVXCore;

namespace {

struct Number {
    static inline std::atomic<int> alive = 0;
    static inline int saved = 0;

    int value = 0;

    Number() { ++alive; }
    Number(const Number& other) : value(other.value) { ++alive; }
    ~Number() { --alive; }
};

struct Archive {
    static std::uint32_t save(QVXOutputAdapter& store, const Number& number, std::uint32_t key)
    {
        ++Number::saved;
        std::vector<std::byte> bytes(sizeof number.value);
        std::memcpy(bytes.data(), &number.value, bytes.size());
        return store.save(bytes, key);
    }
    static void load(QVXInputAdapter& store, std::uint32_t key, Number& number)
    {
        std::vector<std::byte> bytes;
        store.load(key, bytes);
        ASSERT_EQ(bytes.size(), sizeof number.value);
        std::memcpy(&number.value, bytes.data(), bytes.size());
    }
};

using Proxy = QVXProxy<Number, Archive>;

int valueOf(const Proxy& proxy) { return proxy->value; }

}

TEST(Proxy, onlyTheObjectsUsedLastStayInMemory)
{
    std::vector<Proxy> proxies(4096);
    for (int i = 0; i < 4095; ++i)
        proxies[i]->value = i;
    EXPECT_EQ(Number::alive, 4095);
    EXPECT_EQ(valueOf(proxies[0]), 0);
    proxies[4095]->value = 4095; // one more than the limit, so only a tenth stays in memory
    EXPECT_EQ(Number::alive, 410);
    EXPECT_TRUE(proxies[0].isLoaded());
    EXPECT_FALSE(proxies[1].isLoaded());
    for (int i = 0; i < 4096; ++i)
        ASSERT_EQ(valueOf(proxies[i]), i);
    proxies.clear();
    EXPECT_EQ(Number::alive, 0);
}

TEST(Proxy, storesOnlyWhatWasChanged)
{
    Number::saved = 0;
    Proxy proxy;
    proxy->value = 1;
    proxy.unload();
    EXPECT_EQ(valueOf(proxy), 1);
    proxy.unload();
    EXPECT_EQ(Number::saved, 1);
    proxy->value = 2;
    proxy.unload();
    EXPECT_EQ(Number::saved, 2);

    Proxy copy(proxy);
    copy->value = 3;
    copy.unload();
    EXPECT_EQ(valueOf(proxy), 2);
    EXPECT_EQ(valueOf(copy), 3);
    EXPECT_FALSE(Proxy(Proxy()).isLoaded());
}

TEST(Proxy, losesNothingWhenTheDiskIsFull)
{
    std::vector<Proxy> proxies(5000);
    for (int i = 0; i < 5000; ++i)
        proxies[i]->value = i;
    int changed = 0;
    std::u16string message;
    {
        const WriteLimit full(0);
        message = messageOf<QVXIOException>([&] {
            for (; changed < 5000; ++changed)
                proxies[changed]->value = -changed;
        });
    }
    EXPECT_EQ(message, u"Insertion failed");
    EXPECT_GT(changed, 0);
    for (int i = 0; i < 5000; ++i)
        ASSERT_EQ(valueOf(proxies[i]), i < changed ? -i : i);
}

// In each round, every thread changes its own part of the objects. Then the parts are exchanged between the threads. In
// the end, the main thread reads all objects.
TEST(Proxy, objectsCanBePassedBetweenThreads)
{
    constexpr int threads = 4, part = 3000, rounds = 40;
    std::vector<Proxy> proxies(threads * part);
    std::atomic<int> wrong = 0;
    std::barrier round(threads);
    const auto work = [&](int thread) {
        for (int i = 0; i < rounds; ++i) {
            for (int k = 0; k < part; ++k) {
                Proxy& proxy = proxies[(thread + i) % threads * part + k];
                wrong += valueOf(proxy) != i;
                proxy->value = i + 1;
            }
            round.arrive_and_wait();
        }
    };
    {
        std::vector<std::jthread> running;
        for (int i = 0; i < threads; ++i)
            running.emplace_back(work, i);
    }
    EXPECT_EQ(wrong, 0);

    const WriteLimit full(0); // a full disk must not prevent reading
    for (const Proxy& proxy : proxies)
        ASSERT_EQ(valueOf(proxy), rounds);
}

TEST(Proxy, isNotPagedOutByOthersWhileAnEndingThreadUsesIt)
{
    static std::size_t pageableByOthers;
    struct User {
        Proxy proxy;
        ~User()
        {
            proxy->value = 2;
            std::thread([] {
                const std::lock_guard lock(QVXMemoryManager::instance().mutex());
                pageableByOthers = QVXMemoryManager::instance().objects().size();
            }).join();
        }
    };
    std::thread([] {
        thread_local User user; // destroyed after the manager's own thread-local objects, which are created later
        user.proxy->value = 1;
    }).join();
    EXPECT_EQ(pageableByOthers, 0u);
}

TEST(PagingStrategy, appliesNewLimitsImmediately)
{
    struct Strategy : QVXNruStrategy {
        using QVXNruStrategy::QVXNruStrategy;
        int lowUse = 0;
        void notifyLowUse(QVXMemoryManager&) override { ++lowUse; }
    };
    QVXMemoryManager& manager = QVXMemoryManager::instance();
    QVXPagingStrategyBase& usual = manager.strategy();
    Strategy strategy(usual.store());
    manager.setStrategy(strategy);

    std::vector<Proxy> proxies(100);
    for (Proxy& proxy : proxies)
        proxy->value = 1;
    strategy.setLow(20);
    EXPECT_EQ(manager.inUse(), 100u);
    strategy.setHigh(50);
    EXPECT_EQ(manager.inUse(), 20u);
    strategy.setHigh(10);
    EXPECT_EQ(strategy.low(), 10u);
    EXPECT_EQ(manager.inUse(), 10u);
    strategy.setLow(30);
    EXPECT_EQ(strategy.high(), 30u);

    strategy.setLow(4);
    strategy.lowUse = 0;
    proxies.clear();
    EXPECT_EQ(strategy.lowUse, 2); // with one object left, and with none
    manager.setStrategy(usual);
}

TEST(PageFile, storesRecordsOfAllSizesWithoutAVisibleFile)
{
    const SystemTempFolder folder;
    const auto record = [](int i, int version) {
        return std::vector<std::byte>(i * i * version % 20'000, std::byte(i + version));
    };
    QVXPageFile file;
    for (int i = 1; i <= 300; ++i)
        EXPECT_EQ(file.save(record(i, 1), 0), static_cast<std::uint32_t>(i));
    file.begin();
    for (int i = 1; i <= 300; i += 2)
        file.save(record(i, 2), i);
    file.commit();
    file.begin();
    file.save(record(1, 3), 1);
    const std::uint32_t undone = file.save(record(1, 3), 0);
    file.rollback();

    std::vector<std::byte> bytes;
    for (int i = 1; i <= 300; ++i) {
        const int k = i * 7 % 300 + 1; // all of them, in another order
        file.load(k, bytes);
        ASSERT_EQ(bytes, record(k, k % 2 ? 2 : 1)) << k;
    }
    for (const std::uint32_t key : {0u, undone, undone + 1})
        EXPECT_EQ(messageOf<QVXIOException>([&] { file.load(key, bytes); }), u"Move cursor failed");
    EXPECT_EQ(folder.files(), 0u);
}

// The records take about 1 MB, and the file may not grow beyond 3 MB.
TEST(PageFile, reusesFreeSpace)
{
    std::vector<std::vector<std::byte>> records(1000);
    std::uint32_t n = 1;
    const auto random = [&](std::uint32_t below) { return (n = n * 1664525 + 1013904223) / 65536 % below; };
    QVXPageFile file;
    for (const auto& record : records)
        file.save(record, 0);
    const WriteLimit limit(3'000'000);
    for (int round = 0; round < 200; ++round) {
        file.begin();
        for (int i = 0; i < 200; ++i) {
            const std::uint32_t key = 1 + random(1000);
            records[key - 1].assign(random(2000), std::byte(round));
            file.save(records[key - 1], key);
        }
        file.commit();
        std::vector<std::byte> bytes;
        for (std::uint32_t key = 1 + round % 10; key <= 1000; key += 10) {
            file.load(key, bytes);
            ASSERT_EQ(bytes, records[key - 1]) << key;
        }
    }
}
