// Writes and reads fields of 1 to 32 bits. They fill little-endian 32-bit words from the highest bit down.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

namespace q3dtk {

static_assert(std::endian::native == std::endian::little, "words are stored from memory");

// Discards what does not fit into the given bytes. A value must not have more bits than its width.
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
    // Completes the last word. Returns the size of all fields in bytes, which is larger than the given space if they
    // did not fit.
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

// Returns zeros after the last complete word.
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
    int count_ = 0; // bits of `pending_` that were not returned yet
};

}
