#include "qvx/q3dtk/RenderingOptions.h"

#include "qvx/q3dtk/Archive.h"
#include "qvx/q3dtk/Colors.h"

using namespace q3dtk;

namespace {

const HandlerFamily rendering_options([](HandlerTable& table) { table.add<TK_Rendering_Options>(); });

constexpr std::uint32_t old_text_contrast = 0x100000; // until version 1555; from 1220 on the same bit is the cut edge's
constexpr std::uint16_t locked_by_older_streams = 511;

// The kinds of geometry whose colours can be locked. Streams older than `since` have no words for a kind.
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

}

void TK_Rendering_Options::Reset()
{
    mask[0] = mask[1] = value[0] = value[1] = 0;
    nurbs.mask = nurbs.value = 0;
    hidden_line.options = 0;
    tessellation.options = 0;
    general_displacement = join_cutoff_angle = 0;
    OpcodeWithFields::Reset();
}

TK_Status TK_Rendering_Options::before_write(BStreamFileToolkit& tk)
{
    constexpr std::uint8_t most = 8;
    for (const std::uint8_t count : {lod.cutoff_count, lod.ratio_count, lod.threshold_count,
             tessellation.cylinder_count, tessellation.sphere_count})
        if (count > most) return tk.Error("a list of the rendering options is too long");
    return TK_Ok;
}

// Older streams have one bit for each kind of geometry instead of its channels.
void TK_Rendering_Options::expand_color_locks()
{
    for (int kind = 0; kind < lock_kinds; ++kind) {
        const std::uint32_t spoken_of = lock_color_mask & lock_bits(kind, 0);
        color_locks[kind].mask = spoken_of ? 0xFFFF : 0;
        color_locks[kind].value = spoken_of & lock_color_value ? 0xFFFF : 0;
    }
}

template<class Ar> TK_Status TK_Rendering_Options::lock_fields(Ar& ar)
{
    const std::uint32_t known_locks = ar.known(lock_color_value, {{1550, Geometry::simple_reflection}});
    auto& locked = ar.field(known_locks, lock_color_value);
    const auto lock = [&]() -> Lock& { return color_locks[ar.progress()]; };

    BSF_FIELDS
    BSF_STEP(ar.i32("Lock_Mask", lock_mask));
    BSF_STEP(ar.i32("Lock_Value", lock_value));
    if (lock_mask & lock_value & 0x4) {
        BSF_STEP(ar.flags32("Lock_Color_Mask", lock_color_mask));
        BSF_STEP(ar.i32("Lock_Color_Value", locked));
        if (ar.since(1106)) {
            if (locked & old_text_contrast && ar.version() >= 1555) ar.needs(1555);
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
    if (lock_mask & lock_value & 0x8000000) {
        BSF_STEP(ar.flags32("Lock_Visibility_Mask", lock_visibility_mask));
        BSF_STEP(ar.flags32("Lock_Visibility_Value", lock_visibility_value));
    }
    BSF_END;
}

template<class Ar> TK_Status TK_Rendering_Options::hidden_line_fields(Ar& ar)
{
    const std::uint32_t known_options =
        announce(announce(ar.known(hidden_line.options, {{1150, ~0x7FFFu}}), 0x8000), 0x80);
    auto& h = ar.field(known_options, hidden_line.options);

    BSF_FIELDS
    if (h > 0x7FFF) ar.needs(1150);
    BSF_STEP(ar.flags8("HLR_Mask", h));
    if (h & 0x80) BSF_STEP(ar.flags8("HLR_Mask", h, 8));
    if (h & 0x8000) BSF_STEP(ar.bits16("HLR_Mask", h, 16));
    if (h & 0x4) BSF_STEP(ar.i32("HLR_Line_Pattern", hidden_line.line_pattern));
    if (h & 0x10) BSF_STEP(ar.f32("HLR_Dim_Factor", hidden_line.dim_factor));
    if (h & 0x8) BSF_STEP(ar.f32("HLR_Face_Displacement", hidden_line.face_displacement));
    if (h & 0x10000) BSF_STEP(ar.floats("Hidden_Line_Color", hidden_line.color, 3));
    if (h & 0x20000) {
        BSF_STEP(ar.f32("HLR_Weight", hidden_line.weight));
        if (hidden_line.weight != -1) BSF_STEP(ar.u8("HLR_Weight_Units", hidden_line.weight_units));
    }
    if (h & 0x100000) BSF_STEP(ar.u8("HLR_HSR_Algorithm", hidden_line.hsr_algorithm));
    BSF_END;
}

template<class Ar> TK_Status TK_Rendering_Options::nurbs_fields(Ar& ar, bool has_curves, bool has_surfaces)
{
    const auto known_mask = std::uint16_t(announce(ar.known(nurbs.mask, {{806, ~0x3Fu}}), 0x80));
    auto& n = ar.field(known_mask, nurbs.mask);
    const auto curve = [&](std::uint16_t bit) { return has_curves && n & nurbs.value & bit; };
    const auto surface = [&](std::uint16_t bit) { return has_surfaces && n & nurbs.value & bit; };

    BSF_FIELDS
    if (n & 0x7C0) ar.needs(806);
    BSF_STEP(ar.flags8("Nurbs_Mask", n));
    if (n & 0x80) BSF_STEP(ar.flags8("Nurbs_Options_Mask", n, 8));
    BSF_STEP(ar.bits8("Nurbs_Options_Value", nurbs.value));
    if (n & 0x80) BSF_STEP(ar.bits8("Nurbs_Options_Value", nurbs.value, 8));
    if (curve(0x1)) BSF_STEP(ar.i32("Curve_Budget", nurbs.curve_budget));
    if (curve(0x2)) BSF_STEP(ar.i32("Curve_Continued_Budget", nurbs.curve_continued_budget));
    if (surface(0x10)) BSF_STEP(ar.i32("Surface_Budget", nurbs.surface_budget));
    if (surface(0x20)) BSF_STEP(ar.i32("Surface_Trim_Budget", nurbs.surface_trim_budget));
    if (surface(0x400)) BSF_STEP(ar.f32("Surface_Max_Trim_Curve_Deviation", nurbs.surface_max_trim_curve_deviation));
    if (surface(0x100)) BSF_STEP(ar.f32("Surface_Max_Facet_Angle", nurbs.surface_max_facet_angle));
    if (surface(0x200)) BSF_STEP(ar.f32("Surface_Max_Facet_Deviation", nurbs.surface_max_facet_deviation));
    if (surface(0x40)) BSF_STEP(ar.f32("Surface_Max_Facet_Width", nurbs.surface_max_facet_width));
    if (curve(0x1000)) BSF_STEP(ar.f32("Curve_Max_Angle", nurbs.curve_max_angle));
    if (curve(0x8)) BSF_STEP(ar.f32("Curve_Max_Deviation", nurbs.curve_max_deviation));
    if (curve(0x2000)) BSF_STEP(ar.f32("Curve_Max_Length", nurbs.curve_max_length));
    BSF_END;
}

template<class Ar> TK_Status TK_Rendering_Options::lod_fields(Ar& ar)
{
    const bool has_new_thresholds = lod.threshold_type == 4; // they came with version 1315, as did the fallback 5
    const std::uint32_t known_mask = lod.mask & (has_new_thresholds && ar.version() < 1315 ? ~0x200u : ~0u);
    const auto known_fallback = std::uint8_t(lod.fallback == 5 && ar.version() < 1315 ? 1 : lod.fallback);
    auto& l = ar.field(known_mask, lod.mask);
    const auto level = [&](std::uint32_t bit) { return (l & lod.value & bit) != 0; };

    BSF_FIELDS
    BSF_STEP(ar.flags32("LOD_Options_Mask", l));
    BSF_STEP(ar.flags32("LOD_Options_Value", lod.value));
    if (l & 0x80000) BSF_STEP(ar.u8("LOD_Algorithm", lod.algorithm));
    if (level(0x80)) BSF_STEP(ar.floats("LOD_Bounding", lod.bounding, 6));
    if (level(0x10000)) {
        BSF_STEP(ar.u8("LOD_Calculation_Cutoff", lod.cutoff_count));
        BSF_STEP(ar.floats("LOD_Calculation_Cutoff", lod.cutoffs, lod.cutoff_count));
    }
    if (level(0x800)) BSF_STEP(ar.u8("LOD_Clamp", lod.clamp));
    if (level(0x20000)) {
        if (known_fallback == 5) ar.needs(1315);
        BSF_STEP(ar.u8("LOD_FallBack", ar.field(known_fallback, lod.fallback)));
    }
    if (level(0x2000)) BSF_STEP(ar.i32("LOD_Max_Degree", lod.max_degree));
    if (l & 0x400) BSF_STEP(ar.i32("LOD_Min_Triangle_Count", lod.min_triangle_count));
    if (l & 0x1000) BSF_STEP(ar.u8("LOD_Num_Levels", lod.levels));
    if (l & 0x100) {
        BSF_STEP(ar.u8("LOD_Ratio", lod.ratio_count));
        BSF_STEP(ar.floats("LOD_Ratio", lod.ratios, lod.ratio_count));
    }
    if (l & 0x200) {
        if (has_new_thresholds) ar.needs(1315);
        BSF_STEP(ar.u8("LOD_Threshold", lod.threshold_count));
        BSF_STEP(ar.floats("LOD_Threshold", lod.thresholds, lod.threshold_count));
        if (ar.since(908)) BSF_STEP(ar.u8("Threshold_Type", lod.threshold_type));
    }
    if (level(0x8000)) BSF_STEP(ar.u8("LOD_Usefullness_Heuristic", lod.usefulness));
    BSF_END;
}

template<class Ar> TK_Status TK_Rendering_Options::shadow_fields(Ar& ar)
{
    const auto known_options = std::uint16_t(announce(ar.known(shadow.options, {{1170, ~0x7Fu}, {1410, 0x200}}), 0x80));
    auto& s = ar.field(known_options, shadow.options);

    BSF_FIELDS
    ar.needs(s & 0x200 ? 1410 : s & 0x180 ? 1170 : 0);
    BSF_STEP(ar.flags8("Rendo_Simple_Shadow_Mask", s));
    if (s & 0x80) BSF_STEP(ar.flags8("Simple_Shadow_Extended", s, 8));
    if (s & 0x4) BSF_STEP(ar.floats("Simple_Shadow_Plane", shadow.plane, 4));
    if (s & 0x8) BSF_STEP(ar.floats("Simple_Shadow_Light_Direction", shadow.light_direction, 3));
    if (s & 0x10) BSF_STEP(ar.colors("Simple_Shadow_RGB", shadow.color, 3));
    if (s & 0x40) BSF_STEP(ar.u8("Simple_Shadow_Blur", shadow.blur));
    if (s & 0x20) BSF_STEP(ar.u16("Simple_Shadow_Resolution", shadow.resolution));
    if (s & 0x200) BSF_STEP(ar.f32("Simple_Shadow_Bit9", shadow.bit9));
    BSF_END;
}

template<class Ar> TK_Status TK_Rendering_Options::fields(Ar& ar)
{
    // What the version knows of the words that decide about the fields.
    const std::uint32_t known_second = ar.needed(mask[1],
        {{650, ~0u}, {710, 0x6}, {806, 0x18}, {1001, 0x60}, {1002, 0x120}, {1205, 0x200}, {1210, 0x400}, {1310, 0x2000},
            {1335, 0x4000}, {1405, 0x8000}, {1505, 0x10000}, {1510, 0x20000}, {1515, 0xC0000}});
    const std::uint32_t known_first =
        (ar.known(mask[0], {{650, ~0x7FFFFFu}}) & ~extended) | (known_second ? extended : 0);
    const auto known_bit19 = std::uint16_t(announce(second_bit19.options, 0x80));

    auto& m0 = ar.field(known_first, mask[0]);
    auto& m1 = ar.field(known_second, mask[1]);
    auto& b19 = ar.field(known_bit19, second_bit19.options);
    const auto first = [&](std::uint32_t bits) { return (m0 & value[0] & bits) != 0; };
    const auto second = [&](std::uint32_t bits) { return (m1 & value[1] & bits) != 0; };

    BSF_FIELDS
    if (ar.reading) mask[1] = value[1] = 0;
    BSF_STEP(ar.flags32("Mask", m0));
    if (m0 & extended) BSF_STEP(ar.flags32("Extended_Mask", m1));
    BSF_STEP(ar.i32("Value", value[0]));
    if (m0 & extended) BSF_STEP(ar.i32("Extended_Value", value[1]));
    if (ar.reading) mask[1] = ar.known(mask[1], {{1335, 0x4000}, {1405, 0x8000}});

    if (m0 & 0x3000) BSF_STEP(ar.u8("HSR", hsr));
    if (m0 & 0xC0000) BSF_STEP(ar.u8("TQ", tq));
    if (first(0x200000)) BSF_STEP(ar.i32("Face_Displacement", face_displacement));
    if (first(0x100000)) BSF_STEP(lock_fields(ar));
    if (first(0x400000)) BSF_STEP(ar.floats("Fog_Limits", fog_limits, 2));
    if (first(0x20000)) BSF_STEP(ar.i32("Rendering_Options_Debug", debug));
    if (first(0x40000000)) BSF_STEP(ar.f32("Stereo_Seperation", stereo_separation));
    if (second(0x20000)) BSF_STEP(ar.i32("Rendo_Second_Bit17", second_bit17));
    if (first(0x800000)) {
        BSF_STEP(ar.flags8("Buffer_Options_Mask", buffer.mask));
        BSF_STEP(ar.u8("Buffer_Options_Value", buffer.value));
        if (buffer.mask & buffer.value & 0x1) BSF_STEP(ar.i32("Buffer_Size_Limit", buffer.size_limit));
    }
    if (first(0x1000000)) BSF_STEP(hidden_line_fields(ar));
    if (m0 & 0x18000000) BSF_STEP(nurbs_fields(ar, first(0x8000000), first(0x10000000)));
    if (first(0x4000000)) BSF_STEP(lod_fields(ar));

    if (second(0x1)) {
        BSF_STEP(ar.u8("Rendo_Tessellation", tessellation.options));
        if (tessellation.options & 0x1) {
            BSF_STEP(ar.u8("Tessellation_Cylinder", tessellation.cylinder_count));
            BSF_STEP(ar.chars("Tessellation_Cylinder", tessellation.cylinder, tessellation.cylinder_count));
        }
        if (tessellation.options & 0x2) {
            BSF_STEP(ar.u8("Tessellation_Sphere", tessellation.sphere_count));
            BSF_STEP(ar.chars("Tessellation_Sphere", tessellation.sphere, tessellation.sphere_count));
        }
    }
    if (second(0x2002)) {
        BSF_STEP(ar.flags8("Rendo_Transparency_Options", transparency.options));
        if (transparency.options & 0x10)
            BSF_STEP(ar.flags8("Transparency_Peeling_Layers", transparency.peeling_layers));
        if (transparency.options & 0x20)
            BSF_STEP(ar.f32("Transparency_Peeling_Min_Area", transparency.peeling_min_area));
    }
    if (second(0x8)) {
        BSF_STEP(ar.u8("Rendo_Cut_Geometry", cut_geometry.options));
        if (cut_geometry.options & 0x1) BSF_STEP(ar.u8("Cut_Geometry_Level", cut_geometry.level));
        if (cut_geometry.options & 0x2) BSF_STEP(ar.f32("Cut_Geometry_Tolerance", cut_geometry.tolerance));
        if (cut_geometry.options & 0x4) BSF_STEP(ar.u8("Cut_Geometry_Match_Color", cut_geometry.match_color));
    }
    if (second(0x10)) BSF_STEP(ar.floats("Rendo_Depth_Range", depth_range, 2));
    if (second(0x20)) BSF_STEP(ar.flags8("Rendo_Mask_Transform", mask_transform));
    if (second(0x40)) BSF_STEP(ar.floats("Rendo_Image_Scale", image_scale, 2));
    if (second(0x100)) BSF_STEP(shadow_fields(ar));
    if (second(0x40000)) {
        BSF_STEP(ar.flags8("Rendo_Second_Bit18", second_bit18.options));
        if (second_bit18.options & 0x4) BSF_STEP(ar.u16("Second_Bit18_Bit2", second_bit18.bit2));
        if (second_bit18.options & 0x8) BSF_STEP(ar.u8("Second_Bit18_Bit3", second_bit18.bit3));
    }
    if (second(0x80000)) {
        BSF_STEP(ar.flags8("Rendo_Second_Bit19", b19));
        if (b19 & 0x80) BSF_STEP(ar.flags8("Rendo_Second_Bit19", b19, 8));
        if (b19 & 0x4) BSF_STEP(ar.floats("Second_Bit19_Plane", second_bit19.plane, 4));
        if (b19 & 0x8) BSF_STEP(ar.f32("Second_Bit19_Bit3", second_bit19.bit3));
        if (b19 & 0x40) BSF_STEP(ar.f32("Second_Bit19_Bit6", second_bit19.bit6));
        if (b19 & 0x100) BSF_STEP(ar.floats("Second_Bit19_Bit8", second_bit19.bit8, 2));
    }
    if (second(0x200)) {
        BSF_STEP(ar.flags8("Rendo_Geometry_Options", geometry.options));
        if (geometry.options & 0x1) BSF_STEP(ar.f32("Geometry_Options_Dihedral", geometry.dihedral));
    }
    if (second(0x400)) BSF_STEP(ar.colors("Image_Tint_RGB", image_tint, 3));
    if (second(0x4000)) BSF_STEP(ar.i32("General_Displacement", general_displacement));
    if (second(0x8000)) BSF_STEP(ar.i32("Join Cutoff Angle", join_cutoff_angle));
    if (second(0x10000)) BSF_STEP(ar.floats("Rendo_Second_Bit16", second_bit16, 4));
    if (first(0x10000) && ar.since(1515)) {
        BSF_STEP(ar.u8("Rendo_First_Bit16", first_bit16));
    } else if (ar.reading) {
        first_bit16 = 0;
    }
    BSF_END;
}
