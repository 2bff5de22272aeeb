#include "qvx/q3dtk/edgebreaker/Vertices.h"

#include "qvx/q3dtk/FloatCodec.h"
#include "qvx/q3dtk/edgebreaker/Bits.h"

#include <utility>

namespace q3dtk::edgebreaker {
namespace {

// Small numbers take few bits. A field of ones means that the number is in the next field, which has the next width.
constexpr int residual_widths[] = {2, 6, 10, 14, 18, 22, 26, 31, 32};
constexpr int raw_widths[] = {16, 31, 32};
constexpr int old_widths[] = {2, 6, 10, 14, 18, 22, 26, 31};

std::uint32_t get_escaped(BitReader& reader, std::span<const int> widths)
{
    for (std::size_t i = 0;; ++i) {
        const std::uint32_t ones = ~0u >> (32 - widths[i]), field = reader.get(widths[i]);
        if (field != ones || i + 1 == widths.size()) return field - (ones >> 1);
    }
}

void put_escaped(BitWriter& writer, std::span<const int> widths, std::uint32_t value)
{
    for (std::size_t i = 0;; ++i) {
        const std::uint32_t ones = ~0u >> (32 - widths[i]), field = value + (ones >> 1);
        const bool fits = field < ones || i + 1 == widths.size();
        writer.put(fits ? field & ones : ones, widths[i]);
        if (fits) return;
    }
}

// The order in which the vertices of a mesh are stored. `raw` has the vertices of each piece's first triangle, which
// are stored as they are. From there, edges are crossed one by one, and the opposite vertices are predicted.
// `predicted` has the half-edges on the far side of these edges.
struct Order {
    std::vector<std::int32_t> raw, predicted;
};

Order find_order(std::span<const HalfEdge> mesh, std::size_t vertex_count)
{
    Order order;
    std::vector<char> seen(vertex_count);
    const auto first_visit = [&](std::int32_t vertex) { return !std::exchange(seen[vertex], 1); };
    std::vector<std::int32_t> to_cross;
    const auto cross_later = [&](std::int32_t h) {
        if (mesh[h].twin != none) to_cross.push_back(h);
    };
    for (std::int32_t h = 0; h < std::int32_t(mesh.size()); ++h) {
        if (mesh[h].start == none || seen[mesh[h].start]) continue;
        for (const std::int32_t corner : {h, next(h), prev(h)}) {
            if (first_visit(mesh[corner].start)) order.raw.push_back(mesh[corner].start);
            cross_later(corner);
        }
        while (!to_cross.empty()) {
            const std::int32_t far = mesh[to_cross.back()].twin, opposite = mesh[prev(far)].start;
            to_cross.pop_back();
            if (opposite == none || !first_visit(opposite)) continue;
            order.predicted.push_back(far);
            cross_later(next(far));
            cross_later(prev(far));
        }
    }
    return order;
}

// Predicts the vertex opposite a crossed edge as the fourth corner of a parallelogram.
Codes predict_across(std::span<const HalfEdge> mesh, std::int32_t far, const std::vector<Codes>& codes)
{
    const Codes &a = codes[mesh[far].start], &b = codes[mesh[next(far)].start],
                &c = codes[mesh[prev(mesh[far].twin)].start];
    return {a[0] + b[0] - c[0], a[1] + b[1] - c[1], a[2] + b[2] - c[2]};
}

Codes predict_from_triple(const std::array<std::int32_t, 3>& triple, const std::vector<Codes>& codes)
{
    const auto [i, j, k] = triple;
    if (i != none && j != none && k != none)
        return {codes[i][0] + codes[j][0] - codes[k][0], codes[i][1] + codes[j][1] - codes[k][1],
            codes[i][2] + codes[j][2] - codes[k][2]};
    for (const std::int32_t known : triple)
        if (known != none) return codes[known];
    return {};
}

void read_codes(BitReader& reader, const Order& order, std::span<const HalfEdge> mesh, std::vector<Codes>& codes)
{
    for (const std::int32_t vertex : order.raw)
        for (std::uint32_t& code : codes[vertex])
            code = get_escaped(reader, raw_widths);
    for (const std::int32_t far : order.predicted) {
        Codes& vertex = codes[mesh[prev(far)].start];
        vertex = predict_across(mesh, far, codes);
        for (std::uint32_t& code : vertex)
            code -= get_escaped(reader, residual_widths);
    }
}

void write_codes(BitWriter& writer, const Order& order, std::span<const HalfEdge> mesh, const std::vector<Codes>& codes)
{
    for (const std::int32_t vertex : order.raw)
        for (const std::uint32_t code : codes[vertex])
            put_escaped(writer, raw_widths, code);
    for (const std::int32_t far : order.predicted) {
        const Codes &vertex = codes[mesh[prev(far)].start], prediction = predict_across(mesh, far, codes);
        for (std::size_t axis = 0; axis < 3; ++axis)
            put_escaped(writer, residual_widths, prediction[axis] - vertex[axis]);
    }
}

std::vector<Strip> read_strips(BitReader& reader, std::size_t max)
{
    const std::uint32_t count = get_escaped(reader, raw_widths);
    if (count > max) return {};
    std::vector<Strip> strips(count);
    std::uint32_t place = 0;
    for (Strip& strip : strips)
        strip.place = std::int32_t(place += get_escaped(reader, raw_widths));
    for (Strip& strip : strips)
        strip.vertex_count = std::int32_t(get_escaped(reader, residual_widths) + 3);
    return strips;
}

void write_strips(BitWriter& writer, std::span<const Strip> strips)
{
    put_escaped(writer, raw_widths, std::uint32_t(strips.size()));
    std::int32_t last = 0;
    for (const Strip& strip : strips)
        put_escaped(writer, raw_widths, std::uint32_t(strip.place - std::exchange(last, strip.place)));
    for (const Strip& strip : strips)
        put_escaped(writer, residual_widths, std::uint32_t(strip.vertex_count - 3));
}

// Appends a strip to a face list. Returns false if it crosses an edge that was cut.
bool append_strip(std::span<const HalfEdge> mesh, Strip strip, std::vector<std::int32_t>& faces)
{
    std::int32_t h = strip.place;
    faces.insert(faces.end(), {strip.vertex_count, mesh[h].start, mesh[next(h)].start});
    for (std::int32_t i = 2; mesh[h].start != none; ++i) {
        faces.push_back(mesh[prev(h)].start);
        if (i == strip.vertex_count - 1) return true;
        h = mesh[i % 2 == 0 ? next(h) : prev(h)].twin;
        if (h == none) return false;
    }
    return false;
}

}

std::vector<Codes> to_codes(std::span<const float> values, std::span<const float> box, int bits)
{
    const std::uint32_t largest = ~0u >> (32 - bits);
    float scale[3];
    for (std::size_t axis = 0; axis < 3; ++axis)
        scale[axis] = quantizing_scale(box[axis], box[3 + axis], largest);
    std::vector<Codes> codes(values.size() / 3);
    for (std::size_t i = 0; i < codes.size(); ++i)
        for (std::size_t axis = 0; axis < 3; ++axis)
            codes[i][axis] = quantize(values[3 * i + axis], box[axis], scale[axis], largest);
    return codes;
}

std::vector<float> from_codes(
    std::span<const Codes> codes, std::span<const float> box, const std::array<std::int32_t, 3>& bits)
{
    std::vector<float> values;
    values.reserve(3 * codes.size());
    float step[3];
    std::uint32_t largest[3];
    for (std::size_t axis = 0; axis < 3; ++axis) {
        largest[axis] = ~0u >> (32 - bits[axis]);
        step[axis] = (box[3 + axis] - box[axis]) / float(largest[axis]);
    }
    for (const Codes& c : codes)
        for (std::size_t axis = 0; axis < 3; ++axis)
            values.push_back(
                c[axis] == largest[axis] ? box[3 + axis] : float(std::int32_t(c[axis])) * step[axis] + box[axis]);
    return values;
}

std::vector<std::int32_t> join_strips(std::span<const HalfEdge> mesh, std::span<const Strip> strips)
{
    if (strips.empty()) return {};
    std::int32_t triangles = 0;
    for (std::size_t h = 0; h < mesh.size(); h += 3)
        triangles += mesh[h].start != none;
    std::vector<std::int32_t> faces;
    for (const Strip& strip : strips) {
        if (strip.place < 0 || std::size_t(strip.place) >= mesh.size()) return {};
        if (strip.vertex_count < 3 || strip.vertex_count - 2 > triangles) return {};
        triangles -= strip.vertex_count - 2;
        if (!append_strip(mesh, strip, faces)) return {};
    }
    return triangles == 0 ? faces : std::vector<std::int32_t>();
}

bool read_vertices(const Block& block, std::span<const HalfEdge> mesh, Vertices& vertices)
{
    BitReader reader(block.points);
    const bool has_strips = get_escaped(reader, residual_widths) != 0;
    const std::uint32_t raw = get_escaped(reader, raw_widths), predicted = get_escaped(reader, raw_widths);
    if (block.header.points_scheme > 0 || block.header.normals_scheme > 0) {
        const std::size_t vertex_count = block.header.vertex_count;
        const Order order = find_order(mesh, vertex_count);
        if (raw != order.raw.size() || predicted != order.predicted.size() || raw + predicted != vertex_count)
            return false;
        for (const auto& [scheme, codes] : {std::pair(block.header.points_scheme, &vertices.points),
                 std::pair(block.header.normals_scheme, &vertices.normals)}) {
            if (scheme <= 0) continue;
            codes->resize(vertex_count);
            read_codes(reader, order, mesh, *codes);
        }
    }
    if (has_strips) vertices.strips = read_strips(reader, mesh.size() / 3);
    return !reader.past_end();
}

std::size_t write_vertices(
    const Vertices& vertices, std::span<const HalfEdge> mesh, std::size_t vertex_count, std::span<std::uint8_t> to)
{
    if (vertices.points.empty() && vertices.normals.empty() && vertices.strips.empty()) return 0;
    BitWriter writer(to);
    const Order order = find_order(mesh, vertex_count);
    put_escaped(writer, residual_widths, !vertices.strips.empty());
    put_escaped(writer, raw_widths, std::uint32_t(order.raw.size()));
    put_escaped(writer, raw_widths, std::uint32_t(order.predicted.size()));
    if (!vertices.points.empty()) write_codes(writer, order, mesh, vertices.points);
    if (!vertices.normals.empty()) write_codes(writer, order, mesh, vertices.normals);
    if (!vertices.strips.empty()) write_strips(writer, vertices.strips);
    return writer.finish();
}

bool read_old_codes(
    std::span<const std::uint8_t> section, bool escapes, const Predictors& predictors, std::vector<Codes>& codes)
{
    BitReader reader(section);
    for (std::size_t i = 0; i < codes.size(); ++i) {
        codes[i] = predict_from_triple(predictors[i], codes);
        for (std::size_t axis = 0; axis < 3; ++axis) {
            if (escapes) {
                codes[i][axis] += get_escaped(reader, old_widths);
                continue;
            }
            std::int16_t residual;
            const std::size_t at = (3 * i + axis) * sizeof residual;
            if (at + sizeof residual > section.size()) return false;
            std::memcpy(&residual, &section[at], sizeof residual);
            codes[i][axis] += std::uint32_t(std::int32_t{residual});
        }
    }
    return !reader.past_end();
}

std::size_t write_old_codes(
    const std::vector<Codes>& codes, bool escapes, const Predictors& predictors, std::span<std::uint8_t> to)
{
    BitWriter writer(to);
    for (std::size_t i = 0; i < codes.size(); ++i) {
        const Codes prediction = predict_from_triple(predictors[i], codes);
        for (std::size_t axis = 0; axis < 3; ++axis) {
            const std::uint32_t residual = codes[i][axis] - prediction[axis];
            const std::size_t at = (3 * i + axis) * sizeof(std::int16_t);
            if (escapes)
                put_escaped(writer, old_widths, residual);
            else if (at + sizeof(std::int16_t) <= to.size())
                std::memcpy(&to[at], &residual, sizeof(std::int16_t));
        }
    }
    return escapes ? writer.finish() : 3 * codes.size() * sizeof(std::int16_t);
}

}
