#include "qvx/q3dtk/edgebreaker/Layout.h"

#include <bit>
#include <cstring>
#include <utility>

namespace q3dtk::edgebreaker {
namespace {

enum SideTableFlags {
    has_loop_lengths = 0x1,
    has_merge_offsets = 0x2,
    has_dummies = 0x8,
    has_repeats = 0x10,
    has_bounding = 0x20,
    has_point_bits = 0x40,
    has_normal_bits = 0x80,
};

// Reads 32-bit numbers, one after another. After the last one, it returns zeros and empty lists.
class Words {
public:
    explicit Words(std::span<const std::uint8_t> bytes) : words_(bytes.size() / 4)
    {
        if (!words_.empty()) std::memcpy(words_.data(), bytes.data(), words_.size() * 4);
    }

    std::int32_t next_number()
    {
        const std::span<const std::int32_t> word = next_list(1);
        return word.empty() ? 0 : word[0];
    }
    std::span<const std::int32_t> next_list(std::int32_t count)
    {
        complete = complete && count >= 0 && std::size_t(count) <= words_.size() - at_;
        if (!complete) return {};
        const std::span<const std::int32_t> list = std::span(words_).subspan(at_, count);
        at_ += count;
        return list;
    }

    bool complete = true;

private:
    std::vector<std::int32_t> words_;
    std::size_t at_ = 0;
};

std::int32_t sum(std::int32_t a, std::int32_t b) { return std::int32_t(std::uint32_t(a) + std::uint32_t(b)); }

std::size_t header_size(std::int8_t scheme) { return scheme == 0 ? 20 : 24; }

bool read_bits(Words& words, std::array<std::int32_t, 3>& bits)
{
    for (std::int32_t& b : bits)
        b = words.next_number();
    return std::all_of(bits.begin(), bits.end(), [](std::int32_t b) { return b >= 1 && b <= 31; });
}

bool read_side_table(std::span<const std::uint8_t> bytes, SideTable& table)
{
    Words words(bytes);
    const std::int32_t flags = words.next_number();
    const auto count = [&](std::int32_t flag) { return flags & flag ? words.next_number() : 0; };
    const std::int32_t loop_lengths = count(has_loop_lengths), merge_offsets = count(has_merge_offsets),
                       dummies = count(has_dummies), repeats = count(has_repeats);

    const auto copy = [&](std::int32_t size) {
        const std::span<const std::int32_t> list = words.next_list(size);
        return std::vector(list.begin(), list.end());
    };
    table.loop_lengths = copy(loop_lengths);
    table.merge_stack_offsets = copy(merge_offsets);
    table.merge_gate_offsets = copy(merge_offsets);
    table.dummies = copy(dummies);
    for (std::size_t i = 1; i < table.dummies.size(); ++i)
        table.dummies[i] = sum(table.dummies[i], table.dummies[i - 1]);
    const std::span<const std::int32_t> pairs = words.next_list(repeats);
    std::int32_t place = 0;
    for (std::size_t i = 0; i + 1 < pairs.size(); i += 2)
        table.repeats.push_back({place = sum(place, pairs[i]), pairs[i + 1]});

    if (flags & has_bounding) {
        table.bounding.emplace();
        for (float& f : *table.bounding)
            f = std::bit_cast<float>(words.next_number());
    }
    if (flags & has_point_bits && !read_bits(words, table.point_bits)) return false;
    if (flags & has_normal_bits && !read_bits(words, table.normal_bits)) return false;
    return words.complete;
}

}

BlockWriter::BlockWriter(std::span<std::uint8_t> to, const Header& header) : to_(to)
{
    add(header_size(header.scheme));
}

std::int32_t BlockWriter::add(std::size_t size)
{
    const std::size_t end = size_ + size;
    size_ = (end + 3) / 4 * 4;
    if (size_ <= to_.size()) std::fill(to_.begin() + end, to_.begin() + size_, 0);
    return std::int32_t(size);
}

std::int32_t BlockWriter::add(std::span<const Op> ops)
{
    if (ops.size() <= rest().size()) std::memcpy(rest().data(), ops.data(), ops.size());
    return add(ops.size());
}

std::int32_t BlockWriter::add(const SideTable& table)
{
    constexpr std::array<std::int32_t, 3> usual_bits = {11, 11, 11};
    std::vector<std::int32_t> words(1);
    const auto announce = [&](std::int32_t flag, std::size_t count) {
        if (count == 0) return;
        words[0] |= flag;
        words.push_back(std::int32_t(count));
    };
    const auto append = [&](const auto& list) { words.insert(words.end(), list.begin(), list.end()); };
    announce(has_dummies, table.dummies.size());
    announce(has_repeats, 2 * table.repeats.size());
    std::int32_t last = 0;
    for (const std::int32_t dummy : table.dummies)
        words.push_back(dummy - std::exchange(last, dummy));
    last = 0;
    for (const auto& [place, vertex] : table.repeats) {
        words.push_back(place - std::exchange(last, place));
        words.push_back(vertex);
    }
    if (table.bounding) {
        words[0] |= has_bounding;
        for (const float f : *table.bounding)
            words.push_back(std::bit_cast<std::int32_t>(f));
    }
    if (table.point_bits != usual_bits) {
        words[0] |= has_point_bits;
        append(table.point_bits);
    }
    if (table.normal_bits != usual_bits) {
        words[0] |= has_normal_bits;
        append(table.normal_bits);
    }
    const std::size_t size = words.size() * sizeof words[0];
    if (size <= rest().size()) std::memcpy(rest().data(), words.data(), size);
    return add(size);
}

std::size_t BlockWriter::finish(const Header& header)
{
    if (size_ > to_.size()) return 0;
    std::memcpy(to_.data(), &header, header_size(header.scheme));
    return size_;
}

std::optional<Block> read_block(std::span<const std::uint8_t> bytes)
{
    std::size_t at = 0;
    bool complete = true;
    const auto part = [&](std::int32_t size) -> std::span<const std::uint8_t> {
        at = (at + 3) / 4 * 4;
        complete = complete && size >= 0 && at <= bytes.size() && std::size_t(size) <= bytes.size() - at;
        if (!complete) return {};
        const std::span<const std::uint8_t> part = bytes.subspan(at, size);
        at += size;
        return part;
    };

    Block block{};
    if (bytes.empty() || bytes[0] > 2) return {};
    const std::span<const std::uint8_t> header = part(std::int32_t(header_size(std::int8_t(bytes[0]))));
    if (!complete) return {};
    std::memcpy(&block.header, header.data(), header.size());

    const std::span<const std::uint8_t> ops = part(block.header.op_count);
    block.ops = {reinterpret_cast<const Op*>(ops.data()), ops.size()};
    if (ops.size() > INT32_MAX / 4) return {};                              // the face list has four numbers for each
    if (ops.empty()) return complete ? std::optional(block) : std::nullopt; // an empty shell has nothing more
    const std::span<const std::uint8_t> side_table = part(block.header.side_table_size);
    block.points = part(block.header.points_size);
    if (block.header.scheme < 2) block.normals = part(block.header.normals_size);
    if (!complete || !read_side_table(side_table, block.side_table)) return {};
    return block;
}

}
