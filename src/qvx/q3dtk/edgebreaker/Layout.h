// The block that a coded shell travels in: header, one operation for each triangle, side table, vertex data. Every part
// begins at a multiple of 4. docs/compressed-shells.md tells it to others.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace q3dtk::edgebreaker {

// A loop runs around the missing triangles, and its active edge is the gate. The triangle there does one of these to
// the loop.
enum class Op : std::int8_t {
    C,  // its third vertex is new
    L,  // its third vertex is the one before the gate
    E,  // it fills the loop
    R,  // its third vertex is the one after the gate
    S,  // its third vertex lies elsewhere on the loop, which splits in two
    M,  // its third vertex begins a new loop, which joins this one; only in old blocks
    M2, // its third vertex lies on a loop that was split off, which joins this one; only in old blocks
};

struct Header {
    std::int8_t scheme; // 0 and 1 are of old streams; 0 has no normals and no `normals_size`
    std::int8_t reserved;
    std::int8_t points_scheme;
    std::int8_t normals_scheme;
    std::int32_t op_count;
    std::int32_t side_table_size;
    std::int32_t points_size;
    std::int32_t vertex_count;
    std::int32_t normals_size; // in scheme 2, normals are part of the points
};
static_assert(sizeof(Header) == 24);

struct SideTable {
    // For each M the length of the loop that joins, for each M2 the length of the loop that another joins.
    std::vector<std::int32_t> loop_lengths;
    // For each M2 how deep the other loop lies on the stack, and how far from its gate the third vertex is.
    std::vector<std::int32_t> merge_stack_offsets, merge_gate_offsets;
    // Vertices that only close holes, by their place in the order of decoding.
    std::vector<std::int32_t> dummies;
    // Places where a vertex appears once more.
    struct Repeat {
        std::int32_t place, vertex;
    };
    std::vector<Repeat> repeats;
    std::optional<std::array<float, 6>> bounding; // the least x, y, z, then the greatest
    std::array<std::int32_t, 3> point_bits = {11, 11, 11}, normal_bits = {11, 11, 11};
};

struct Block {
    Header header;
    std::span<const Op> ops;
    SideTable side_table;
    std::span<const std::uint8_t> points, normals;
};

// Puts the parts of a block one behind the other into the given bytes.
class BlockWriter {
public:
    BlockWriter(std::span<std::uint8_t> to, const Header& header);

    std::int32_t add(std::span<const Op> ops);
    std::int32_t add(const SideTable& table);
    // For a part that was written into the rest; its size may be more than there was.
    std::span<std::uint8_t> rest() const { return to_.subspan(std::min(size_, to_.size())); }
    std::int32_t add(std::size_t size);

    // Answers the size of the whole, or 0 when it does not fit.
    std::size_t finish(const Header& header);

private:
    std::span<std::uint8_t> to_;
    std::size_t size_ = 0;
};

// Nothing when a part does not lie within the block, or a number in it can't be right.
std::optional<Block> read_block(std::span<const std::uint8_t> bytes);

}
