// A hash table of positions in a list. The caller keeps the list, which may be of any type. A search only looks at
// elements whose hash matches, because access to elements scattered in memory is what takes the time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace QVXCore {

class HashIndex {
public:
    static constexpr std::size_t none = SIZE_MAX;

    // Returns the position of the element that has this hash and for which `matches(position)` is true, or `none`.
    std::size_t find(std::uint64_t hash, auto matches) const
    {
        for (std::size_t i = first(hash); slots_[i]; i = next(i))
            if (const std::size_t place = (slots_[i] & ~highHalf) - 1;
                ((slots_[i] ^ hash) & highHalf) == 0 && matches(place))
                return place;
        return none;
    }
    // Elements must be added in the order of their positions, starting with 0.
    void add(std::uint64_t hash, std::size_t place)
    {
        if (2 * place >= slots_.size()) grow();
        insertSlot((hash & highHalf) | (place + 1));
    }

    void clear() { slots_.assign(minSlots, 0); } // never allocates

private:
    static constexpr std::size_t minSlots = 32;
    static constexpr std::uint64_t highHalf = 0xFFFFFFFF'00000000;

    std::size_t first(std::uint64_t hash) const { return (hash >> 32) & (slots_.size() - 1); }
    std::size_t next(std::size_t i) const { return (i + 1) & (slots_.size() - 1); }
    void insertSlot(std::uint64_t slot)
    {
        std::size_t i = first(slot);
        while (slots_[i])
            i = next(i);
        slots_[i] = slot;
    }
    void grow()
    {
        std::vector<std::uint64_t> before(2 * slots_.size());
        before.swap(slots_);
        for (const std::uint64_t slot : before)
            if (slot) insertSlot(slot);
    }

    // The number of slots is a power of two, and at least twice the number of elements. A slot contains the upper half
    // of a hash, which also selects the slot where the search begins, and the position plus 1. An empty slot is 0 and
    // ends a search.
    std::vector<std::uint64_t> slots_ = std::vector<std::uint64_t>(minSlots);
};

}
