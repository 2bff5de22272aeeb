// The simple geometry of a segment. Points and vectors are x, y and z.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

// A local light ('.'), a marker ('X'), a distant light ('d') or a text path ('|').
class TK_Point final : public q3dtk::OpcodeWithFields<TK_Point> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    float point[3] = {};
    std::uint8_t options = 0; // for lights only

    void Reset() override;

    static constexpr const char* write_again_error = "internal error in TK_Point::Write";
    static constexpr const char* read_again_error = "internal error in TK_Point::Read";
    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status after_write(BStreamFileToolkit& tk) { return opcode() == '|' ? TK_Ok : tag_object(tk); }
};

class TK_Line final : public q3dtk::OpcodeWithFields<TK_Line> {
public:
    TK_Line() : OpcodeWithFields('l') {}

    float points[6] = {};

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }
};

class TK_Infinite_Line final : public q3dtk::OpcodeWithFields<TK_Infinite_Line> {
public:
    TK_Infinite_Line() : OpcodeWithFields('`') {}

    float points[6] = {};

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk) { return since(tk, 1515); }
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }
};

// A polyline ('L') or a polygon ('G').
class TK_Polypoint final : public q3dtk::OpcodeWithFields<TK_Polypoint> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    std::int32_t count = 0; // its absolute value is the number of points; only a polyline may have a negative one
    BArray<float> points;

    [[nodiscard]] bool set_point_count(std::int32_t n);
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }
};

// A circle ('C') through three points, or its arc ('c'), chord ('\') or wedge ('w') from the first to the last.
class TK_Circle final : public q3dtk::OpcodeWithFields<TK_Circle> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    static constexpr std::uint8_t has_center = 0x1;
    float start[3] = {}, middle[3] = {}, end[3] = {}, center[3] = {};
    std::uint8_t flags = 0;

    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }
};

// An ellipse ('E') by its centre and the ends of its axes, or an arc of it ('e').
class TK_Ellipse final : public q3dtk::OpcodeWithFields<TK_Ellipse> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    float center[3] = {}, major[3] = {}, minor[3] = {};
    float limits[2] = {}; // where the arc starts and ends

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }
};

class TK_Sphere final : public q3dtk::OpcodeWithFields<TK_Sphere> {
public:
    TK_Sphere() : OpcodeWithFields(0x1A) {}

    static constexpr std::uint8_t no_axes = 0x1;
    std::uint8_t flags = no_axes;
    float center[3] = {}, radius = -1, axis[3] = {0, 1, 0}, ortho[3] = {1, 0, 0};

    void Reset() override;

    static constexpr const char* write_again_error = "internal error in TK_Sphere::Write";
    static constexpr const char* read_again_error = "internal error in TK_Sphere::Read";
    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk) { return since(tk, 1155); }
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }
};

class TK_Cylinder final : public q3dtk::OpcodeWithFields<TK_Cylinder> {
public:
    TK_Cylinder() : OpcodeWithFields('Y') {}

    float axis[6] = {}, radius = 0; // axis: both of its ends
    std::uint8_t flags = 0;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk) { return since(tk, 650); }
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }
};

class TK_Grid final : public q3dtk::OpcodeWithFields<TK_Grid> {
public:
    TK_Grid() : OpcodeWithFields('g') {}

    std::int8_t type = 0;
    float origin[3] = {}, ref1[3] = {}, ref2[3] = {};
    std::int32_t counts[2] = {};

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }
};

// A light that shines from a polygon.
class TK_Area_Light final : public q3dtk::OpcodeWithFields<TK_Area_Light> {
public:
    TK_Area_Light() : OpcodeWithFields('a') {}

    std::int32_t count = 0;
    BArray<float> points;
    std::uint8_t options = 0;

    [[nodiscard]] bool set_points(std::int32_t n);
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }
};

class TK_Spot_Light final : public q3dtk::OpcodeWithFields<TK_Spot_Light> {
public:
    TK_Spot_Light() : OpcodeWithFields('^') {}

    // For has_outer and has_inner, one of the two bits is enough.
    enum Options : std::uint8_t { has_outer = 0x3, has_inner = 0xC, has_concentration = 0x20 };
    float position[3] = {}, target[3] = {}, outer = 0, inner = 0, concentration = 0;
    std::uint8_t options = 0;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }
};

// Planes ax + by + cz + d = 0 that cut the model open.
class TK_Cutting_Plane : public q3dtk::OpcodeWithFields<TK_Cutting_Plane> {
public:
    TK_Cutting_Plane() : OpcodeWithFields('/') {}

    std::int32_t count = 0;
    BArray<float> planes; // a, b, c and d of each

    [[nodiscard]] bool set_planes(std::int32_t n, const float* data = nullptr);
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }
};
