#include "qvx/q3dtk/Nurbs.h"

#include "qvx/q3dtk/Archive.h"

#include <new>

using namespace q3dtk;

static constexpr const char *bad_curve = "bad NURBS Curve count", *bad_surface = "bad NURBS Surface count";

static const HandlerFamily nurbs([](HandlerTable& table) {
    table.add<TK_NURBS_Curve>();
    table.add<TK_NURBS_Surface>();
});

template class q3dtk::OpcodeWithFields<SV_NURBS_Trim>;

namespace {

using Trims = std::deque<std::unique_ptr<SV_NURBS_Trim>>;

bool are_valid(const Trims& trims)
{
    return trims.size() <= std::size_t(max_parts) &&
        std::ranges::all_of(trims, [](const auto& trim) { return trim->is_valid(); });
}

// Each trim is preceded by its type, and the last one is followed by a 0.
template<class Ar> TK_Status trim_list(Ar& ar, std::uint8_t& next, Trims& trims)
{
    BSF_FIELDS
    if (ar.reading) trims.clear();
    for (ar.progress() = 0; ar.progress() < std::ssize(trims); ++ar.progress()) {
        trims[std::size_t(ar.progress())]->rewind();
        BSF_STEP(ar.nested(*trims[std::size_t(ar.progress())]));
    }
    for (next = 0;;) { // ends, because each turn reads a byte
        BSF_STEP(ar.flags8("Type", next));
        if (next == 0) break;
        if (next > SV_NURBS_Trim::collection) return ar.fail("Unknown trim type");
        if (!ar.add_parts(1)) return ar.fail("too many trims");
        trims.push_back(std::make_unique<SV_NURBS_Trim>(next));
        BSF_STEP(ar.nested(*trims.back()));
    }
    BSF_END;
}

}

bool TK_NURBS_Curve::set_curve(std::uint8_t new_degree, std::int32_t new_count, float new_start, float new_end)
{
    degree = new_degree;
    count = new_count;
    start = new_start;
    end = new_end;
    if (start != 0) optionals |= has_start;
    if (end != 1) optionals |= has_end;
    const auto n = std::size_t(count);
    return control_points.resize(3 * n) && weights.resize(n) && knots.resize(degree + n + 1);
}

void TK_NURBS_Curve::Reset()
{
    optionals = degree = 0;
    count = 0;
    control_points.clear();
    weights.clear();
    knots.clear();
    start = 0;
    end = 1;
    OpcodeWithFields::Reset();
}

TK_Status TK_NURBS_Curve::before_write(BStreamFileToolkit& tk)
{
    const std::int64_t n = count;
    const bool good = n <= max_count && holds(control_points, 3 * n) &&
        (!(optionals & has_weights) || holds(weights, n)) && (!(optionals & has_knots) || holds(knots, degree + n + 1));
    return good ? TK_Ok : tk.Error(bad_curve);
}

template<class Ar> TK_Status TK_NURBS_Curve::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.flags8("Optionals", optionals));
    BSF_STEP(ar.u8("Degree", degree));
    BSF_STEP(ar.count("Control_Point_Count", count, bad_curve));
    BSF_STEP(ar.floats("Control_Points", control_points, {3, count}));
    if (optionals & has_weights) BSF_STEP(ar.floats("Weights", weights, count));
    if (optionals & has_knots) BSF_STEP(ar.floats("Knots", knots, degree + count + 1));
    if (optionals & has_start) BSF_STEP(ar.f32("Start", start));
    if (optionals & has_end) BSF_STEP(ar.f32("End", end));
    BSF_END;
}

bool SV_NURBS_Trim::is_valid() const
{
    const std::int64_t n = count;
    if (type == collection) return are_valid(children);
    if (type != polyline && type != curve) return false;
    return n <= max_count && holds(points, 2 * n) &&
        (type == polyline ||
            ((!(options & has_weights) || holds(weights, n)) &&
                (!(options & has_knots) || holds(knots, degree + n + 1))));
}

template<class Ar> TK_Status SV_NURBS_Trim::fields(Ar& ar)
{
    BSF_FIELDS
    if (ar.writing) BSF_STEP(ar.flags8("Type", type));
    BSF_STEP(ar.flags8("Options", options));
    if (type == collection) {
        ar.indent(-1);
        BSF_STEP(trim_list(ar, next_, children));
        ar.indent(1);
    } else {
        BSF_STEP(ar.count("Count", count, "bad NURBS Trim count"));
        BSF_STEP(ar.floats("Points", points, {2, count}));
    }
    if (type == curve) {
        BSF_STEP(ar.u8("Degree", degree));
        if (options & has_weights) BSF_STEP(ar.floats("Weights", weights, count));
        if (options & has_knots) BSF_STEP(ar.floats("Knots", knots, degree + count + 1));
    }
    BSF_END;
}

bool TK_NURBS_Surface::set_surface(
    std::uint8_t u_degree, std::uint8_t v_degree, std::int32_t u_count, std::int32_t v_count)
{
    degree[0] = u_degree;
    degree[1] = v_degree;
    size[0] = u_count;
    size[1] = v_count;
    trims.clear();
    const auto u = std::size_t(u_count), v = std::size_t(v_count);
    return control_points.resize(3 * u * v) && weights.resize(u * v) && knots[0].resize(u_degree + u + 1) &&
        knots[1].resize(v_degree + v + 1);
}

SV_NURBS_Trim* TK_NURBS_Surface::new_trim(std::uint8_t type)
{
    try {
        return trims.emplace_front(std::make_unique<SV_NURBS_Trim>(type)).get();
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

void TK_NURBS_Surface::Reset()
{
    optionals = degree[0] = degree[1] = 0;
    size[0] = size[1] = 0;
    control_points.clear();
    weights.clear();
    for (BArray<float>& k : knots)
        k.clear();
    trims.clear();
    OpcodeWithFields::Reset();
}

bool TK_NURBS_Surface::has_good_size() const
{
    return size[0] >= 0 && size[1] >= 0 && size[0] <= max_count && size[1] <= max_count &&
        size[0] * std::int64_t(size[1]) <= max_count;
}

TK_Status TK_NURBS_Surface::before_write(BStreamFileToolkit& tk)
{
    if (const TK_Status s = since(tk, 650); s != TK_Ok) return s;
    const std::int64_t u = size[0], v = size[1];
    const bool good = has_good_size() && holds(control_points, 3 * u * v) &&
        (!(optionals & has_weights) || holds(weights, u * v)) &&
        (!(optionals & has_knots) || (holds(knots[0], degree[0] + u + 1) && holds(knots[1], degree[1] + v + 1))) &&
        (!(optionals & has_trims) || are_valid(trims));
    return good ? TK_Ok : tk.Error(bad_surface);
}

template<class Ar> TK_Status TK_NURBS_Surface::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.flags8("Optionals", optionals));
    BSF_STEP(ar.u8s("Degree", degree, 2));
    BSF_STEP(ar.i32s("Size", size, 2));
    if (!has_good_size()) return ar.fail(bad_surface);
    BSF_STEP(ar.floats("Control_Points", control_points, {3, size[0], size[1]}));
    if (optionals & has_weights) BSF_STEP(ar.floats("Weights", weights, {size[0], size[1]}));
    if (optionals & has_knots) {
        BSF_STEP(ar.floats("U_Knots", knots[0], degree[0] + size[0] + 1));
        BSF_STEP(ar.floats("V_Knots", knots[1], degree[1] + size[1] + 1));
    }
    if (optionals & has_trims) BSF_STEP(trim_list(ar, next_, trims));
    BSF_END;
}
