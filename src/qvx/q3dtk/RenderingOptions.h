// All that a segment says about how it is drawn.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

// A setting's data follows only when its bit is set in the mask, which tells what is spoken of, and in the value, which
// tells what of it is on. Bit 31 of the first word announces the second one. Settings that no name is known for are
// called after their bits, and carried along.
class TK_Rendering_Options final : public q3dtk::OpcodeWithFields<TK_Rendering_Options> {
public:
    TK_Rendering_Options() : OpcodeWithFields('R') {}

    static constexpr std::uint32_t extended = 0x80000000;
    std::uint32_t mask[2] = {}, value[2] = {};

    std::uint8_t hsr = 0, tq = 0;
    std::int32_t face_displacement = 0, general_displacement = 0, join_cutoff_angle = 0;
    std::uint32_t debug = 0, second_bit17 = 0;
    float fog_limits[2] = {}, stereo_separation = 0, depth_range[2] = {}, image_scale[2] = {}, image_tint[3] = {};
    std::uint8_t mask_transform = 0, first_bit16 = 0;
    float second_bit16[4] = {};

    // What segments below may not change.
    struct Lock {
        std::uint16_t mask, value; // colour channels
    };
    static constexpr int lock_kinds = 18; // of geometry, in the order of the stream
    std::uint32_t lock_mask = 0, lock_value = 0, lock_visibility_mask = 0, lock_visibility_value = 0;
    std::uint32_t lock_color_mask = 0, lock_color_value = 0;
    Lock color_locks[lock_kinds] = {};

    struct {
        std::uint8_t mask = 0, value = 0;
        std::int32_t size_limit = 0;
    } buffer;
    struct {
        std::uint32_t options = 0;
        std::int32_t line_pattern = 0;
        float dim_factor = 0, face_displacement = 0, color[3] = {}, weight = -1; // -1: none, and no units
        std::uint8_t weight_units = 0, hsr_algorithm = 0;
    } hidden_line;
    struct {
        std::uint16_t mask = 0, value = 0;
        std::int32_t curve_budget = 0, curve_continued_budget = 0, surface_budget = 0, surface_trim_budget = 0;
        float surface_max_trim_curve_deviation = 0, surface_max_facet_angle = 0, surface_max_facet_deviation = 0;
        float surface_max_facet_width = 0, curve_max_angle = 0, curve_max_deviation = 0, curve_max_length = 0;
    } nurbs;
    struct {
        std::uint32_t mask = 0, value = 0;
        std::uint8_t algorithm = 0, clamp = 0, fallback = 0, levels = 0, threshold_type = 0, usefulness = 0;
        std::uint8_t cutoff_count = 0, ratio_count = 0, threshold_count = 0; // 8 at most
        float cutoffs[8] = {}, ratios[8] = {}, thresholds[8] = {}, bounding[6] = {};
        std::int32_t max_degree = 0, min_triangle_count = 0;
    } lod;
    struct {
        std::uint8_t options = 0, cylinder_count = 0, sphere_count = 0; // 8 at most
        char cylinder[8] = {}, sphere[8] = {};
    } tessellation;
    struct {
        std::uint8_t options = 0, peeling_layers = 0;
        float peeling_min_area = 0;
    } transparency;
    struct {
        std::uint8_t options = 0, level = 0, match_color = 0;
        float tolerance = 0;
    } cut_geometry;
    struct {
        std::uint16_t options = 0, resolution = 0;
        std::uint8_t blur = 0;
        float plane[4] = {}, light_direction[3] = {}, color[3] = {}, bit9 = 0;
    } shadow;
    struct {
        std::uint8_t options = 0;
        float dihedral = 0;
    } geometry;
    struct {
        std::uint8_t options = 0, bit3 = 0;
        std::uint16_t bit2 = 0;
    } second_bit18;
    struct {
        std::uint16_t options = 0;
        float plane[4] = {}, bit3 = 0, bit6 = 0, bit8[2] = {};
    } second_bit19;

    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);

private:
    template<class Ar> TK_Status lock_fields(Ar& ar);
    template<class Ar> TK_Status hidden_line_fields(Ar& ar);
    template<class Ar> TK_Status nurbs_fields(Ar& ar, bool has_curves, bool has_surfaces);
    template<class Ar> TK_Status lod_fields(Ar& ar);
    template<class Ar> TK_Status shadow_fields(Ar& ar);
    void expand_color_locks();
};
