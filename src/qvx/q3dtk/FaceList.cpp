#include "qvx/q3dtk/FaceList.h"

#include <algorithm>

namespace q3dtk {

std::optional<std::int32_t> count_faces(std::span<const std::int32_t> faces, bool are_strips, std::int32_t vertex_count)
{
    std::int64_t found = 0;
    for (std::size_t at = 0; at < faces.size();) { // each turn reads at least a count
        const std::int64_t count = faces[at++], vertices = std::abs(count);
        if (vertices > std::int64_t(faces.size() - at)) return {};
        for (const std::int32_t vertex : faces.subspan(at, std::size_t(vertices)))
            if (vertex < 0 || vertex >= vertex_count) return {};
        at += std::size_t(vertices);
        found += are_strips ? std::max<std::int64_t>(vertices - 2, 0) : count > 0;
    }
    return std::int32_t(found);
}

Edges::Edges(std::span<const Edge> edges, std::int32_t vertex_count)
    : starts_(std::size_t(vertex_count) + 1),
      seconds_(edges.size())
{
    for (const Edge& edge : edges)
        ++starts_[std::size_t(edge.first) + 1];
    for (std::size_t i = 1; i < starts_.size(); ++i)
        starts_[i] += starts_[i - 1];
    std::vector<std::int32_t> next = starts_;
    for (const Edge& edge : edges)
        seconds_[std::size_t(next[edge.first]++)] = edge.second;

    auto kept = seconds_.begin();
    for (std::size_t first = 0; first < std::size_t(vertex_count); ++first) {
        const auto from = seconds_.begin() + starts_[first], to = seconds_.begin() + starts_[first + 1];
        starts_[first] = std::int32_t(kept - seconds_.begin());
        std::sort(from, to);
        kept = std::unique_copy(from, to, kept);
    }
    starts_.back() = std::int32_t(kept - seconds_.begin());
    seconds_.erase(kept, seconds_.end());
}

std::int32_t Edges::find(std::int32_t first, std::int32_t second) const
{
    const auto from = seconds_.begin() + starts_[first], to = seconds_.begin() + starts_[first + 1];
    const auto found = std::lower_bound(from, to, second);
    return found != to && *found == second ? std::int32_t(found - seconds_.begin()) : -1;
}

Edges enumerate_edges(std::span<const std::int32_t> faces, bool are_strips, std::int32_t vertex_count)
{
    std::vector<Edges::Edge> edges;
    edges.reserve(faces.size());
    const auto add = [&](std::int32_t a, std::int32_t b) { edges.push_back(std::minmax(a, b)); };
    for (std::size_t at = 0; at < faces.size();) {
        const std::int32_t count = faces[at++];
        const std::span<const std::int32_t> v = faces.subspan(at, std::size_t(std::abs(std::int64_t(count))));
        at += v.size();
        if (are_strips && v.size() < 2) continue;
        for (std::size_t i = 0; i < v.size(); ++i) {
            if (!are_strips) {
                add(i ? v[i - 1] : v.back(), v[i]);
            } else if (i > 0) {
                add(v[i - 1], v[i]);
                if (i > 1) add(v[count > 0 ? i - 2 : 0], v[i]);
            }
        }
    }
    return {edges, vertex_count};
}

namespace {

template<class Narrow> void narrow_to(std::span<const std::int32_t> from, char* to)
{
    for (const std::int32_t v : from) {
        const auto part = Narrow(v);
        std::memcpy(to, &part, sizeof part);
        to += sizeof part;
    }
}

template<class Narrow> void widen_from(const char* from, std::span<std::int32_t> to)
{
    for (std::int32_t& v : to) {
        Narrow part;
        std::memcpy(&part, from, sizeof part);
        v = std::int32_t(part);
        from += sizeof part;
    }
}

}

void narrow(std::span<const std::int32_t> from, int bytes, char* to)
{
    if (bytes == 1) return narrow_to<std::uint8_t>(from, to);
    if (bytes == 2) return narrow_to<std::uint16_t>(from, to);
    narrow_to<std::int32_t>(from, to);
}

void widen(const char* from, int bytes, bool are_signed, std::span<std::int32_t> to)
{
    if (bytes == 1) return are_signed ? widen_from<std::int8_t>(from, to) : widen_from<std::uint8_t>(from, to);
    if (bytes == 2) return are_signed ? widen_from<std::int16_t>(from, to) : widen_from<std::uint16_t>(from, to);
    widen_from<std::int32_t>(from, to);
}

void trivial_compress_faces(std::span<const std::int32_t> faces, bool has_negative_counts, BArray<char>& packed)
{
    std::int32_t least = 0, greatest = 0;
    for (const std::int32_t v : faces) {
        least = std::min(least, v);
        greatest = std::max(greatest, v);
    }
    const auto fits = [&](int bits) {
        const std::int32_t max = has_negative_counts ? (1 << (bits - 1)) - 1 : (1 << bits) - 1;
        return greatest <= max && least >= (has_negative_counts ? -max - 1 : 0);
    };
    const int bytes = fits(8) ? 1 : fits(16) ? 2 : 4;
    resize(packed, 1 + faces.size() * std::size_t(bytes));
    packed[0] = char(8 * bytes);
    narrow(faces, bytes, packed.data() + 1);
}

bool trivial_decompress_faces(const BArray<char>& packed, bool has_negative_counts, BArray<std::int32_t>& faces)
{
    const int bits = packed.empty() ? 0 : packed[0];
    if (bits != 8 && bits != 16 && bits != 32) return false;
    const std::size_t n = (packed.size() - 1) / std::size_t(bits / 8);
    if (n > std::size_t(max_face_list_length)) return false;
    resize(faces, n);
    widen(packed.data() + 1, bits / 8, has_negative_counts, faces);
    return true;
}

}
