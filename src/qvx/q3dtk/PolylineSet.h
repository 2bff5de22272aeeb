// Many polylines in one opcode. A coordinate that does not change is stored only once, and the others may be quantised.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

class TK_PolyPolypoint final : public q3dtk::OpcodeWithFields<TK_PolyPolypoint> {
public:
    using OpcodeWithFields::OpcodeWithFields;

    enum Suboptions : std::uint16_t {
        quantized = 0x1,
        has_primitive_count = 0x2, // without it, readers add up lengths until all points are used
        is_single = 0x4,           // one polyline has all points
        global_quantization = 0x8, // within the toolkit's world box, if there is one; all points must be inside
    };
    std::uint16_t suboptions = 0;
    BArray<float> points;         // x, y and z
    BArray<std::int32_t> lengths; // number of points of each polyline

    // The box for quantising: the minimum of each coordinate that changes, then the maximum of each. It must contain
    // all points. All 0: their own bounding box.
    float bounding[6] = {};

    [[nodiscard]] bool set_points(std::int32_t n) { return points.resize(3 * std::size_t(n)); }
    // Adds an unused key (-1) for each polyline, because each has its own tag.
    TK_Status Execute(BStreamFileToolkit& tk) override;
    void Reset() override;

    static constexpr const char* write_again_error = "internal error in TK_Status TK_PolyPolypoint::Write";
    static constexpr const char* read_again_error = "internal error in TK_PolyPolypoint::Read";
    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }

private:
    // How a coordinate changes.
    enum Mode {
        varies,     // from point to point
        is_zero,    // it is always 0
        is_shared,  // it is the same for all points
        is_constant // it is the same for all points of a polyline, but not for all polylines
    };
    enum Scheme : std::uint8_t { trivial = 1, plain = 4, line_extend = 6 };

    Mode mode(int axis) const { return Mode(wire_suboptions_ >> (8 + 2 * axis) & 3); }
    std::int64_t values_of(int axis) const; // number of values in the packed points
    std::int64_t packed_count() const { return values_of(0) + values_of(1) + values_of(2); }
    std::int64_t points_without_data() const;
    Mode find_mode(int axis) const;
    void find_box(const BStreamFileToolkit& tk);

    // Packed points begin with the coordinates that vary, point by point. The remaining values of each axis follow.
    TK_Status pack(BStreamFileToolkit& tk);
    TK_Status unpack(BStreamFileToolkit& tk);
    TK_Status quantize(BStreamFileToolkit& tk);
    TK_Status decode(BStreamFileToolkit& tk);
    void decode_line_extend();
    TK_Status decode_leftovers(BStreamFileToolkit& tk);
    template<class Ar> TK_Status coded_points(Ar& ar);

    std::uint16_t wire_suboptions_ = 0;
    std::uint8_t scheme_ = plain, leftover_scheme_ = trivial;
    std::int32_t point_count_ = 0, primitive_count_ = 0, bits_ = 0, coded_size_ = 0, dims_ = 3;
    std::int64_t leftovers_ = 0;
    float box_[6] = {}, leftover_range_[2] = {};
    BArray<float> packed_;
    BArray<char> coded_, coded_leftovers_;

    std::size_t summed_ = 0; // number of lengths that sum_ includes
    std::int64_t sum_ = 0;
};
