#include "qvxcore/StringTable.h"

#include "qvxcore/TextHash.h"

#include <cstdint>
#include <deque>
#include <mutex>
#include <vector>

namespace QVXCore {
namespace {

constexpr std::uint64_t highHalf = ~0u * (1ull << 32);

// Texts are so many that reaching each costs most of the time, so a search touches only the one that it finds.
struct Table {
    std::mutex mutex;
    std::deque<QVXString> texts;
    // At least twice as many slots as texts. Each has the high half of a hash, where the search for it begins, and a
    // place among the texts, from 1 on; 0 ends a search.
    std::vector<std::uint64_t> slots = std::vector<std::uint64_t>(1024);

    std::uint64_t& slot(std::uint64_t hash, auto isIt)
    {
        std::size_t i = hash >> 32;
        while (true) {
            std::uint64_t& slot = slots[i++ & (slots.size() - 1)];
            if (slot == 0 || (((slot ^ hash) & highHalf) == 0 && isIt(texts[(slot & ~highHalf) - 1]))) return slot;
        }
    }
    void grow()
    {
        std::vector<std::uint64_t> old(2 * slots.size());
        old.swap(slots);
        for (const std::uint64_t entry : old)
            if (entry) slot(entry, [](const QVXString&) { return false; }) = entry;
    }
};

Table& table()
{
    static Table& table = *new Table; // never destroyed: static objects may hold texts to the very end
    return table;
}

}

const QVXString* QVXStringTable::insert(std::u16string_view text)
{
    Table& all = table();
    const std::uint64_t hash = TextHash()(text);
    const std::lock_guard lock(all.mutex);
    if (2 * all.texts.size() >= all.slots.size()) all.grow();
    std::uint64_t& slot = all.slot(hash, [&](const QVXString& other) { return other.view() == text; });
    if (slot == 0) {
        all.texts.emplace_back(text);
        slot = (hash & highHalf) | all.texts.size();
    }
    return &all.texts[(slot & ~highHalf) - 1];
}

const QVXString* QVXStringTable::find(std::u16string_view text)
{
    Table& all = table();
    const std::uint64_t hash = TextHash()(text);
    const std::lock_guard lock(all.mutex);
    const std::uint64_t slot = all.slot(hash, [&](const QVXString& other) { return other.view() == text; });
    return slot == 0 ? nullptr : &all.texts[(slot & ~highHalf) - 1];
}

}
