#include "qvx/q3dtk/RenderingOptions.h"

#include "qvx/q3dtk/Archive.h"
#include "qvx/q3dtk/Colors.h"

using namespace q3dtk;

namespace {

const HandlerFamily rendering_options([](HandlerTable& table) { table.add<TK_Rendering_Options>(); });

// Text contrast before version 1555. Since version 1220, the same bit also stands for cut edges.
constexpr std::uint32_t old_text_contrast = 0x100000;
constexpr std::uint16_t locked_by_older_streams = 511;

// The kinds of geometry whose colours can be locked. Streams older than `since` have no fields for that kind.
constexpr struct {
    std::uint32_t bits;
    int since;
    const char *mask, *value;
} locks[] = {
    {Geometry::face | 0x1000, 0, "Lock_Color_Face_Mask", "Lock_Color_Face_Value"},
    {Geometry::back, 0, "Lock_Color_Back_Mask", "Lock_Color_Back_Value"},
    {Geometry::edge, 0, "Lock_Color_Edge_Mask", "Lock_Color_Edge_Value"},
    {Geometry::line, 0, "Lock_Color_Line_Mask", "Lock_Color_Line_Value"},
    {Geometry::text, 0, "Lock_Color_Text_Mask", "Lock_Color_Text_Value"},
    {Geometry::marker, 0, "Lock_Color_Marker_Mask", "Lock_Color_Marker_Value"},
    {Geometry::vertex, 0, "Lock_Color_Vertex_Mask", "Lock_Color_Vertex_Value"},
    {Geometry::window, 0, "Lock_Color_Window_Mask", "Lock_Color_Window_Value"},
    {Geometry::face_contrast, 0, "Lock_Color_Face_Contrast_Mask", "Lock_Color_Face_Contrast_Value"},
    {Geometry::edge_contrast, 0, "Lock_Color_Edge_Contrast_Mask", "Lock_Color_Edge_Contrast_Value"},
    {Geometry::line_contrast, 0, "Lock_Color_Line_Contrast_Mask", "Lock_Color_Line_Contrast_Value"},
    {Geometry::text_contrast, 0, "Lock_Color_Text_Contrast_Mask", "Lock_Color_Text_Contrast_Value"},
    {Geometry::marker_contrast, 0, "Lock_Color_Marker_Contrast_Mask", "Lock_Color_Marker_Contrast_Value"},
    {Geometry::vertex_contrast, 0, "Lock_Color_Vertex_Contrast_Mask", "Lock_Color_Vertex_Contrast_Value"},
    {Geometry::window_contrast, 0, "Lock_Color_Window_Contrast_Mask", "Lock_Color_Window_Contrast_Value"},
    {Geometry::simple_reflection, 1550, "Lock_Color_Simple_Reflection_Mask", "Lock_Color_Simple_Reflection_Value"},
    {Geometry::cut_face, 1220, "Lock_Color_Cut_Face_Mask", "Lock_Color_Cut_Face_Value"},
    {Geometry::cut_edge, 1220, "Lock_Color_Cut_Edge_Mask", "Lock_Color_Cut_Edge_Value"},
};
static_assert(std::size(locks) == TK_Rendering_Options::lock_kinds);

std::uint32_t lock_bits(std::int64_t kind, int version)
{
    const std::uint32_t bits = locks[kind].bits;
    return bits == Geometry::text_contrast && version < 1555 ? bits | old_text_contrast : bits;
}

// Returns the kinds as a stream of the version stores them. Before 1555, the old bit for text contrast is enough.
std::uint32_t known_kinds(std::uint32_t kinds, int version)
{
    return version < 1555 && kinds & old_text_contrast ? kinds & ~Geometry::text_contrast : kinds;
}

}

void TK_Rendering_Options::Reset()
{
    mask[0] = mask[1] = value[0] = value[1] = 0;
    nurbs.mask = nurbs.value = 0;
    hidden_line.options = 0;
    tessellation.options = 0;
    general_displacement = join_cutoff_angle = 0;
    // The text form may lack these.
    first_bit16 = 0;
    std::ranges::fill(second_bit16, 0.0f);
    second_bit17 = 0;
    second_bit18 = {};
    second_bit19 = {};
    shadow.bit9 = 0;
    OpcodeWithFields::Reset();
}

TK_Status TK_Rendering_Options::before_write(BStreamFileToolkit& tk)
{
    constexpr std::uint8_t max = 8;
    for (const std::uint8_t count : {lod.cutoff_count, lod.ratio_count, lod.threshold_count,
             tessellation.cylinder_count, tessellation.sphere_count})
        if (count > max) return tk.Error("a list of the rendering options is too long");
    return TK_Ok;
}

// Older streams have only one bit for each kind of geometry, which locks all its channels.
void TK_Rendering_Options::expand_color_locks()
{
    for (int kind = 0; kind < lock_kinds; ++kind) {
        const std::uint32_t specified = lock_color_mask & lock_bits(kind, 0);
        color_locks[kind].mask = specified ? 0xFFFF : 0;
        color_locks[kind].value = specified & lock_color_value ? 0xFFFF : 0;
    }
}

template<class Ar> TK_Status TK_Rendering_Options::lock_fields(Ar& ar)
{
    const std::uint32_t known_mask = known_kinds(lock_color_mask, ar.version());
    const std::uint32_t known_locks =
        ar.known(known_kinds(lock_color_value, ar.version()), {{1550, Geometry::simple_reflection}});
    auto& specified = ar.field(known_mask, lock_color_mask);
    auto& locked = ar.field(known_locks, lock_color_value);
    const auto lock = [&]() -> Lock& { return color_locks[ar.progress()]; };

    BSF_FIELDS
    BSF_STEP(ar.i32("Lock_Mask", lock_mask));
    BSF_STEP(ar.i32("Lock_Value", lock_value));
    if (lock_mask & lock_value & locks_colors) {
        BSF_STEP(ar.flags32("Lock_Color_Mask", specified));
        BSF_STEP(ar.i32("Lock_Color_Value", locked));
        if (ar.reading && ar.version() < 1555)
            for (std::uint32_t* kinds : {&lock_color_mask, &lock_color_value})
                if (*kinds & old_text_contrast) *kinds |= Geometry::text_contrast;
        if (ar.since(1106)) {
            if ((specified | locked) & old_text_contrast && ar.version() >= 1555) ar.needs(1555);
            for (ar.progress() = 0; ar.progress() < lock_kinds; ++ar.progress()) {
                if (!(locked & lock_bits(ar.progress(), ar.version()))) continue;
                if (!ar.since(locks[ar.progress()].since)) {
                    if (ar.reading) lock() = {locked_by_older_streams, locked_by_older_streams};
                    continue;
                }
                BSF_STEP(ar.signed_flags16(locks[ar.progress()].mask, lock().mask));
                BSF_STEP(ar.i16(locks[ar.progress()].value, lock().value));
            }
        } else if (ar.reading) {
            expand_color_locks();
        }
    }
    if (lock_mask & lock_value & locks_visibility) {
        BSF_STEP(ar.flags32("Lock_Visibility_Mask", lock_visibility_mask));
        BSF_STEP(ar.flags32("Lock_Visibility_Value", lock_visibility_value));
    }
    BSF_END;
}

template<class Ar> TK_Status TK_Rendering_Options::hidden_line_fields(Ar& ar)
{
    const std::uint32_t newer = ~(hidden_line.extended_twice - 1u);
    const std::uint32_t known_options = announce(
        announce(ar.known(hidden_line.options, {{1150, newer}}), hidden_line.extended_twice), hidden_line.extended);
    auto& h = ar.field(known_options, hidden_line.options);

    BSF_FIELDS
    if (h & newer) ar.needs(1150);
    BSF_STEP(ar.flags8("HLR_Mask", h));
    if (h & hidden_line.extended) BSF_STEP(ar.flags8("HLR_Mask", h, 8));
    if (h & hidden_line.extended_twice) BSF_STEP(ar.bits16("HLR_Mask", h, 16));
    if (h & hidden_line.has_line_pattern) BSF_STEP(ar.i32("HLR_Line_Pattern", hidden_line.line_pattern));
    if (h & hidden_line.has_dim_factor) BSF_STEP(ar.f32("HLR_Dim_Factor", hidden_line.dim_factor));
    if (h & hidden_line.has_face_displacement) BSF_STEP(ar.f32("HLR_Face_Displacement", hidden_line.face_displacement));
    if (h & hidden_line.has_color) BSF_STEP(ar.floats("Hidden_Line_Color", hidden_line.color, 3));
    if (h & hidden_line.has_weight) {
        BSF_STEP(ar.f32("HLR_Weight", hidden_line.weight));
        if (hidden_line.weight != -1) BSF_STEP(ar.u8("HLR_Weight_Units", hidden_line.weight_units));
    }
    if (h & hidden_line.has_hsr_algorithm) BSF_STEP(ar.u8("HLR_HSR_Algorithm", hidden_line.hsr_algorithm));
    BSF_END;
}

template<class Ar> TK_Status TK_Rendering_Options::nurbs_fields(Ar& ar, bool has_curves, bool has_surfaces)
{
    const std::uint32_t newer = ~(nurbs.has_surface_max_facet_width - 1u);
    const auto known_mask = std::uint16_t(announce(ar.known(nurbs.mask, {{806, newer}}), nurbs.extended));
    auto& n = ar.field(known_mask, nurbs.mask);
    const auto curve = [&](std::uint16_t bit) { return has_curves && n & nurbs.value & bit; };
    const auto surface = [&](std::uint16_t bit) { return has_surfaces && n & nurbs.value & bit; };

    BSF_FIELDS
    if (n & newer) ar.needs(806);
    BSF_STEP(ar.flags8("Nurbs_Mask", n));
    if (n & nurbs.extended) BSF_STEP(ar.flags8("Nurbs_Options_Mask", n, 8));
    BSF_STEP(ar.bits8("Nurbs_Options_Value", nurbs.value));
    if (n & nurbs.extended) BSF_STEP(ar.bits8("Nurbs_Options_Value", nurbs.value, 8));
    if (curve(nurbs.has_curve_budget)) BSF_STEP(ar.i32("Curve_Budget", nurbs.curve_budget));
    if (curve(nurbs.has_curve_continued_budget))
        BSF_STEP(ar.i32("Curve_Continued_Budget", nurbs.curve_continued_budget));
    if (surface(nurbs.has_surface_budget)) BSF_STEP(ar.i32("Surface_Budget", nurbs.surface_budget));
    if (surface(nurbs.has_surface_trim_budget)) BSF_STEP(ar.i32("Surface_Trim_Budget", nurbs.surface_trim_budget));
    if (surface(nurbs.has_surface_max_trim_curve_deviation))
        BSF_STEP(ar.f32("Surface_Max_Trim_Curve_Deviation", nurbs.surface_max_trim_curve_deviation));
    if (surface(nurbs.has_surface_max_facet_angle))
        BSF_STEP(ar.f32("Surface_Max_Facet_Angle", nurbs.surface_max_facet_angle));
    if (surface(nurbs.has_surface_max_facet_deviation))
        BSF_STEP(ar.f32("Surface_Max_Facet_Deviation", nurbs.surface_max_facet_deviation));
    if (surface(nurbs.has_surface_max_facet_width))
        BSF_STEP(ar.f32("Surface_Max_Facet_Width", nurbs.surface_max_facet_width));
    if (curve(nurbs.has_curve_max_angle)) BSF_STEP(ar.f32("Curve_Max_Angle", nurbs.curve_max_angle));
    if (curve(nurbs.has_curve_max_deviation)) BSF_STEP(ar.f32("Curve_Max_Deviation", nurbs.curve_max_deviation));
    if (curve(nurbs.has_curve_max_length)) BSF_STEP(ar.f32("Curve_Max_Length", nurbs.curve_max_length));
    BSF_END;
}

template<class Ar> TK_Status TK_Rendering_Options::lod_fields(Ar& ar)
{
    const bool has_new_thresholds = lod.threshold_type == 4; // introduced with version 1315, like fallback 5
    const std::uint32_t known_mask = lod.mask & (has_new_thresholds && ar.version() < 1315 ? ~lod.has_thresholds : ~0u);
    const auto known_fallback = std::uint8_t(lod.fallback == 5 && ar.version() < 1315 ? 1 : lod.fallback);
    auto& l = ar.field(known_mask, lod.mask);
    const auto level = [&](std::uint32_t bit) { return (l & lod.value & bit) != 0; };

    BSF_FIELDS
    BSF_STEP(ar.flags32("LOD_Options_Mask", l));
    BSF_STEP(ar.flags32("LOD_Options_Value", lod.value));
    if (l & lod.has_algorithm) BSF_STEP(ar.u8("LOD_Algorithm", lod.algorithm));
    if (level(lod.has_bounding)) BSF_STEP(ar.floats("LOD_Bounding", lod.bounding, 6));
    if (level(lod.has_cutoffs)) {
        BSF_STEP(ar.u8("LOD_Calculation_Cutoff", lod.cutoff_count));
        BSF_STEP(ar.floats("LOD_Calculation_Cutoff", lod.cutoffs, lod.cutoff_count));
    }
    if (level(lod.has_clamp)) BSF_STEP(ar.u8("LOD_Clamp", lod.clamp));
    if (level(lod.has_fallback)) {
        if (known_fallback == 5) ar.needs(1315);
        BSF_STEP(ar.u8("LOD_FallBack", ar.field(known_fallback, lod.fallback)));
    }
    if (level(lod.has_max_degree)) BSF_STEP(ar.i32("LOD_Max_Degree", lod.max_degree));
    if (l & lod.has_min_triangle_count) BSF_STEP(ar.i32("LOD_Min_Triangle_Count", lod.min_triangle_count));
    if (l & lod.has_levels) BSF_STEP(ar.u8("LOD_Num_Levels", lod.levels));
    if (l & lod.has_ratios) {
        BSF_STEP(ar.u8("LOD_Ratio", lod.ratio_count));
        BSF_STEP(ar.floats("LOD_Ratio", lod.ratios, lod.ratio_count));
    }
    if (l & lod.has_thresholds) {
        if (has_new_thresholds) ar.needs(1315);
        BSF_STEP(ar.u8("LOD_Threshold", lod.threshold_count));
        BSF_STEP(ar.floats("LOD_Threshold", lod.thresholds, lod.threshold_count));
        if (ar.since(908)) BSF_STEP(ar.u8("Threshold_Type", lod.threshold_type));
    }
    if (level(lod.has_usefulness)) BSF_STEP(ar.u8("LOD_Usefullness_Heuristic", lod.usefulness));
    BSF_END;
}

template<class Ar> TK_Status TK_Rendering_Options::shadow_fields(Ar& ar)
{
    const auto known_options = std::uint16_t(announce(
        ar.known(shadow.options, {{1170, ~(shadow.extended - 1u)}, {1410, shadow.has_bit9}}), shadow.extended));
    auto& s = ar.field(known_options, shadow.options);

    BSF_FIELDS
    ar.needs(s & shadow.has_bit9 ? 1410 : s & (shadow.extended | shadow.bit8) ? 1170 : 0);
    BSF_STEP(ar.flags8("Rendo_Simple_Shadow_Mask", s));
    if (s & shadow.extended) BSF_STEP(ar.flags8("Simple_Shadow_Extended", s, 8));
    if (s & shadow.has_plane) BSF_STEP(ar.floats("Simple_Shadow_Plane", shadow.plane, 4));
    if (s & shadow.has_light_direction) BSF_STEP(ar.floats("Simple_Shadow_Light_Direction", shadow.light_direction, 3));
    if (s & shadow.has_color) BSF_STEP(ar.colors("Simple_Shadow_RGB", shadow.color, 3));
    if (s & shadow.has_blur) BSF_STEP(ar.u8("Simple_Shadow_Blur", shadow.blur));
    if (s & shadow.has_resolution) BSF_STEP(ar.u16("Simple_Shadow_Resolution", shadow.resolution));
    if (s & shadow.has_bit9) {
        BSF_STEP(ar.binary_only("Simple_Shadow_Bit9", is_present_));
        if (is_present_) BSF_STEP(ar.f32("Simple_Shadow_Bit9", shadow.bit9));
    }
    BSF_END;
}

template<class Ar> TK_Status TK_Rendering_Options::second_bit18_fields(Ar& ar)
{
    auto& s = second_bit18;
    BSF_FIELDS
    BSF_STEP(ar.binary_only("Rendo_Second_Bit18", is_present_));
    if (is_present_) {
        BSF_STEP(ar.flags8("Rendo_Second_Bit18", s.options));
        if (s.options & s.has_bit2) BSF_STEP(ar.u16("Second_Bit18_Bit2", s.bit2));
        if (s.options & s.has_bit3) BSF_STEP(ar.u8("Second_Bit18_Bit3", s.bit3));
    }
    BSF_END;
}

template<class Ar> TK_Status TK_Rendering_Options::second_bit19_fields(Ar& ar)
{
    auto& s = second_bit19;
    const auto known_options = std::uint16_t(announce(s.options, s.extended));
    auto& o = ar.field(known_options, s.options);

    BSF_FIELDS
    BSF_STEP(ar.binary_only("Rendo_Second_Bit19", is_present_));
    if (is_present_) {
        BSF_STEP(ar.flags8("Rendo_Second_Bit19", o));
        if (o & s.extended) BSF_STEP(ar.flags8("Rendo_Second_Bit19", o, 8));
        if (o & s.has_plane) BSF_STEP(ar.floats("Second_Bit19_Plane", s.plane, 4));
        if (o & s.has_bit3) BSF_STEP(ar.f32("Second_Bit19_Bit3", s.bit3));
        if (o & s.has_bit6) BSF_STEP(ar.f32("Second_Bit19_Bit6", s.bit6));
        if (o & s.has_bit8) BSF_STEP(ar.floats("Second_Bit19_Bit8", s.bit8, 2));
    }
    BSF_END;
}

template<class Ar> TK_Status TK_Rendering_Options::fields(Ar& ar)
{
    // The mask bits that the version knows. They decide which fields there are.
    const std::uint32_t known_second = ar.needed(mask[1],
        {{650, ~0u}, {710, has_transparency | second_bit2}, {806, has_cut_geometry | has_depth_range},
            {1001, has_mask_transform | has_image_scale}, {1002, has_mask_transform | has_shadow}, {1205, has_geometry},
            {1210, has_image_tint}, {1310, has_peeling}, {1335, has_general_displacement},
            {1405, has_join_cutoff_angle}, {1505, has_second_bit16}, {1510, has_second_bit17},
            {1515, has_second_bit18 | has_second_bit19}});
    const std::uint32_t known_first =
        (ar.known(mask[0], {{650, ~(has_buffer - 1u)}}) & ~extended) | (known_second ? +extended : 0);

    auto& m0 = ar.field(known_first, mask[0]);
    auto& m1 = ar.field(known_second, mask[1]);
    const auto first = [&](std::uint32_t bits) { return (m0 & value[0] & bits) != 0; };
    const auto second = [&](std::uint32_t bits) { return (m1 & value[1] & bits) != 0; };

    BSF_FIELDS
    if (ar.reading) mask[1] = value[1] = 0;
    BSF_STEP(ar.flags32("Mask", m0));
    if (m0 & extended) BSF_STEP(ar.flags32("Extended_Mask", m1));
    BSF_STEP(ar.i32("Value", value[0]));
    if (m0 & extended) BSF_STEP(ar.i32("Extended_Value", value[1]));
    if (ar.reading) mask[1] = ar.known(mask[1], {{1335, has_general_displacement}, {1405, has_join_cutoff_angle}});

    if (m0 & has_hsr) BSF_STEP(ar.u8("HSR", hsr));
    if (m0 & has_tq) BSF_STEP(ar.u8("TQ", tq));
    if (first(has_face_displacement)) BSF_STEP(ar.i32("Face_Displacement", face_displacement));
    if (first(has_locks)) BSF_STEP(lock_fields(ar));
    if (first(has_fog)) BSF_STEP(ar.floats("Fog_Limits", fog_limits, 2));
    if (first(has_debug)) BSF_STEP(ar.i32("Rendering_Options_Debug", debug));
    if (first(has_stereo)) BSF_STEP(ar.f32("Stereo_Seperation", stereo_separation));
    if (second(has_second_bit17)) {
        BSF_STEP(ar.binary_only("Rendo_Second_Bit17", is_present_));
        if (is_present_) BSF_STEP(ar.i32("Rendo_Second_Bit17", second_bit17));
    }
    if (first(has_buffer)) {
        BSF_STEP(ar.flags8("Buffer_Options_Mask", buffer.mask));
        BSF_STEP(ar.u8("Buffer_Options_Value", buffer.value));
        if (buffer.mask & buffer.value & buffer.has_size_limit)
            BSF_STEP(ar.i32("Buffer_Size_Limit", buffer.size_limit));
    }
    if (first(has_hidden_line)) BSF_STEP(hidden_line_fields(ar));
    if (m0 & (has_nurbs_curves | has_nurbs_surfaces))
        BSF_STEP(nurbs_fields(ar, first(has_nurbs_curves), first(has_nurbs_surfaces)));
    if (first(has_lod)) BSF_STEP(lod_fields(ar));

    if (second(has_tessellation)) {
        BSF_STEP(ar.u8("Rendo_Tessellation", tessellation.options));
        if (tessellation.options & tessellation.has_cylinder) {
            BSF_STEP(ar.u8("Tessellation_Cylinder", tessellation.cylinder_count));
            BSF_STEP(ar.chars("Tessellation_Cylinder", tessellation.cylinder, tessellation.cylinder_count));
        }
        if (tessellation.options & tessellation.has_sphere) {
            BSF_STEP(ar.u8("Tessellation_Sphere", tessellation.sphere_count));
            BSF_STEP(ar.chars("Tessellation_Sphere", tessellation.sphere, tessellation.sphere_count));
        }
    }
    if (second(has_transparency | has_peeling)) {
        BSF_STEP(ar.flags8("Rendo_Transparency_Options", transparency.options));
        if (transparency.options & transparency.has_peeling_layers)
            BSF_STEP(ar.flags8("Transparency_Peeling_Layers", transparency.peeling_layers));
        if (transparency.options & transparency.has_peeling_min_area)
            BSF_STEP(ar.f32("Transparency_Peeling_Min_Area", transparency.peeling_min_area));
    }
    if (second(has_cut_geometry)) {
        BSF_STEP(ar.u8("Rendo_Cut_Geometry", cut_geometry.options));
        if (cut_geometry.options & cut_geometry.has_level) BSF_STEP(ar.u8("Cut_Geometry_Level", cut_geometry.level));
        if (cut_geometry.options & cut_geometry.has_tolerance)
            BSF_STEP(ar.f32("Cut_Geometry_Tolerance", cut_geometry.tolerance));
        if (cut_geometry.options & cut_geometry.has_match_color)
            BSF_STEP(ar.u8("Cut_Geometry_Match_Color", cut_geometry.match_color));
    }
    if (second(has_depth_range)) BSF_STEP(ar.floats("Rendo_Depth_Range", depth_range, 2));
    if (second(has_mask_transform)) BSF_STEP(ar.flags8("Rendo_Mask_Transform", mask_transform));
    if (second(has_image_scale)) BSF_STEP(ar.floats("Rendo_Image_Scale", image_scale, 2));
    if (second(has_shadow)) BSF_STEP(shadow_fields(ar));
    if (second(has_second_bit18)) BSF_STEP(second_bit18_fields(ar));
    if (second(has_second_bit19)) BSF_STEP(second_bit19_fields(ar));
    if (second(has_geometry)) {
        BSF_STEP(ar.flags8("Rendo_Geometry_Options", geometry.options));
        if (geometry.options & geometry.has_dihedral) BSF_STEP(ar.f32("Geometry_Options_Dihedral", geometry.dihedral));
    }
    if (second(has_image_tint)) BSF_STEP(ar.colors("Image_Tint_RGB", image_tint, 3));
    if (second(has_general_displacement)) BSF_STEP(ar.i32("General_Displacement", general_displacement));
    if (second(has_join_cutoff_angle)) BSF_STEP(ar.i32("Join Cutoff Angle", join_cutoff_angle));
    if (second(has_second_bit16)) {
        BSF_STEP(ar.binary_only("Rendo_Second_Bit16", is_present_));
        if (is_present_) BSF_STEP(ar.floats("Rendo_Second_Bit16", second_bit16, 4));
    }
    if (first(has_first_bit16) && ar.since(1515)) {
        BSF_STEP(ar.binary_only("Rendo_First_Bit16", is_present_));
        if (is_present_) BSF_STEP(ar.u8("Rendo_First_Bit16", first_bit16));
    }
    BSF_END;
}
