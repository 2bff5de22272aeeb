#include "qvxcore/ChainedSkipList.h"
#include "qvxcore/Pointer.h"
#include "qvxcore/STDMap.h"
#include "qvxcore/SkipList.h"
#include "qvxcore/SortedList.h"

#include "MessageOf.h"
#include "PrintString.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

using namespace QVXCore;
using Texts = std::vector<std::u16string>;

namespace {

// Returns the keys from the iterator's position on, and deletes the iterator.
template<class K, class V> Texts keys(QVXKVIterator<K, V>* iterator)
{
    const QVXPointer<QVXKVIterator<K, V>> owner(iterator);
    Texts all;
    for (; owner->valid(); owner->next())
        all.emplace_back(QVXString(owner->key()).view());
    return all;
}

}

TEST(SkipList, storesOneValuePerKeyInSortedOrder)
{
    QVXStringKeySkipList<int> list;
    EXPECT_EQ(list.find("a"), nullptr);
    for (const char* key : {"ab", "", "a", "abc", "B"})
        EXPECT_TRUE(list.insert(key, 1, false));
    int* const value = list.find("a");
    EXPECT_FALSE(list.insert("a", 2, false));
    EXPECT_EQ(*value, 1);
    EXPECT_FALSE(list.insert("a", 2, true));
    EXPECT_EQ(*value, 2);
    EXPECT_EQ(list.size(), 5u);
    EXPECT_EQ(keys(list.constIterator()), (Texts{u"", u"B", u"a", u"ab", u"abc"}));
    EXPECT_EQ(keys(list.iterator("ab")), (Texts{u"ab", u"abc"}));
    EXPECT_EQ(keys(list.iterator("b")), Texts());

    EXPECT_EQ(list.key(2), u"a");
    EXPECT_EQ(list.value(2), 2);
    EXPECT_EQ(messageOf<QVXOverflowException>([&] { list.key(5); }), u"Index exceeds list size");
    EXPECT_TRUE(list.erase("a"));
    EXPECT_FALSE(list.erase("a"));
    EXPECT_EQ(keys(list.iterator()), (Texts{u"", u"B", u"ab", u"abc"}));
    list.clear();
    EXPECT_EQ(list.size(), 0u);
}

TEST(SkipList, isUnchangedWhenAnInsertionFails)
{
    struct Large {
        Large() = default;
        Large(const Large&) { throw std::bad_alloc(); }
        Large& operator=(const Large&) = default;
    };
    QVXStringKeySkipList<Large> list;
    EXPECT_EQ(messageOf<QVXMemoryException>([&] { list.insert("a", Large(), false); }), u"Failed to allocate node");
    EXPECT_EQ(list.size(), 0u);
    EXPECT_EQ(list.find("a"), nullptr);
}

TEST(SkipList, doesNotCopyWideKeys)
{
    QVXWCharKeySkipList<int> list;
    std::u16string old = u"key", replacement = old;
    EXPECT_TRUE(list.insert(old.c_str(), 1, false));
    EXPECT_TRUE(list.insert(nullptr, 2, false));
    EXPECT_FALSE(list.insert(u"", 3, false)); // the same as null
    EXPECT_FALSE(list.insert(replacement.c_str(), 4, true));
    old = u"zzz";
    EXPECT_EQ(keys(list.iterator()), (Texts{u"", u"key"}));
    EXPECT_EQ(*list.find(u"key"), 4);
}

TEST(SkipList, iteratorsFollowChangesOfTheList)
{
    QVXStringKeySkipList<int> list;
    list.insert("b", 1, false);
    const QVXPointer<QVXKVIterator<QVXString, int>> iterator(list.iterator());
    list.insert("a", 2, false);
    list.insert("c", 3, false);
    iterator->value() = 4;
    EXPECT_EQ(*list.find("b"), 4);
    EXPECT_TRUE(iterator->next());
    EXPECT_EQ(iterator->key(), u"c");
    EXPECT_FALSE(iterator->next());
    EXPECT_EQ(messageOf<QVXIllegalStateException>([&] { iterator->key(); }), u"Cannot get key from iterator");
    EXPECT_EQ(messageOf<QVXIllegalStateException>([&] { iterator->value(); }), u"Cannot get value from iterator");
    iterator->reset();
    EXPECT_EQ(iterator->key(), u"b");
}

TEST(ChainedSkipList, sortsByBothKeysAndSkipsEmptyOnes)
{
    QVXStringKeyChainedSkipList<int> list;
    const QVXPointer<QVXKVIterator<QVXString, int>> nothing(list.iterator());
    EXPECT_FALSE(nothing->valid());
    EXPECT_EQ(messageOf<QVXDoesNotExistException>([&] { nothing->key(); }), u"No more elements");
    for (const char* pair : {"C3", "A2", "B2", "A1", "D4"})
        EXPECT_TRUE(list.insert(QVXString(pair, 1), pair, 1, false));
    EXPECT_FALSE(list.insert("A", "A1", 2, false));
    EXPECT_EQ(*list.find("A", "A1"), 1);
    EXPECT_FALSE(list.insert("A", "A1", 2, true));
    EXPECT_EQ(*list.find("A", "A1"), 2);
    EXPECT_TRUE(list.erase("B", "B2"));
    EXPECT_TRUE(list.erase("D", "D4"));
    EXPECT_FALSE(list.erase("E", "D4"));

    EXPECT_EQ(keys(list.iterator()), (Texts{u"A1", u"A2", u"C3"}));
    EXPECT_EQ(keys(list.constIterator()), (Texts{u"A1", u"A2", u"C3"}));
    EXPECT_EQ(keys(list.iterator("A")), (Texts{u"A1", u"A2"}));
    EXPECT_EQ(keys(list.constIterator("A", "A2")), (Texts{u"A2"}));
    EXPECT_EQ(keys(list.iterator("B")), Texts()); // a first key stays when its last value is erased
    EXPECT_EQ(list.iterator("E"), nullptr);
    EXPECT_EQ(list.size("A"), 2u);
    EXPECT_EQ(list.size("B"), 0u);
    EXPECT_EQ(list.size(), 3u);

    const QVXPointer<QVXKVIterator<QVXString, int>> iterator(list.iterator());
    EXPECT_EQ(keys(list.iterator()).size(), 3u);
    while (iterator->next()) {}
    EXPECT_EQ(messageOf<QVXIllegalStateException>([&] { iterator->key(); }), u"Cannot get key from iterator");
    iterator->reset();
    EXPECT_EQ(iterator->key(), u"A1");

    EXPECT_TRUE(list.erase("A"));
    EXPECT_FALSE(list.erase("A"));
    EXPECT_EQ(keys(list.iterator()), (Texts{u"C3"}));
}

TEST(SortedList, canBeChangedDuringIteration)
{
    QVXSortedList<int> list;
    for (const int x : {3, 1, 5})
        EXPECT_TRUE(list.insert(x, false));
    EXPECT_FALSE(list.insert(3, true));
    EXPECT_TRUE(list.contains(3));
    const QVXPointer<QVXIterator<int>> iterator(list.iterator());
    const QVXPointer<QVXConstIterator<int>> fromThree(list.constIterator(3)), fromFour(list.constIterator(4));
    EXPECT_EQ(fromThree->get(), 3);
    EXPECT_FALSE(fromFour->valid());
    EXPECT_TRUE(list.erase(1));
    EXPECT_TRUE(list.erase(3));
    EXPECT_FALSE(list.erase(3));
    EXPECT_FALSE(list.contains(3));
    EXPECT_TRUE(list.insert(4, false));
    EXPECT_EQ(iterator->get(), 1);
    EXPECT_TRUE(iterator->next());
    EXPECT_EQ(iterator->get(), 4);
    EXPECT_TRUE(iterator->next());
    EXPECT_FALSE(iterator->next());
    EXPECT_EQ(messageOf<QVXIllegalStateException>([&] { iterator->get(); }), u"Cannot get key from iterator");
    EXPECT_EQ(list.size(), 2u);
}

TEST(STDMap, iteratorReturnsTheValues)
{
    QVXToolkit::QVXSTDMap<const char16_t*, int, tQVXWCharCompareLess> map;
    map[u"b"] = 2;
    map[u"a"] = 1;
    decltype(map)::Iterator iterator(map.begin(), map.end());
    EXPECT_EQ(iterator.get(), 1);
    EXPECT_TRUE(iterator.next());
    iterator.get() = 3;
    EXPECT_EQ(map[u"b"], 3);
    EXPECT_FALSE(iterator.next());
    EXPECT_EQ(messageOf<QVXDoesNotExistException>([&] { iterator.get(); }), u"No more elements");
}
