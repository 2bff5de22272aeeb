// Face lists. All faces of a shell are in one list of integers: for each face, the number of its vertices and then
// their indices. A negative number of vertices marks a hole in the preceding face. In a list of triangle strips, it
// marks a triangle fan, and each triangle counts as a face.
#pragma once

#include "qvx/q3dtk/Array.h"
#include "qvx/q3dtk/Status.h"

#include <cstdint>
#include <optional>
#include <span>
#include <utility>
#include <vector>

namespace q3dtk {

constexpr std::int64_t max_face_list_length = max_array_bytes / std::int64_t(sizeof(std::int32_t)) - 1; // integers

// Returns the number of faces. Returns nothing when the list ends within a face or contains a vertex that does not
// exist.
std::optional<std::int32_t> count_faces(
    std::span<const std::int32_t> faces, bool are_strips, std::int32_t vertex_count);

// Relates the vertices and faces of a changed shell to the original ones.
struct Renumbering {
    std::vector<std::int32_t> vertices;     // for each new vertex, the original one
    std::vector<std::int32_t> new_vertices; // for each original vertex, the new one; -1: none
    std::vector<std::int32_t> face_list;
    std::vector<std::int32_t> faces; // for each new face, the original one that contained it
};

// Convert integers to 1, 2 or 4 bytes each, and back.
void narrow(std::span<const std::int32_t> from, int bytes, char* to);
void widen(const char* from, int bytes, bool are_signed, std::span<std::int32_t> to);

// The edges of a polyhedron without duplicates, sorted by first and then by second vertex. Edge attributes are stored
// in this order.
class Edges {
public:
    using Edge = std::pair<std::int32_t, std::int32_t>;

    Edges() = default;
    Edges(std::span<const Edge> edges, std::int32_t vertex_count); // unsorted, may contain duplicates

    std::int32_t size() const { return std::int32_t(seconds_.size()); }
    std::int32_t find(std::int32_t first, std::int32_t second) const; // -1 when there is no such edge
    template<class Use> void for_each(Use use) const                  // calls use(first vertex, second vertex)
    {
        for (std::int32_t first = 0; first + 1 < std::int32_t(starts_.size()); ++first)
            for (std::int32_t i = starts_[first]; i < starts_[first + 1]; ++i)
                use(first, seconds_[i]);
    }

private:
    std::vector<std::int32_t> starts_, seconds_; // index of each vertex's first edge; second vertex of each edge
};

// The order of edges in `Edges`, for callers that sort edges themselves.
constexpr bool compareIntPair(const Edges::Edge& a, const Edges::Edge& b) { return a < b; }

// The edges around all faces and holes, each from its lower vertex to its higher one.
Edges enumerate_edges(std::span<const std::int32_t> faces, bool are_strips, std::int32_t vertex_count);

// Pack a face list into 1, 2 or 4 bytes per integer, whichever is enough, after a byte with the number of bits.
// Unpacking returns false if the data is damaged or the list is too long.
void trivial_compress_faces(std::span<const std::int32_t> faces, bool has_negative_counts, BArray<char>& packed);
[[nodiscard]] bool trivial_decompress_faces(
    const BArray<char>& packed, bool has_negative_counts, BArray<std::int32_t>& faces);

}
