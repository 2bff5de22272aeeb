#include "qvx/q3dtk/edgebreaker/Traversal.h"

#include <cassert>

namespace q3dtk::edgebreaker {
namespace {

struct Traverser {
    Surface& surface;
    Traversal& out;
    std::vector<HalfEdge>& half_edges = surface.half_edges;

    // The boundary of the triangles that were not visited yet, as a linked list of their half-edges.
    struct Link {
        std::int32_t before = none, after = none;
    };
    std::vector<Link> links = std::vector<Link>(half_edges.size());
    std::vector<char> visited = std::vector<char>(half_edges.size() / 3); // triangles
    std::vector<char> seen = std::vector<char>(surface.points.size());    // vertices
    std::vector<std::int32_t> waiting = {};                               // gates of the loops that were split off

    void link(std::int32_t h, std::int32_t after)
    {
        links[h].after = after;
        links[after].before = h;
    }
    bool on_boundary(std::int32_t h) const { return half_edges[h].twin == none || visited[half_edges[h].twin / 3]; }

    void create(std::int32_t vertex, std::array<std::int32_t, 3> predictors)
    {
        seen[vertex] = 1;
        out.vertices.push_back(vertex);
        out.predictors.push_back(predictors);
    }

    // Cuts a closed piece open along two edges, which gives it a boundary of four half-edges.
    void open_sphere(std::int32_t h)
    {
        for (const std::int32_t side : {h, next(h)}) {
            half_edges[half_edges[side].twin].twin = none;
            half_edges[side].twin = none;
        }
        std::int32_t& between = half_edges[next(h)].start;
        surface.points.push_back(surface.points[between]);
        seen.push_back(0);
        between = std::int32_t(surface.points.size()) - 1;
    }

    void traverse_piece(std::int32_t gate);
};

// Visits all triangles of a connected piece. `gate` must be on its boundary.
void Traverser::traverse_piece(std::int32_t gate)
{
    std::int32_t last = gate;
    create(half_edges[gate].start, {none, none, none});
    for (std::int32_t h; (h = next_on_boundary(half_edges, last)) != gate; last = h) {
        create(half_edges[h].start, {half_edges[last].start, none, none});
        link(last, h);
    }
    link(last, gate);

    for (;;) { // ends, because each turn visits another triangle
        assert(!visited[gate / 3]);
        const std::int32_t n = next(gate), p = prev(gate), before = links[gate].before, after = links[gate].after;
        const std::int32_t a = half_edges[gate].start, b = half_edges[n].start, c = half_edges[p].start;
        const std::int32_t twin_n = half_edges[n].twin, twin_p = half_edges[p].twin;
        visited[gate / 3] = 1;
        out.gates.push_back(gate);
        if (!seen[c]) {
            out.ops.push_back(Op::C);
            const std::int32_t across = half_edges[gate].twin;
            create(c, {a, b, across == none ? none : half_edges[prev(across)].start});
            link(before, twin_p);
            link(twin_p, twin_n);
            link(twin_n, after);
            gate = twin_n;
        } else if (before == p && after == n) {
            out.ops.push_back(Op::E);
            if (waiting.empty()) return;
            gate = waiting.back();
            waiting.pop_back();
        } else if (before == p) {
            out.ops.push_back(Op::L);
            link(links[p].before, twin_n);
            link(twin_n, after);
            gate = twin_n;
        } else if (after == n) {
            out.ops.push_back(Op::R);
            link(before, twin_p);
            link(twin_p, links[n].after);
            gate = twin_p;
        } else {
            out.ops.push_back(Op::S);
            // Finds the boundary half-edges before and after c. Searching on both sides of c at the same time is fast
            // even if many triangles meet there.
            std::int32_t in = n, from = p;
            for (;;) { // ends, because c is on the boundary
                in = prev(half_edges[in].twin);
                if (on_boundary(in)) {
                    from = links[in].after;
                    break;
                }
                from = next(half_edges[from].twin);
                if (on_boundary(from)) {
                    in = links[from].before;
                    break;
                }
            }
            link(before, twin_p);
            link(twin_p, from);
            link(in, twin_n);
            link(twin_n, after);
            waiting.push_back(twin_p);
            gate = twin_n;
        }
    }
}

}

void traverse(Surface& surface, Traversal& traversal)
{
    Traverser t{surface, traversal};
    const std::int32_t count = std::int32_t(surface.half_edges.size());
    traversal.ops.reserve(count / 3);
    traversal.gates.reserve(count / 3);
    std::int32_t start = 0;
    for (std::int32_t h = 0; h < count; ++h)
        if (surface.half_edges[h].twin == none && !t.visited[h / 3]) t.traverse_piece(start = h);
    for (std::int32_t i = 0, h = start; i < count; ++i, h = h + 1 < count ? h + 1 : 0)
        if (!t.visited[h / 3]) {
            t.open_sphere(h);
            t.traverse_piece(h);
        }
}

}
