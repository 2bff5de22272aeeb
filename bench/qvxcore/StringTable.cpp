#include "qvxcore/StringTable.h"
#include "bench/Bench.h"

#include <mutex>
#include <random>
#include <string>
#include <unordered_set>
#include <vector>

using QVXCore::QVXString;
using QVXCore::QVXStringTable;

namespace {

// Typical property values of a large model: many different ones, each of them several times.
const std::vector<QVXString>& values()
{
    static const std::vector<QVXString> all = [] {
        std::mt19937 random;
        std::vector<QVXString> texts;
        for (int i = 0; i < 2'000'000; ++i)
            texts.emplace_back(("Property value " + std::to_string(random() % 200'000)).c_str());
        return texts;
    }();
    return all;
}

std::uint64_t shared()
{
    std::uint64_t length = 0;
    for (const QVXString& text : values())
        length += QVXStringTable::insert(text)->length();
    return length;
}

std::uint64_t plain()
{
    static std::mutex mutex;
    static std::unordered_set<std::u16string> table;
    std::uint64_t length = 0;
    for (const QVXString& text : values()) {
        const std::lock_guard lock(mutex);
        length += table.emplace(text.view()).first->size();
    }
    return length;
}

const bench::Row row("share 2 million texts, 200,000 different", "std::unordered_set", 1, [] {
    values();
    return bench::Pair{shared, plain};
});

}
