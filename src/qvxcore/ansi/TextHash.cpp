#include "qvxcore/TextHash.h"

#include <cstdint>
#include <cstring>
#include <random>

namespace QVXCore {
namespace {

std::uint64_t mixed(std::uint64_t a, std::uint64_t b)
{
    const auto product = static_cast<unsigned __int128>(a) * b;
    return static_cast<std::uint64_t>(product) ^ static_cast<std::uint64_t>(product >> 64);
}

struct Key {
    std::uint64_t start, factor;
    Key()
    {
        std::random_device random;
        const auto number = [&] { return std::uint64_t(random()) << 32 | random(); };
        start = number();
        factor = number() | 1;
    }
};

}

// Texts that are used one after the other are often numbered, and differ only in their last character. Its lowest three
// bits are added after the hashing. So such texts get slots close to each other in a HashIndex, which makes good use
// of the cache.
std::size_t TextHash::operator()(std::u16string_view text) const
{
    static const Key key;
    if (text.empty()) return key.start;
    const std::uint64_t last = text.back();
    const char16_t* units = text.data();
    std::size_t left = text.size() - 1;
    std::uint64_t hash = key.start ^ left, four = 0;
    for (; left >= 4; units += 4, left -= 4) {
        std::memcpy(&four, units, sizeof four);
        hash = mixed(hash ^ four, key.factor);
    }
    four = 0;
    std::memcpy(&four, units, left * sizeof *units);
    return mixed(hash ^ four ^ last / 8 << 48, key.factor) ^ last % 8 << 33;
}

}
