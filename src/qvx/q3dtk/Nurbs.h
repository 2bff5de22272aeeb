// NURBS curves and surfaces, and the curves that trim a surface.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

#include <deque>
#include <memory>

class TK_NURBS_Curve final : public q3dtk::OpcodeWithFields<TK_NURBS_Curve> {
public:
    TK_NURBS_Curve() : OpcodeWithFields('N') {}

    enum Optionals : std::uint8_t { has_weights = 0x1, has_knots = 0x2, has_start = 0x4, has_end = 0x8 };
    std::uint8_t optionals = 0, degree = 0;
    std::int32_t count = 0;                       // of control points
    BArray<float> control_points, weights, knots; // there are degree + count + 1 knots
    float start = 0, end = 1;                     // the part of the curve that is used

    // Allocates the arrays. Weights and knots are written only if their bits are set in `optionals`.
    [[nodiscard]] bool set_curve(std::uint8_t degree, std::int32_t count, float start = 0, float end = 1);
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }
};

// A trim of a surface, or a collection of trims. It has no opcode of its own: the surface or collection that contains
// it writes and reads it.
class SV_NURBS_Trim final : public q3dtk::OpcodeWithFields<SV_NURBS_Trim> {
public:
    static constexpr bool has_opcode = false, can_clone = false;

    enum Type : std::uint8_t { polyline = 1, curve = 2, collection = 3 };
    explicit SV_NURBS_Trim(std::uint8_t type) : OpcodeWithFields(0), type(type) {}

    std::uint8_t type; // the containing list reads it before it creates the trim
    enum Options : std::uint8_t { has_weights = 0x2, has_knots = 0x4 };
    std::uint8_t options = 0, degree = 0;
    std::int32_t count = 0;
    BArray<float> points, weights, knots; // points are u and v
    std::deque<std::unique_ptr<SV_NURBS_Trim>> children;

    bool is_valid() const; // whether it can be written
    template<class Ar> TK_Status fields(Ar& ar);

private:
    std::uint8_t next_ = 0;
};

class TK_NURBS_Surface final : public q3dtk::OpcodeWithFields<TK_NURBS_Surface> {
public:
    TK_NURBS_Surface() : OpcodeWithFields('A') {}

    enum Optionals : std::uint8_t { has_weights = 0x1, has_knots = 0x2, has_trims = 0x4 };
    std::uint8_t optionals = 0, degree[2] = {}; // along u and v, as in `size` and `knots`
    std::int32_t size[2] = {};
    BArray<float> control_points, weights, knots[2];
    std::deque<std::unique_ptr<SV_NURBS_Trim>> trims;

    // Allocates the arrays and removes all trims.
    [[nodiscard]] bool set_surface(
        std::uint8_t u_degree, std::uint8_t v_degree, std::int32_t u_count, std::int32_t v_count);
    SV_NURBS_Trim* new_trim(std::uint8_t type); // inserts it before the others; null when memory runs out
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }

private:
    bool has_good_size() const;

    std::uint8_t next_ = 0;
};
