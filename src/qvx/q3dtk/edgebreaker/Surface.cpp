#include "qvx/q3dtk/edgebreaker/Surface.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace q3dtk::edgebreaker {
namespace {

void make_twins(std::vector<HalfEdge>& half_edges, std::int32_t g, std::int32_t h)
{
    half_edges[g].twin = h;
    half_edges[h].twin = g;
}

void cut(std::vector<HalfEdge>& half_edges, std::int32_t h)
{
    const std::int32_t twin = std::exchange(half_edges[h].twin, none);
    if (twin != none) half_edges[twin].twin = none;
}

// Makes two half-edges twins if they connect the same points in opposite directions. If more than two half-edges
// connect the same points, and not all in the same direction, their triangles are separated from all neighbours, and
// the result is false.
bool match_twins(std::vector<HalfEdge>& half_edges, std::int32_t point_count)
{
    // Sorts by the lower point first, in linear time, and then by the other point.
    struct Side {
        std::int32_t other_point, half_edge;
    };
    std::vector<Side> sides(half_edges.size());
    std::vector<std::int32_t> ends(point_count + 1);
    const std::int32_t count = std::int32_t(half_edges.size());
    const auto points = [&](std::int32_t h) { return std::minmax(half_edges[h].start, half_edges[next(h)].start); };
    for (std::int32_t h = 0; h < count; ++h)
        ++ends[points(h).first + 1];
    std::partial_sum(ends.begin(), ends.end(), ends.begin());
    for (std::int32_t h = 0; h < count; ++h) {
        const auto [lower, other] = points(h);
        sides[ends[lower]++] = {other, h};
    }

    std::vector<std::int32_t> non_manifold;
    auto group = sides.begin();
    for (std::int32_t point = 0; point < point_count; ++point) {
        const auto end = sides.begin() + ends[point];
        std::sort(group, end, [](const Side& a, const Side& b) { return a.other_point < b.other_point; });
        while (group != end) {
            std::int32_t last[2] = {none, none}; // away from the lower point, and towards it
            const auto first = group;
            for (; group != end && group->other_point == first->other_point; ++group)
                last[half_edges[group->half_edge].start != point] = group->half_edge;
            if (last[0] == none || last[1] == none) continue;
            if (group - first == 2)
                make_twins(half_edges, last[0], last[1]);
            else
                std::for_each(first, group, [&](const Side& side) { non_manifold.push_back(side.half_edge); });
        }
    }
    for (const std::int32_t h : non_manifold) {
        cut(half_edges, next(h));
        cut(half_edges, prev(h));
    }
    return non_manifold.empty();
}

// Gives every group of neighbouring triangles around a point a vertex of its own.
void split_vertices(Surface& surface)
{
    std::vector<HalfEdge>& half_edges = surface.half_edges;
    std::vector<std::int32_t> points;
    std::vector<char> done(half_edges.size());
    for (std::int32_t h = 0; h < std::int32_t(half_edges.size()); ++h) {
        if (done[h]) continue;
        const std::int32_t vertex = std::int32_t(points.size());
        points.push_back(surface.points[half_edges[h].start]);
        const auto set = [&](std::int32_t around) {
            half_edges[around].start = vertex;
            done[around] = 1;
        };
        std::int32_t around = h;
        do {
            set(around);
            around = half_edges[prev(around)].twin;
        } while (around != none && around != h);
        if (around == h) continue;
        for (around = h; half_edges[around].twin != none;)
            set(around = next(half_edges[around].twin));
    }
    surface.points = std::move(points);
}

// Sets the number of the connected piece for each triangle. Returns the number of pieces.
std::int32_t number_pieces(const std::vector<HalfEdge>& half_edges, std::vector<std::int32_t>& pieces)
{
    pieces.assign(half_edges.size() / 3, none);
    std::int32_t count = 0;
    std::vector<std::int32_t> stack;
    for (std::size_t seed = 0; seed < pieces.size(); ++seed) {
        if (pieces[seed] != none) continue;
        pieces[seed] = count;
        stack.push_back(std::int32_t(seed));
        while (!stack.empty()) {
            const std::int32_t first = 3 * stack.back();
            stack.pop_back();
            for (std::int32_t h = first; h < first + 3; ++h) {
                const std::int32_t twin = half_edges[h].twin;
                if (twin == none || pieces[twin / 3] != none) continue;
                pieces[twin / 3] = count;
                stack.push_back(twin / 3);
            }
        }
        ++count;
    }
    return count;
}

std::vector<std::vector<std::int32_t>> find_boundaries(const std::vector<HalfEdge>& half_edges)
{
    std::vector<std::vector<std::int32_t>> boundaries;
    std::vector<char> done(half_edges.size());
    for (std::int32_t h = 0; h < std::int32_t(half_edges.size()); ++h) {
        if (half_edges[h].twin != none || done[h]) continue;
        boundaries.emplace_back();
        for (std::int32_t side = h; !std::exchange(done[side], 1); side = next_on_boundary(half_edges, side))
            boundaries.back().push_back(side);
    }
    return boundaries;
}

// Closes a hole with triangles around a new vertex.
void close_hole(Surface& surface, const std::vector<std::int32_t>& boundary)
{
    std::vector<HalfEdge>& half_edges = surface.half_edges;
    const std::int32_t tip = std::int32_t(surface.points.size());
    surface.points.push_back(none);
    const std::int32_t first = std::int32_t(half_edges.size()), end = first + 3 * std::int32_t(boundary.size());
    std::int32_t triangle = first;
    for (const std::int32_t side : boundary) {
        const std::int32_t from = half_edges[side].start, to = half_edges[next(side)].start;
        const std::int32_t before = triangle == first ? end - 3 : triangle - 3,
                           after = triangle + 3 == end ? first : triangle + 3;
        half_edges.insert(half_edges.end(), {{to, side}, {from, before + 2}, {tip, after + 1}});
        half_edges[side].twin = triangle;
        triangle += 3;
    }
}

// Cuts along edges that together go once around and once through each handle.
void cut_handles(Surface& surface)
{
    std::vector<HalfEdge>& half_edges = surface.half_edges;
    // Connects the triangles by a spanning tree of crossed edges. If all other edges were cut, the surface could be
    // laid flat. Some of these edges go around handles, but most are dead ends, and are crossed as well below.
    std::vector<char> crossed(half_edges.size()), reached(half_edges.size() / 3);
    const auto cross = [&](std::int32_t h) { crossed[h] = crossed[half_edges[h].twin] = 1; };
    std::vector<std::int32_t> queue;
    for (std::size_t seed = 0; seed < reached.size(); ++seed) {
        if (reached[seed]) continue;
        reached[seed] = 1;
        queue.assign(1, std::int32_t(seed));
        for (std::size_t i = 0; i < queue.size(); ++i)
            for (std::int32_t h = 3 * queue[i]; h < 3 * queue[i] + 3; ++h) {
                const std::int32_t twin = half_edges[h].twin;
                if (twin == none || std::exchange(reached[twin / 3], 1)) continue;
                cross(h);
                queue.push_back(twin / 3);
            }
    }

    struct Ends {
        std::int32_t count = 0;
        std::int32_t half_edges = 0; // XOR of all of them, so that the last one remains
    };
    std::vector<Ends> ends(surface.points.size());
    for (std::int32_t h = 0; h < std::int32_t(half_edges.size()); ++h) {
        if (crossed[h]) continue;
        Ends& e = ends[half_edges[h].start];
        // Two boundary edges meet at each vertex of a boundary, but only one of them starts there. It counts twice, so
        // that the boundary is not taken for a dead end.
        e.count += half_edges[h].twin == none ? 2 : 1;
        e.half_edges ^= h;
    }
    for (Ends& end : ends)
        for (Ends* e = &end; e->count == 1;) {
            const std::int32_t h = e->half_edges, twin = half_edges[h].twin;
            cross(h);
            e->count = 0;
            e = &ends[half_edges[twin].start];
            --e->count;
            e->half_edges ^= twin;
        }
    for (std::size_t h = 0; h < half_edges.size(); ++h)
        if (!crossed[h]) half_edges[h].twin = none;
}

}

std::int32_t next_on_boundary(const std::vector<HalfEdge>& half_edges, std::int32_t h)
{
    for (h = next(h); half_edges[h].twin != none;)
        h = next(half_edges[h].twin);
    return h;
}

bool make_surface(std::vector<HalfEdge> triangles, std::int32_t point_count, Surface& surface)
{
    surface.half_edges = std::move(triangles);
    surface.points.resize(point_count);
    std::iota(surface.points.begin(), surface.points.end(), 0);
    const bool manifold = match_twins(surface.half_edges, point_count);
    split_vertices(surface);

    std::vector<std::int32_t> pieces;
    const std::int32_t piece_count = number_pieces(surface.half_edges, pieces);
    const std::vector<std::vector<std::int32_t>> boundaries = find_boundaries(surface.half_edges);

    // Euler's formula: vertices - edges + triangles = 2 for each piece, - 1 for each boundary, - 2 for each handle.
    std::size_t half_edge_count = surface.half_edges.size();
    std::vector<std::int32_t> open(piece_count);
    for (const auto& boundary : boundaries) {
        half_edge_count += boundary.size();
        ++open[pieces[boundary[0] / 3]];
    }
    const bool handles =
        surface.points.size() + pieces.size() + boundaries.size() < half_edge_count / 2 + 2 * open.size();

    for (const auto& boundary : boundaries)
        if (std::int32_t& still_open = open[pieces[boundary[0] / 3]]; still_open > 1) {
            close_hole(surface, boundary);
            --still_open;
        }
    if (handles) {
        cut_handles(surface);
        split_vertices(surface);
    }
    return manifold;
}

}
