// Finds the things of a list by their hashes. The list is the caller's, and may be of any kind. A search touches only
// what has the sought hash, since reaching many things that lie apart is what takes the time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace QVXCore {

class PlaceIndex {
public:
    static constexpr std::size_t none = SIZE_MAX;

    // The place of the thing that has this hash and is the sought one; none when there is none.
    std::size_t find(std::uint64_t hash, auto isIt) const
    {
        for (std::size_t i = first(hash); slots_[i]; i = next(i))
            if (const std::size_t place = (slots_[i] & ~highHalf) - 1;
                ((slots_[i] ^ hash) & highHalf) == 0 && isIt(place))
                return place;
        return none;
    }
    // Things come in the order of their places, from 0 on.
    void add(std::uint64_t hash, std::size_t place)
    {
        if (2 * place >= slots_.size()) grow();
        enter((hash & highHalf) | (place + 1));
    }

    void clear() { slots_.assign(least, 0); } // takes no memory

private:
    static constexpr std::size_t least = 32;
    static constexpr std::uint64_t highHalf = ~0u * (1ull << 32);

    std::size_t first(std::uint64_t hash) const { return (hash >> 32) & (slots_.size() - 1); }
    std::size_t next(std::size_t i) const { return (i + 1) & (slots_.size() - 1); }
    void enter(std::uint64_t slot)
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
            if (slot) enter(slot);
    }

    // At least twice as many as things, a power of two. Each has the high half of a hash, where the search for it
    // begins, and a place, from 1 on; 0 ends a search.
    std::vector<std::uint64_t> slots_ = std::vector<std::uint64_t>(least);
};

}
