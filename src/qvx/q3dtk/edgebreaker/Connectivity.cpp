#include "qvx/q3dtk/edgebreaker/Connectivity.h"

#include <algorithm>

namespace q3dtk::edgebreaker {
namespace {

// Most steps along loops and stacks that an operation can take on average. Real meshes need a few. The limit stops
// blocks that were made to keep a reader busy.
constexpr std::int64_t max_steps_per_op = 100;

// An edge of a loop that is not filled with triangles yet. It leads from its vertex to the vertex of the next edge.
struct LoopEdge {
    std::int32_t next, prev, vertex;
    std::int32_t twin; // the half-edge of the triangle on the other side
};

class Loops {
public:
    LoopEdge& operator[](std::int32_t e) { return edges_[e]; }

    std::int32_t add(std::int32_t vertex, std::int32_t twin = none)
    {
        std::int32_t e = free_;
        if (e == none) {
            e = std::int32_t(edges_.size());
            edges_.emplace_back();
        } else {
            free_ = (*this)[e].next;
        }
        (*this)[e] = {e, e, vertex, twin};
        return e;
    }
    void drop(std::int32_t e)
    {
        (*this)[e].next = free_;
        free_ = e;
    }
    void link(std::int32_t e, std::int32_t next)
    {
        (*this)[e].next = next;
        (*this)[next].prev = e;
    }

private:
    std::vector<LoopEdge> edges_;
    std::int32_t free_ = none; // first unused edge; `next` leads to the others
};

struct Decoder {
    const SideTable& table;
    Connectivity& mesh;
    std::int64_t steps; // steps that are left, see max_steps_per_op
    Loops loops;

    // Creates a vertex with its predictors, and returns its index.
    std::int32_t create(std::int32_t i, std::int32_t j, std::int32_t k)
    {
        mesh.predictors.push_back({i, j, k});
        return std::int32_t(mesh.predictors.size()) - 1;
    }
    // Creates a loop of new vertices, and returns its first edge.
    std::int32_t create_loop(std::int64_t length, bool predicted)
    {
        const std::int32_t first = loops.add(create(none, none, none));
        for (std::int32_t last = first; length > 1; --length) {
            const std::int32_t e = loops.add(create(predicted ? loops[last].vertex : none, none, none));
            loops.link(last, e);
            loops.link(e, first);
            last = e;
        }
        return first;
    }
    // Returns the edge that comes `distance` edges after e in a loop of the given length, or `none` when no steps are
    // left.
    std::int32_t walk(std::int32_t e, std::int64_t distance, std::int64_t length)
    {
        if ((steps -= std::min(distance, length - distance)) < 0) return none;
        if (distance <= length / 2)
            for (; distance > 0; --distance)
                e = loops[e].next;
        else
            for (; distance < length; ++distance)
                e = loops[e].prev;
        return e;
    }
};

// A connected piece of the mesh. The lengths of its loops follow from its operations.
struct Piece {
    std::size_t op_count;
    std::int64_t first_loop;
    std::vector<std::int64_t> split_loops; // the length of the current loop after each S
    bool joins;                            // whether there are operations M or M2
};

// Finds the end of the first piece and the lengths of its loops. Returns false if the operations are not valid.
bool measure_piece(std::span<const Op> ops, const SideTable& table, std::int64_t& steps, Piece& piece)
{
    struct Split {
        std::size_t number;
        std::int64_t filled_before;
    };
    std::vector<Split> splits;
    std::int64_t filled = 0; // edges removed from the loops, minus edges added
    std::size_t joins = 0, merges = 0;
    piece.split_loops.clear();
    for (std::size_t i = 0; i < ops.size(); ++i) {
        switch (ops[i]) {
        case Op::C:
            --filled;
            break;
        case Op::L:
        case Op::R:
            ++filled;
            break;
        case Op::E:
            filled += 3;
            if (splits.empty()) {
                piece.op_count = i + 1;
                piece.first_loop = filled;
                piece.joins = joins + merges > 0;
                return filled >= 3 && (joins == 0 || merges == 0);
            }
            piece.split_loops[splits.back().number] = filled - splits.back().filled_before;
            splits.pop_back();
            break;
        case Op::S:
            --filled;
            splits.push_back({piece.split_loops.size(), filled});
            piece.split_loops.push_back(0);
            break;
        case Op::M:
            if (joins == table.loop_lengths.size() || table.loop_lengths[joins] < 1) return false;
            filled -= 1 + std::int64_t{table.loop_lengths[joins++]};
            break;
        case Op::M2: {
            if (merges == std::min(table.loop_lengths.size(), table.merge_stack_offsets.size())) return false;
            const std::int32_t depth = table.merge_stack_offsets[merges];
            if (depth < 0 || std::size_t(depth) >= splits.size() || (steps -= depth) < 0) return false;
            const auto split = splits.end() - 1 - depth;
            piece.split_loops[split->number] = table.loop_lengths[merges++] + filled - split->filled_before;
            splits.erase(split);
            --filled;
            break;
        }
        default:
            return false;
        }
    }
    return false;
}

// Creates the triangles of a piece, one for each operation. Loops that an S has split off wait on a stack.
bool decode_piece(Decoder& d, std::span<const Op> ops, const Piece& piece)
{
    struct Loop {
        std::int32_t gate;
        std::int64_t length;
        std::int32_t opposite; // the third vertex of the triangle across the gate
    };
    Loop loop{d.create_loop(piece.first_loop, true), piece.first_loop, none};
    std::vector<Loop> waiting;
    Loops& edges = d.loops;
    std::size_t splits = 0, joins = 0;

    for (const Op op : ops) {
        const std::int32_t gate = loop.gate, before = edges[gate].prev, after = edges[gate].next;
        const std::int32_t a = edges[gate].vertex, b = edges[after].vertex;
        const std::int32_t triangle = std::int32_t(d.mesh.half_edges.size());
        HalfEdge sides[] = {{a, edges[gate].twin}, {b, none}, {none, none}};
        std::int32_t& c = sides[2].start;

        // Sets c to the vertex where `last` ends, and returns a new edge e from a to c. The gate, which leads from a to
        // b, becomes the edge from c to b.
        //
        //     first <-- c <-- last
        //           e  / \  gate
        //   before -> a---b -> after
        const auto connect = [&](std::int32_t last) {
            const std::int32_t e = edges.add(a, triangle + 2), first = edges[last].next;
            c = edges[first].vertex;
            edges.link(before, e);
            edges.link(e, first);
            edges.link(last, gate);
            return e;
        };

        switch (op) {
        case Op::C: {
            c = d.create(a, b, loop.opposite);
            const std::int32_t e = edges.add(a, triangle + 2);
            edges.link(before, e);
            edges.link(e, gate);
            ++loop.length;
            loop.opposite = a;
            break;
        }
        case Op::L:
            if (--loop.length < 3) return false;
            c = edges[before].vertex;
            sides[2].twin = edges[before].twin;
            edges.link(edges[before].prev, gate);
            edges.drop(before);
            loop.opposite = a;
            break;
        case Op::R:
            if (--loop.length < 3) return false;
            c = edges[edges[after].next].vertex;
            sides[1].twin = edges[after].twin;
            edges.link(gate, edges[after].next);
            edges.drop(after);
            loop.opposite = b;
            break;
        case Op::E:
            if (loop.length != 3) return false;
            c = edges[before].vertex;
            sides[1].twin = edges[after].twin;
            sides[2].twin = edges[before].twin;
            for (const std::int32_t e : {before, gate, after})
                edges.drop(e);
            if (waiting.empty()) break; // the last operation
            loop = waiting.back();
            waiting.pop_back();
            break;
        case Op::S: {
            const std::int64_t next_length = piece.split_loops[splits++],
                               waiting_length = loop.length + 1 - next_length;
            if (next_length < 3 || waiting_length < 3) return false;
            const std::int32_t last = d.walk(gate, next_length - 1, loop.length);
            if (last == none) return false;
            waiting.push_back({connect(last), waiting_length, b});
            loop = {gate, next_length, a};
            break;
        }
        case Op::M: {
            const std::int32_t length = d.table.loop_lengths[joins++];
            connect(edges[d.create_loop(length, false)].prev);
            loop.length += length + 1;
            break;
        }
        case Op::M2: {
            const auto other = waiting.end() - 1 - d.table.merge_stack_offsets[joins];
            const std::int32_t distance = d.table.merge_gate_offsets[joins++];
            if (distance < 0 || distance >= other->length) return false;
            const std::int32_t last = d.walk(other->gate, distance, other->length);
            if (last == none) return false;
            connect(last);
            loop = {gate, loop.length + other->length + 1, other->opposite};
            waiting.erase(other);
            break;
        }
        }

        if (op == Op::R) {
            edges[gate].twin = triangle + 2;
        } else if (op != Op::E) {
            edges[gate].vertex = c;
            edges[gate].twin = triangle + 1;
        }
        for (std::int32_t i = 0; i < 3; ++i) {
            if (sides[i].twin != none) d.mesh.half_edges[sides[i].twin].twin = triangle + i;
            d.mesh.half_edges.push_back(sides[i]);
        }
    }
    return true;
}

}

bool decode_connectivity(std::span<const Op> ops, const SideTable& table, Connectivity& mesh)
{
    mesh.half_edges.reserve(3 * ops.size());
    Decoder decoder{table, mesh, max_steps_per_op * std::int64_t(ops.size()), {}};
    for (Piece piece; !ops.empty(); ops = ops.subspan(piece.op_count)) {
        if (!measure_piece(ops, table, decoder.steps, piece)) return false;
        // A block with M or M2 must have only one piece. With more, writers store the numbers of these operations in
        // different orders.
        if (piece.joins && (!mesh.half_edges.empty() || piece.op_count < ops.size())) return false;
        if (!decode_piece(decoder, ops.first(piece.op_count), piece)) return false;
    }
    return true;
}

}
