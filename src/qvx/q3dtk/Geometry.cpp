#include "qvx/q3dtk/Geometry.h"

#include "qvx/q3dtk/Archive.h"

using namespace q3dtk;

static constexpr const char *bad_polypoint = "bad Polypoint count", *bad_area_light = "bad Area Light count";

static const HandlerFamily geometry([](HandlerTable& table) {
    table.add<TK_Point>('.', 'X', 'd', '|');
    table.add<TK_Line>();
    table.add<TK_Infinite_Line>();
    table.add<TK_Polypoint>('L', 'G');
    table.add<TK_Circle>('C', 'c', '\\', 'w');
    table.add<TK_Ellipse>('E', 'e');
    table.add<TK_Sphere>();
    table.add<TK_Cylinder>();
    table.add<TK_Grid>();
    table.add<TK_Area_Light>();
    table.add<TK_Spot_Light>();
    table.add<TK_Cutting_Plane>();
});

void TK_Point::Reset()
{
    std::ranges::fill(point, 0.0f);
    options = 0;
    OpcodeWithFields::Reset();
}

template<class Ar> TK_Status TK_Point::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.floats("Point", point, 3));
    if ((opcode() == '.' || opcode() == 'd') && ar.since(1170)) BSF_STEP(ar.i8("Options", options));
    BSF_END;
}

template<class Ar> TK_Status TK_Line::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.floats("Points", points, 6));
    BSF_END;
}

template<class Ar> TK_Status TK_Infinite_Line::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.floats("Points", points, 6));
    BSF_END;
}

bool TK_Polypoint::set_point_count(std::int32_t n)
{
    count = n;
    return points.resize(3 * std::size_t(std::abs(std::int64_t(n))));
}

void TK_Polypoint::Reset()
{
    count = 0;
    points.clear();
    OpcodeWithFields::Reset();
}

TK_Status TK_Polypoint::before_write(BStreamFileToolkit& tk)
{
    const bool good = opcode() == 'L' || (count >= 0 && count <= max_count);
    return good && holds(points, 3 * std::abs(std::int64_t(count))) ? TK_Ok : tk.Error(bad_polypoint);
}

template<class Ar> TK_Status TK_Polypoint::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(opcode() == 'G' ? ar.count("Count", count, bad_polypoint) : ar.i32("Count", count));
    BSF_STEP(ar.floats("Points", points, {3, std::abs(std::int64_t(count))}, bad_polypoint));
    BSF_END;
}

void TK_Circle::Reset()
{
    flags = 0;
    OpcodeWithFields::Reset();
}

template<class Ar> TK_Status TK_Circle::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.floats("Start", start, 3));
    BSF_STEP(ar.floats("Middle", middle, 3));
    BSF_STEP(ar.floats("End", end, 3));
    if (ar.since(1215)) {
        BSF_STEP(ar.flags8("Flags", flags));
        if (flags & has_center) BSF_STEP(ar.floats("Center", center, 3));
    } else if (ar.reading) {
        flags = 0;
    }
    BSF_END;
}

template<class Ar> TK_Status TK_Ellipse::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.floats("Center", center, 3));
    BSF_STEP(ar.floats("Major", major, 3));
    BSF_STEP(ar.floats("Minor", minor, 3));
    if (opcode() == 'e') BSF_STEP(ar.floats("Limits", limits, 2));
    BSF_END;
}

void TK_Sphere::Reset()
{
    const TK_Sphere fresh;
    flags = fresh.flags;
    radius = fresh.radius;
    std::ranges::copy(fresh.axis, axis);
    std::ranges::copy(fresh.ortho, ortho);
    OpcodeWithFields::Reset();
}

template<class Ar> TK_Status TK_Sphere::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.flags8("Flags", flags));
    BSF_STEP(ar.floats("Center", center, 3));
    BSF_STEP(ar.f32("Radius", radius));
    if (!(flags & no_axes)) {
        BSF_STEP(ar.floats("Axis", axis, 3));
        BSF_STEP(ar.floats("Ortho", ortho, 3));
    }
    BSF_END;
}

template<class Ar> TK_Status TK_Cylinder::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.floats("Axis", axis, 6));
    BSF_STEP(ar.f32("Radius", radius));
    BSF_STEP(ar.flags8("Flags", flags));
    BSF_END;
}

template<class Ar> TK_Status TK_Grid::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.i8("Type", type));
    BSF_STEP(ar.floats("Origin", origin, 3));
    BSF_STEP(ar.floats("Ref1", ref1, 3));
    BSF_STEP(ar.floats("Ref2", ref2, 3));
    BSF_STEP(ar.i32s("Counts", counts, 2));
    BSF_END;
}

bool TK_Area_Light::set_points(std::int32_t n)
{
    count = n;
    return points.resize(3 * std::size_t(n));
}

void TK_Area_Light::Reset()
{
    count = 0;
    points.clear();
    options = 0;
    OpcodeWithFields::Reset();
}

TK_Status TK_Area_Light::before_write(BStreamFileToolkit& tk)
{
    return count <= max_count && holds(points, 3 * std::int64_t(count)) ? TK_Ok : tk.Error(bad_area_light);
}

template<class Ar> TK_Status TK_Area_Light::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.count("Count", count, bad_area_light));
    BSF_STEP(ar.floats("Points", points, {3, count}, bad_area_light));
    BSF_STEP(ar.flags8("Options", options));
    BSF_END;
}

template<class Ar> TK_Status TK_Spot_Light::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.floats("Position", position, 3));
    BSF_STEP(ar.floats("Target", target, 3));
    BSF_STEP(ar.flags8("Options", options));
    if (options & has_outer) BSF_STEP(ar.f32("Outer", outer));
    if (options & has_inner) BSF_STEP(ar.f32("Inner", inner));
    if (options & has_concentration) BSF_STEP(ar.f32("Concentration", concentration));
    BSF_END;
}

bool TK_Cutting_Plane::set_planes(std::int32_t n, const float* data)
{
    count = n;
    if (!planes.resize(4 * std::size_t(n))) return false;
    if (data) std::copy_n(data, planes.size(), planes.data());
    return true;
}

void TK_Cutting_Plane::Reset()
{
    count = 0;
    planes.clear();
    OpcodeWithFields::Reset();
}

// Older versions have exactly one plane.
TK_Status TK_Cutting_Plane::before_write(BStreamFileToolkit& tk)
{
    if (tk.target_version < 1305 && count < 1) return TK_Not_Applicable;
    return count <= max_count && holds(planes, 4 * std::int64_t(count)) ? TK_Ok : tk.Error(nullptr);
}

template<class Ar> TK_Status TK_Cutting_Plane::fields(Ar& ar)
{
    BSF_FIELDS
    if (ar.since(1305)) {
        BSF_STEP(ar.count("Count", count, nullptr));
    } else if (ar.reading) {
        count = 1;
    }
    BSF_STEP(ar.floats("Planes", planes, {4, ar.version() < 1305 ? 1 : count}));
    BSF_END;
}
