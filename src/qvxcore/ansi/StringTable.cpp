#include "qvxcore/StringTable.h"

#include "qvxcore/HashIndex.h"
#include "qvxcore/TextHash.h"

#include <deque>
#include <mutex>

namespace QVXCore {
namespace {

struct Table {
    std::mutex mutex;
    std::deque<QVXString> texts;
    HashIndex index;

    const QVXString* find(std::u16string_view text, std::uint64_t hash) const
    {
        const std::size_t place = index.find(hash, [&](std::size_t i) { return texts[i].view() == text; });
        return place == HashIndex::none ? nullptr : &texts[place];
    }
};

Table& table()
{
    static Table& table = *new Table; // never destroyed, because static objects may use texts until the process ends
    return table;
}

}

const QVXString* QVXStringTable::insert(std::u16string_view text)
{
    Table& all = table();
    const std::uint64_t hash = TextHash()(text);
    const std::lock_guard lock(all.mutex);
    if (const QVXString* const known = all.find(text, hash)) return known;
    all.texts.emplace_back(text);
    all.index.add(hash, all.texts.size() - 1);
    return &all.texts.back();
}

const QVXString* QVXStringTable::find(std::u16string_view text)
{
    Table& all = table();
    const std::uint64_t hash = TextHash()(text);
    const std::lock_guard lock(all.mutex);
    return all.find(text, hash);
}

}
