#include "qvxcore/StringTable.h"

#include <functional>
#include <mutex>
#include <unordered_set>

namespace QVXCore {
namespace {

struct Hash {
    std::size_t operator()(const QVXString& text) const { return std::hash<std::u16string_view>()(text.view()); }
};

struct Table {
    std::mutex mutex;
    std::unordered_set<QVXString, Hash> texts;
};

}

const QVXString* QVXStringTable::insert(const QVXString& text)
{
    static Table& table = *new Table; // never destroyed: static objects may hold texts to the very end
    const std::lock_guard lock(table.mutex);
    return &*table.texts.insert(text).first;
}

}
