// Fields of 1 to 32 bits, packed from the top of each 32-bit word down; the words are stored little-endian.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

namespace q3dtk {

static_assert(std::endian::native == std::endian::little, "words are stored from memory");

// Fills the given bytes and drops what goes beyond them. A value must fit into its width.
class BitWriter {
public:
    explicit BitWriter(std::span<std::uint8_t> to) : to_(to) {}

    void put(std::uint32_t value, int width)
    {
        pending_ = pending_ << width | value;
        count_ += width;
        if (count_ < 32) return;
        count_ -= 32;
        store(std::uint32_t(pending_ >> count_));
    }
    // Ends the last word. Answers how many bytes the fields take, which is more than there are when they don't fit.
    std::size_t finish()
    {
        if (count_ > 0) put(0, 32 - count_);
        return used_;
    }

private:
    void store(std::uint32_t word)
    {
        if (used_ + sizeof word <= to_.size()) std::memcpy(&to_[used_], &word, sizeof word);
        used_ += sizeof word;
    }

    std::span<std::uint8_t> to_;
    std::size_t used_ = 0;
    std::uint64_t pending_ = 0;
    int count_ = 0; // bits of `pending_` that are not stored yet, fewer than 32
};

// Zeros follow the last whole word.
class BitReader {
public:
    explicit BitReader(std::span<const std::uint8_t> from) : from_(from) {}

    std::uint32_t get(int width)
    {
        if (count_ < width) {
            pending_ = pending_ << 32 | load();
            count_ += 32;
        }
        count_ -= width;
        return std::uint32_t(pending_ >> count_) & ~0u >> (32 - width);
    }
    bool past_end() const { return used_ > from_.size(); }

private:
    std::uint32_t load()
    {
        std::uint32_t word = 0;
        if (used_ + sizeof word <= from_.size()) std::memcpy(&word, &from_[used_], sizeof word);
        used_ += sizeof word;
        return word;
    }

    std::span<const std::uint8_t> from_;
    std::size_t used_ = 0;
    std::uint64_t pending_ = 0;
    int count_ = 0; // bits of `pending_` that were not taken yet
};

}
