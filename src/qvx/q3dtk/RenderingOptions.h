// The rendering options of a segment.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

// The mask says which settings are specified, the value says which of them are on. Most settings have data only if
// their bit is set in both. Bit 31 of the first mask says that there is a second one. Settings of unknown meaning are
// named after their bits and only preserved.
class TK_Rendering_Options final : public q3dtk::OpcodeWithFields<TK_Rendering_Options> {
public:
    TK_Rendering_Options() : OpcodeWithFields('R') {}

    enum First : std::uint32_t {
        has_hsr = 0x3000,
        has_first_bit16 = 0x10000,
        has_debug = 0x20000,
        has_tq = 0xC0000,
        has_locks = 0x100000,
        has_face_displacement = 0x200000,
        has_fog = 0x400000,
        has_buffer = 0x800000,
        has_hidden_line = 0x1000000,
        has_lod = 0x4000000,
        has_nurbs_curves = 0x8000000,
        has_nurbs_surfaces = 0x10000000,
        has_stereo = 0x40000000,
        extended = 0x80000000,
    };
    enum Second : std::uint32_t {
        has_tessellation = 0x1,
        has_transparency = 0x2,
        second_bit2 = 0x4, // without data
        has_cut_geometry = 0x8,
        has_depth_range = 0x10,
        has_mask_transform = 0x20,
        has_image_scale = 0x40,
        has_shadow = 0x100,
        has_geometry = 0x200,
        has_image_tint = 0x400,
        has_peeling = 0x2000, // also includes the data of has_transparency
        has_general_displacement = 0x4000,
        has_join_cutoff_angle = 0x8000,
        has_second_bit16 = 0x10000,
        has_second_bit17 = 0x20000,
        has_second_bit18 = 0x40000,
        has_second_bit19 = 0x80000,
    };
    std::uint32_t mask[2] = {}, value[2] = {};

    std::uint8_t hsr = 0, tq = 0; // hsr: hidden surface removal; the meaning of tq is unknown
    std::int32_t face_displacement = 0, general_displacement = 0, join_cutoff_angle = 0;
    std::uint32_t debug = 0, second_bit17 = 0;
    float fog_limits[2] = {}, stereo_separation = 0, depth_range[2] = {}, image_scale[2] = {}, image_tint[3] = {};
    std::uint8_t mask_transform = 0, first_bit16 = 0;
    float second_bit16[4] = {};

    // Locked attributes cannot be changed by subsegments.
    struct Lock {
        std::uint16_t mask, value; // colour channels
    };
    static constexpr int lock_kinds = 18; // kinds of geometry, in the order of the stream
    enum LockBit : std::uint32_t { locks_colors = 0x4, locks_visibility = 0x8000000 };
    std::uint32_t lock_mask = 0, lock_value = 0, lock_visibility_mask = 0, lock_visibility_value = 0;
    std::uint32_t lock_color_mask = 0, lock_color_value = 0;
    Lock color_locks[lock_kinds] = {};

    struct {
        enum Bit : std::uint8_t { has_size_limit = 0x1 };
        std::uint8_t mask = 0, value = 0;
        std::int32_t size_limit = 0;
    } buffer;
    struct {
        enum Bit : std::uint32_t {
            has_line_pattern = 0x4,
            has_face_displacement = 0x8,
            has_dim_factor = 0x10,
            extended = 0x80,
            extended_twice = 0x8000,
            has_color = 0x10000,
            has_weight = 0x20000,
            has_hsr_algorithm = 0x100000,
        };
        std::uint32_t options = 0;
        std::int32_t line_pattern = 0;
        float dim_factor = 0, face_displacement = 0, color[3] = {}, weight = -1; // -1: no weight, and no units follow
        std::uint8_t weight_units = 0, hsr_algorithm = 0;
    } hidden_line;
    struct {
        enum Bit : std::uint16_t {
            has_curve_budget = 0x1,
            has_curve_continued_budget = 0x2,
            has_curve_max_deviation = 0x8,
            has_surface_budget = 0x10,
            has_surface_trim_budget = 0x20,
            has_surface_max_facet_width = 0x40,
            extended = 0x80,
            has_surface_max_facet_angle = 0x100,
            has_surface_max_facet_deviation = 0x200,
            has_surface_max_trim_curve_deviation = 0x400,
            has_curve_max_angle = 0x1000,
            has_curve_max_length = 0x2000,
        };
        std::uint16_t mask = 0, value = 0;
        std::int32_t curve_budget = 0, curve_continued_budget = 0, surface_budget = 0, surface_trim_budget = 0;
        float surface_max_trim_curve_deviation = 0, surface_max_facet_angle = 0, surface_max_facet_deviation = 0;
        float surface_max_facet_width = 0, curve_max_angle = 0, curve_max_deviation = 0, curve_max_length = 0;
    } nurbs;
    struct {
        enum Bit : std::uint32_t {
            has_bounding = 0x80,
            has_ratios = 0x100,
            has_thresholds = 0x200,
            has_min_triangle_count = 0x400,
            has_clamp = 0x800,
            has_levels = 0x1000,
            has_max_degree = 0x2000,
            has_usefulness = 0x8000,
            has_cutoffs = 0x10000,
            has_fallback = 0x20000,
            has_algorithm = 0x80000,
        };
        std::uint32_t mask = 0, value = 0;
        std::uint8_t algorithm = 0, clamp = 0, fallback = 0, levels = 0, threshold_type = 0, usefulness = 0;
        std::uint8_t cutoff_count = 0, ratio_count = 0, threshold_count = 0; // 8 at most
        float cutoffs[8] = {}, ratios[8] = {}, thresholds[8] = {}, bounding[6] = {};
        std::int32_t max_degree = 0, min_triangle_count = 0;
    } lod;
    struct {
        enum Bit : std::uint8_t { has_cylinder = 0x1, has_sphere = 0x2 };
        std::uint8_t options = 0, cylinder_count = 0, sphere_count = 0; // 8 at most
        char cylinder[8] = {}, sphere[8] = {};
    } tessellation;
    struct {
        enum Bit : std::uint8_t { has_peeling_layers = 0x10, has_peeling_min_area = 0x20 };
        std::uint8_t options = 0, peeling_layers = 0;
        float peeling_min_area = 0;
    } transparency;
    struct {
        enum Bit : std::uint8_t { has_level = 0x1, has_tolerance = 0x2, has_match_color = 0x4 };
        std::uint8_t options = 0, level = 0, match_color = 0;
        float tolerance = 0;
    } cut_geometry;
    struct {
        enum Bit : std::uint16_t {
            has_plane = 0x4,
            has_light_direction = 0x8,
            has_color = 0x10,
            has_resolution = 0x20,
            has_blur = 0x40,
            extended = 0x80,
            bit8 = 0x100, // without data
            has_bit9 = 0x200,
        };
        std::uint16_t options = 0, resolution = 0;
        std::uint8_t blur = 0;
        float plane[4] = {}, light_direction[3] = {}, color[3] = {}, bit9 = 0;
    } shadow;
    struct {
        enum Bit : std::uint8_t { has_dihedral = 0x1 };
        std::uint8_t options = 0;
        float dihedral = 0;
    } geometry;
    struct {
        enum Bit : std::uint8_t { has_bit2 = 0x4, has_bit3 = 0x8 };
        std::uint8_t options = 0, bit3 = 0;
        std::uint16_t bit2 = 0;
    } second_bit18;
    struct {
        enum Bit : std::uint16_t {
            has_plane = 0x4,
            has_bit3 = 0x8,
            has_bit6 = 0x40,
            extended = 0x80,
            has_bit8 = 0x100
        };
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
    template<class Ar> TK_Status second_bit18_fields(Ar& ar);
    template<class Ar> TK_Status second_bit19_fields(Ar& ar);
    void expand_color_locks();

    bool is_present_ = false; // for fields that the text form may lack
};
