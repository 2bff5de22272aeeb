#include "qvx/q3dtk/Mesh.h"

#include "qvx/q3dtk/Archive.h"

using namespace q3dtk;

static const HandlerFamily grids([](HandlerTable& table) {
    table.add<TK_Mesh>();
    table.add<TK_PolyCylinder>();
});

static constexpr const char *bad_mesh = "bad Mesh Point count", *bad_count = "bad TK_PolyCylinder count",
                            *bad_radius_count = "bad TK_PolyCylinder radius_count";

bool TK_Mesh::set_size(std::int32_t rows, std::int32_t columns)
{
    const std::int64_t n = std::int64_t(rows) * columns;
    if (rows < 0 || columns < 0 || n > max_count || !points.resize(3 * std::size_t(n))) return false;
    rows_ = rows;
    columns_ = columns;
    set_face_count(n > 0 ? 2 * (columns - 1) * (rows - 1) : 0);
    return true;
}

// The point with the higher index comes first.
Edges TK_Mesh::find_edges() const
{
    std::vector<Edges::Edge> edges;
    for (std::int32_t point = 0; point < rows_ * columns_; ++point) {
        const std::int32_t column = point % columns_, above = point - columns_;
        if (column > 0) edges.emplace_back(point, point - 1);
        if (above < 0) continue;
        edges.emplace_back(point, above);
        if (column + 1 < columns_) edges.emplace_back(point, above + 1);
    }
    return {edges, point_count()};
}

void TK_Mesh::Reset()
{
    rows_ = columns_ = 0;
    TK_Polyhedron::Reset();
}

TK_Status TK_Mesh::before_write(BStreamFileToolkit& tk)
{
    if (points.size() != 3 * std::size_t(rows_) * std::size_t(columns_)) return tk.Error(bad_mesh);
    if (const TK_Status s = check(tk); s != TK_Ok) return s;
    const bool knows_options = tk.target_version > 100; // older versions have only the points
    wire_suboptions_ = knows_options ? suboptions : 0;
    wire_suboptions2_ = knows_options ? suboptions2 : 0;
    if (tk.target_version < 806 || !tk.world_bounding) wire_suboptions2_ &= std::uint16_t(~global_quantization);
    if (wire_suboptions2_ & global_quantization) needs(806);
    wire_suboptions_ =
        std::uint8_t(wire_suboptions2_ ? wire_suboptions_ | has_suboptions2 : wire_suboptions_ & ~has_suboptions2);
    if (wire_suboptions_ & compressed_points && !tk.ascii_mode) quantize_points(tk);
    return TK_Ok;
}

TK_Status TK_Mesh::after_write(BStreamFileToolkit& tk)
{
    if (tk.write_options & tk.no_instancing) return tag_object(tk);
    const AsciiOutdentGuard guard(tk);
    return tk.Tag(-1);
}

template<class Ar> TK_Status TK_Mesh::fields(Ar& ar)
{
    const auto expected = [&](const char* field, TK_Status s) {
        if (!ar.text || ar.writing || s != TK_Fail) return s;
        return ar.toolkit().report("TK_Mesh::expected %s: or its value not found", field);
    };

    BSF_FIELDS
    if (ar.reading) wire_suboptions_ = 0, wire_suboptions2_ = 0;
    if (ar.version() > 100) BSF_STEP(expected("SubOptions", ar.flags8("SubOptions", wire_suboptions_)));
    if (wire_suboptions_ & has_suboptions2) BSF_STEP(ar.flags16("SubOptions2", wire_suboptions2_));
    BSF_STEP(expected("Rows", ar.i32("Rows", rows_)));
    BSF_STEP(expected("Columns", ar.i32("Columns", columns_)));
    if (ar.reading) {
        suboptions = wire_suboptions_;
        suboptions2 = wire_suboptions2_;
        if (rows_ < 0 || columns_ < 0 || std::int64_t(rows_) * columns_ > max_count) return ar.fail(bad_mesh);
    }
    if (wire_suboptions_ & compressed_points && !ar.text) {
        scheme_ = 1;
        BSF_STEP(ar.u8(nullptr, scheme_));
        BSF_STEP(quantized_points(ar, bad_mesh));
    } else {
        BSF_STEP(ar.floats("Points", points, {3, rows_, columns_}));
    }
    if (ar.reading && (point_count() != rows_ * columns_ || !set_size(rows_, columns_))) return ar.fail(bad_mesh);
    if (wire_suboptions_ & has_optionals) BSF_STEP(section_.fields(ar, *this, collection));
    BSF_END;
}

void TK_PolyCylinder::Reset()
{
    flags = 0;
    radii.clear();
    std::ranges::fill(start_normal, 0.0f);
    std::ranges::fill(end_normal, 0.0f);
    TK_Polyhedron::Reset();
}

TK_Status TK_PolyCylinder::before_write(BStreamFileToolkit& tk)
{
    if (const TK_Status s = since(tk, 705); s != TK_Ok) return s;
    wire_flags_ = tk.target_version < 805 ? flags & 0x3 : flags;
    if (wire_flags_ > 0x3) needs(805);
    if (point_count() > max_count) return tk.Error(bad_count);
    if (radii.size() > std::size_t(max_count)) return tk.Error(bad_radius_count);
    return check(tk);
}

template<class Ar> TK_Status TK_PolyCylinder::fields(Ar& ar)
{
    BSF_FIELDS
    count_ = point_count();
    BSF_STEP(ar.count("Count", count_, bad_count));
    BSF_STEP(ar.floats("Points", points, {3, count_}));
    count_ = std::int32_t(radii.size());
    BSF_STEP(ar.count("Radius_Count", count_, bad_radius_count));
    BSF_STEP(ar.floats("Radii", radii, count_));
    BSF_STEP(ar.flags8("Flags", wire_flags_));
    if (ar.reading) flags = wire_flags_;
    if (wire_flags_ & has_start_normal) BSF_STEP(ar.floats("Normals", start_normal, 3));
    if (wire_flags_ & has_end_normal) BSF_STEP(ar.floats("Normals", end_normal, 3));
    if (wire_flags_ & has_attributes) BSF_STEP(section_.fields(ar, *this, collection));
    BSF_END;
}
