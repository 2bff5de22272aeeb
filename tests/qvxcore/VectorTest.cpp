#include "qvxcore/Vector.h"
#include "qvxcore/Pointer.h"

#include "MessageOf.h"

#include <gtest/gtest.h>

#include <numeric>
#include <string>

using namespace QVXCore;

namespace {

constexpr char16_t noElements[] = u"The vector has no elements";
constexpr char16_t pastTheEnd[] = u"Vector index is past the end of range";

QVXOrderedVector<QVXString> vectorOf(std::string_view letters)
{
    QVXOrderedVector<QVXString> vector;
    for (const char& letter : letters)
        vector.push_back(QVXString(&letter, 1));
    return vector;
}

std::u16string joined(const auto& strings)
{
    return std::accumulate(strings.begin(), strings.end(), std::u16string(),
        [](std::u16string all, const QVXString& next) { return all.append(next.view()); });
}

std::u16string readToEnd(auto& iterator)
{
    std::u16string all;
    for (; iterator.valid(); iterator.next())
        all += iterator.get().view();
    return all;
}

}

TEST(OrderedVector, keepsTheOrderOfInsertion)
{
    auto vector = vectorOf("aba");
    EXPECT_EQ(vector.count("a"), 2u);
    std::vector<std::uint32_t> places{7};
    EXPECT_EQ(vector.findAll("a", places), 2u);
    EXPECT_EQ(places, (std::vector<std::uint32_t>{0, 2}));
    std::uint64_t index = 0;
    EXPECT_TRUE(vector.findFirst("b", index));
    EXPECT_EQ(index, 1u);
    EXPECT_FALSE(vector.findFirst("c", index));
    EXPECT_EQ(index, 3u);

    vector.insertAt("c", 3);
    vector.insertAt(vector[3], 0);
    EXPECT_EQ(joined(vector), u"cabac");
    vector.eraseAt(0);
    EXPECT_TRUE(vector.erase(vector[0]));
    EXPECT_FALSE(vector.erase("a"));
    EXPECT_EQ(joined(vector), u"bc");
    EXPECT_EQ(vector.front(), u"b");
    EXPECT_EQ(vector.back(), u"c");
    EXPECT_TRUE(vector == vectorOf("bc"));
    EXPECT_FALSE(vector == vectorOf("cb"));
}

TEST(OrderedVector, throwsIfAnIndexIsOutOfRange)
{
    auto vector = vectorOf("ab");
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { vector[2]; }), pastTheEnd);
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { vector.eraseAt(2); }), pastTheEnd);
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { vector.insertAt("c", 3); }),
        u"The insertion index is larger than the vector size");
    EXPECT_EQ(joined(vector), u"ab");
    vector.clear();
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { vector.front(); }), noElements);
    EXPECT_EQ(messageOf<QVXUnexpectedException>([&] { vector.back(); }), noElements);
}

TEST(SortedVector, isSortedAndHasNoDuplicatesUnlessAllowed)
{
    for (const bool duplicates : {false, true}) {
        QVXSortedVector<QVXString> vector(duplicates);
        for (const char* letter : {"b", "a", "c", "a"})
            vector.insert(letter);
        EXPECT_EQ(joined(vector), duplicates ? u"aabc" : u"abc");
        EXPECT_EQ(vector.count("a"), duplicates ? 2u : 1u);
        EXPECT_EQ(vector.count("d"), 0u);
        std::uint64_t index = 0;
        EXPECT_TRUE(vector.findFirst("b", index));
        EXPECT_EQ(index, duplicates ? 2u : 1u);
        EXPECT_FALSE(vector.findFirst("bb", index));
    }
}

TEST(VectorIterator, isNotAffectedByLaterChangesOfTheVector)
{
    auto vector = vectorOf("ab");
    const QVXPointer<QVXIterator<QVXString>> iterator(vector.iterator());
    const QVXPointer<QVXConstIterator<QVXString>> constIterator(vector.constIterator());
    vector.clear();
    EXPECT_EQ(readToEnd(*iterator), u"ab");
    EXPECT_EQ(readToEnd(*constIterator), u"ab");
    EXPECT_FALSE(iterator->next());
    EXPECT_EQ(messageOf<QVXDoesNotExistException>([&] { iterator->get(); }), u"No more elements");
    iterator->reset();
    EXPECT_EQ(readToEnd(*iterator), u"ab");
}

TEST(CachingIterator, pointsToTheFirstElementThatIsAdded)
{
    QVXCachingIterator<QVXString> iterator;
    EXPECT_EQ(messageOf<QVXDoesNotExistException>([&] { iterator.get(); }), u"No element");
    iterator.add("a");
    iterator.add("b");
    EXPECT_EQ(readToEnd(iterator), u"ab");
    iterator.add("c");
    EXPECT_EQ(readToEnd(iterator), u"abc");
}
