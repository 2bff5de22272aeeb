#include "qvxcore/SkipList.h"
#include "bench/Bench.h"

#include <algorithm>
#include <map>
#include <random>
#include <string>
#include <vector>

using namespace QVXCore;

namespace {

// A million object identifiers in random order.
const std::vector<QVXString>& keys()
{
    static const std::vector<QVXString> all = [] {
        std::vector<QVXString> texts;
        for (int i = 0; i < 1'000'000; ++i)
            texts.emplace_back(std::to_string(1'000'000'000'000'000 + i).append("object").c_str());
        std::shuffle(texts.begin(), texts.end(), std::mt19937());
        return texts;
    }();
    return all;
}

std::uint64_t list()
{
    QVXStringKeySkipList<std::uint64_t> list;
    std::uint64_t sum = 0;
    for (const QVXString& key : keys())
        list.insert(key, list.size(), false);
    for (const QVXString& key : keys())
        sum = 3 * sum + *list.find(key);
    return sum;
}

std::uint64_t map()
{
    std::map<std::u16string, std::uint64_t, std::less<>> map;
    std::uint64_t sum = 0;
    for (const QVXString& key : keys())
        map.emplace(key.view(), map.size());
    for (const QVXString& key : keys())
        sum = 3 * sum + map.find(key.view())->second;
    return sum;
}

const bench::Row row("insert and find a million keys of 22 characters", "std::map", 1.1, [] {
    keys();
    return bench::Pair{list, map};
});

}
