// The faces of a shell are one list of numbers: each a count and so many vertices. A negative count is a hole in the
// face before it. In a list of triangle strips it is a fan, and each triangle is a face.
#pragma once

#include "qvx/q3dtk/Array.h"
#include "qvx/q3dtk/Status.h"

#include <cstdint>
#include <optional>
#include <span>
#include <utility>
#include <vector>

namespace q3dtk {

constexpr std::int64_t longest_face_list = largest_array / std::int64_t(sizeof(std::int32_t)) - 1; // numbers

// How many faces there are. Nothing when a count goes past the end, or a vertex is not one of so many.
std::optional<std::int32_t> count_faces(
    std::span<const std::int32_t> faces, bool are_strips, std::int32_t vertex_count);

// Vertices and faces that were others before.
struct Renumbering {
    std::vector<std::int32_t> vertices;     // which vertex each was before
    std::vector<std::int32_t> new_vertices; // which vertex each former one is now; -1: none
    std::vector<std::int32_t> face_list;
    std::vector<std::int32_t> faces; // which face each was, or was part of
};

// Whole numbers in 1, 2 or 4 bytes each.
void narrow(std::span<const std::int32_t> from, int bytes, char* to);
void widen(const char* from, int bytes, bool are_signed, std::span<std::int32_t> to);

// Each edge once, in the order that its attributes follow: by its first vertex, then by its second.
class Edges {
public:
    using Edge = std::pair<std::int32_t, std::int32_t>;

    Edges() = default;
    Edges(std::span<const Edge> edges, std::int32_t vertex_count); // in any order, and any number of times

    std::int32_t size() const { return std::int32_t(seconds_.size()); }
    std::int32_t find(std::int32_t first, std::int32_t second) const; // -1 when there is no such edge
    template<class Use> void for_each(Use use) const                  // with the first and the second vertex of each
    {
        for (std::int32_t first = 0; first + 1 < std::int32_t(starts_.size()); ++first)
            for (std::int32_t i = starts_[first]; i < starts_[first + 1]; ++i)
                use(first, seconds_[i]);
    }

private:
    std::vector<std::int32_t> starts_, seconds_; // where each vertex's edges begin, and their second vertices
};

// The order of edge lists. Sort stably by it, and the first of equal pairs is the one to keep.
constexpr bool compareIntPair(const Edges::Edge& a, const Edges::Edge& b) { return a < b; }

// The edges around all faces and holes, each from its lower vertex to its higher one.
Edges enumerate_edges(std::span<const std::int32_t> faces, bool are_strips, std::int32_t vertex_count);

// A list in its shortest form of 1, 2 or 4 bytes a number, behind a byte that tells how many bits. False when it is no
// such list, or longer than a list may be.
void trivial_compress_faces(std::span<const std::int32_t> faces, bool has_negative_counts, BArray<char>& packed);
[[nodiscard]] bool trivial_decompress_faces(
    const BArray<char>& packed, bool has_negative_counts, BArray<std::int32_t>& faces);

}
