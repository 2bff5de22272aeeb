#include "qvxcore/StringTable.h"

#include "PrintString.h"

#include <gtest/gtest.h>

#include <future>
#include <string>
#include <vector>

using namespace QVXCore;

TEST(StringTable, allThreadsShareOneCopyOfEachText)
{
    const auto insertAll = [] {
        std::vector<const QVXString*> copies{QVXStringTable::insert(QVXString())};
        for (int i = 0; i < 20'000; ++i)
            copies.push_back(QVXStringTable::insert(std::to_string(i).c_str()));
        return copies;
    };
    std::future<std::vector<const QVXString*>> others[4];
    for (auto& other : others)
        other = std::async(std::launch::async, insertAll);
    const std::vector<const QVXString*> copies = insertAll();
    for (auto& other : others)
        EXPECT_EQ(copies, other.get());
    EXPECT_EQ(copies, insertAll());
    EXPECT_TRUE(copies[0]->empty());
    EXPECT_EQ(QVXStringTable::find(u"7"), copies[8]);
    EXPECT_EQ(QVXStringTable::find(u"nobody put this here"), nullptr);
    for (int i = 0; i < 20'000; ++i)
        ASSERT_EQ(*copies[i + 1], QVXString(std::to_string(i).c_str()));
}
