// The layout of a compressed shell: header, one operation for each triangle, side table, vertex data. Every part begins
// at a multiple of 4 bytes. docs/compressed-shells.md describes it in full.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace q3dtk::edgebreaker {

// A reader fills loops of edges with triangles. One edge of the current loop is the gate. Each operation adds the
// triangle at the gate:
enum class Op : std::int8_t {
    C,  // the third vertex of the triangle is new
    L,  // its third vertex is the one before the gate
    E,  // it fills the loop
    R,  // its third vertex is the one after the gate
    S,  // its third vertex lies elsewhere on the loop, which splits in two
    M,  // its third vertex begins a new loop, which joins this one; only in old blocks
    M2, // its third vertex lies on a loop that was split off, which joins this one; only in old blocks
};

struct Header {
    // 2, or in old streams 0 and 1. Scheme 0 has neither normals nor `normals_size`.
    std::int8_t scheme;
    std::int8_t reserved;
    std::int8_t points_scheme;
    std::int8_t normals_scheme;
    std::int32_t op_count;
    std::int32_t side_table_size;
    std::int32_t points_size;
    std::int32_t vertex_count;
    std::int32_t normals_size; // in scheme 2, the normals are in the same part as the points
};
static_assert(sizeof(Header) == 24);

struct SideTable {
    // For each M, the length of the new loop. For each M2, the length of the current loop before it joins the other
    // one.
    std::vector<std::int32_t> loop_lengths;
    // For each M2, the depth of the other loop on the stack, and the position of the edge that ends at the third
    // vertex, counted from that loop's gate.
    std::vector<std::int32_t> merge_stack_offsets, merge_gate_offsets;
    // Vertices that only close holes, by their position in the order in which vertices are created.
    std::vector<std::int32_t> dummies;
    // Positions in the same order at which an earlier vertex is repeated.
    struct Repeat {
        std::int32_t place, vertex;
    };
    std::vector<Repeat> repeats;
    std::optional<std::array<float, 6>> bounding; // minimum x, y, z, then the maximum
    std::array<std::int32_t, 3> point_bits = {11, 11, 11}, normal_bits = {11, 11, 11};
};

struct Block {
    Header header;
    std::span<const Op> ops;
    SideTable side_table;
    std::span<const std::uint8_t> points, normals;
};

// Writes the parts of a block to the given bytes, one after another.
class BlockWriter {
public:
    BlockWriter(std::span<std::uint8_t> to, const Header& header);

    std::int32_t add(std::span<const Op> ops);
    std::int32_t add(const SideTable& table);
    // To add another part, write it to rest() and pass its size to add(). The size may be larger than the rest if the
    // part does not fit.
    std::span<std::uint8_t> rest() const { return to_.subspan(std::min(size_, to_.size())); }
    std::int32_t add(std::size_t size);

    // Returns the size of the block, or 0 if it does not fit.
    std::size_t finish(const Header& header);

private:
    std::span<std::uint8_t> to_;
    std::size_t size_ = 0;
};

// Returns nothing if a part goes past the end of the block, or contains an impossible number.
std::optional<Block> read_block(std::span<const std::uint8_t> bytes);

}
