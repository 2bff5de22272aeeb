// A surface over a grid of points, and a tube along a polyline.
#pragma once

#include "qvx/q3dtk/Polyhedron.h"

// Every four neighbouring points form two triangles. Attributes are written only if the caller sets has_optionals.
class TK_Mesh final : public q3dtk::OpcodeWithFields<TK_Mesh, TK_Polyhedron> {
public:
    TK_Mesh() : OpcodeWithFields('M') {}

    // Allocates the points, which are stored row by row. Returns false when there are too many or memory runs out.
    [[nodiscard]] bool set_size(std::int32_t rows, std::int32_t columns);
    std::int32_t rows() const { return rows_; }
    std::int32_t columns() const { return columns_; }

    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
    TK_Status after_write(BStreamFileToolkit& tk);

private:
    q3dtk::Edges find_edges() const override;

    std::int32_t rows_ = 0, columns_ = 0;
    std::uint8_t scheme_ = 1;
};

// Attributes are written only if the caller sets has_attributes.
class TK_PolyCylinder final : public q3dtk::OpcodeWithFields<TK_PolyCylinder, TK_Polyhedron> {
public:
    TK_PolyCylinder() : OpcodeWithFields('Q') {}

    enum Flags : std::uint8_t { has_start_normal = 0x4, has_end_normal = 0x8, has_attributes = 0x10 };
    std::uint8_t flags = 0;
    BArray<float> radii; // one, or one for each point
    float start_normal[3] = {}, end_normal[3] = {};

    [[nodiscard]] bool set_radii(std::int32_t n) { return radii.resize(std::size_t(n)); }

    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }

private:
    std::uint8_t wire_flags_ = 0;
    std::int32_t count_ = 0;
};
