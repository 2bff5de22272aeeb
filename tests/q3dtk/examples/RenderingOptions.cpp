#include "../Examples.h"

#include <gtest/gtest.h>

#include <numeric>

#include "qvx/q3dtk/RenderingOptions.h"

static void count_up(auto&& values, float first) { std::iota(std::begin(values), std::end(values), first); }

static void fill_all(TK_Rendering_Options& h)
{
    h.mask[0] = h.value[0] = 0xDFF73000;
    h.mask[1] = h.value[1] = 0xFE7FB;
    h.hsr = 1;
    h.tq = 2;
    h.face_displacement = 3;
    h.lock_mask = h.lock_value = 0x8000004;
    h.lock_color_mask = 0x2001;
    h.lock_color_value = 0x2001;
    h.color_locks[0] = {1, 2};
    h.color_locks[1] = {0xFFFF, 3};
    h.lock_visibility_mask = 4;
    h.lock_visibility_value = 5;
    count_up(h.fog_limits, 6);
    h.debug = 8;
    h.stereo_separation = 9;
    h.second_bit17 = 10;
    h.buffer.mask = h.buffer.value = 1;
    h.buffer.size_limit = 11;
    h.hidden_line.options = 0x13809C;
    h.hidden_line.line_pattern = 12;
    h.hidden_line.dim_factor = 13;
    h.hidden_line.face_displacement = 14;
    count_up(h.hidden_line.color, 15);
    h.hidden_line.weight = 18;
    h.hidden_line.weight_units = 19;
    h.hidden_line.hsr_algorithm = 20;
    h.nurbs.mask = h.nurbs.value = 0x37FB;
    h.nurbs.curve_budget = 21;
    h.nurbs.curve_continued_budget = 22;
    h.nurbs.surface_budget = 23;
    h.nurbs.surface_trim_budget = 24;
    h.nurbs.surface_max_trim_curve_deviation = 25;
    h.nurbs.surface_max_facet_angle = 26;
    h.nurbs.surface_max_facet_deviation = 27;
    h.nurbs.surface_max_facet_width = 28;
    h.nurbs.curve_max_angle = 29;
    h.nurbs.curve_max_deviation = 30;
    h.nurbs.curve_max_length = 31;
    h.lod.mask = h.lod.value = 0xBBF80;
    h.lod.algorithm = 32;
    count_up(h.lod.bounding, 33);
    h.lod.cutoff_count = 1;
    h.lod.cutoffs[0] = 39;
    h.lod.clamp = 40;
    h.lod.fallback = 5;
    h.lod.max_degree = 41;
    h.lod.min_triangle_count = 42;
    h.lod.levels = 43;
    h.lod.ratio_count = 2;
    count_up(h.lod.ratios, 44);
    h.lod.threshold_count = 1;
    h.lod.thresholds[0] = 46;
    h.lod.threshold_type = 3;
    h.lod.usefulness = 47;
    h.tessellation.options = 3;
    h.tessellation.cylinder_count = 2;
    h.tessellation.cylinder[0] = 'c';
    h.tessellation.cylinder[1] = 'd';
    h.tessellation.sphere_count = 1;
    h.tessellation.sphere[0] = 's';
    h.transparency.options = 0x30;
    h.transparency.peeling_layers = 48;
    h.transparency.peeling_min_area = 49;
    h.cut_geometry.options = 7;
    h.cut_geometry.level = 50;
    h.cut_geometry.tolerance = 51;
    h.cut_geometry.match_color = 52;
    count_up(h.depth_range, 53);
    h.mask_transform = 55;
    count_up(h.image_scale, 56);
    h.shadow.options = 0x2FC;
    count_up(h.shadow.plane, 58);
    count_up(h.shadow.light_direction, 62);
    h.shadow.color[0] = 1;
    h.shadow.blur = 65;
    h.shadow.resolution = 66;
    h.shadow.bit9 = 67;
    h.second_bit18.options = 0xC;
    h.second_bit18.bit2 = 68;
    h.second_bit18.bit3 = 69;
    h.second_bit19.options = 0x1CC;
    count_up(h.second_bit19.plane, 70);
    h.second_bit19.bit3 = 74;
    h.second_bit19.bit6 = 75;
    count_up(h.second_bit19.bit8, 76);
    h.geometry.options = 1;
    h.geometry.dihedral = 78;
    h.image_tint[1] = 1;
    h.general_displacement = 79;
    h.join_cutoff_angle = 80;
    count_up(h.second_bit16, 81);
    h.first_bit16 = 85;
}

// Returns the text form of rendering options.
static std::string lines(std::initializer_list<std::pair<const char*, const char*>> fields)
{
    std::string text = "<TKE_Rendering_Options>\n";
    for (const auto& [tag, value] : fields)
        text.append("<").append(tag).append("> \"").append(value).append("\" </").append(tag).append(">\n");
    return text + "</TKE_Rendering_Options>\n";
}

static const std::string all_as_text = lines(
    {{"Mask", "0xDFF73000"}, {"Extended_Mask", "0x000FE7FB"}, {"Value", "-537448448"}, {"Extended_Value", "1042427"},
        {"HSR", "1"}, {"TQ", "2"}, {"Face_Displacement", "3"}, {"Lock_Mask", "134217732"}, {"Lock_Value", "134217732"},
        {"Lock_Color_Mask", "0x00002001"}, {"Lock_Color_Value", "8193"}, {"Lock_Color_Face_Mask", "0x00000001"},
        {"Lock_Color_Face_Value", "2"}, {"Lock_Color_Back_Mask", "0xFFFFFFFF"}, {"Lock_Color_Back_Value", "3"},
        {"Lock_Visibility_Mask", "0x00000004"}, {"Lock_Visibility_Value", "0x00000005"}, {"Fog_Limits", "6 7"},
        {"Rendering_Options_Debug", "8"}, {"Stereo_Seperation", "9.000000"}, {"Buffer_Options_Mask", "0x00000001"},
        {"Buffer_Options_Value", "1"}, {"Buffer_Size_Limit", "11"}, {"HLR_Mask", "0x0000009C"},
        {"HLR_Mask", "0x00000080"}, {"HLR_Mask", "19"}, {"HLR_Line_Pattern", "12"}, {"HLR_Dim_Factor", "13.000000"},
        {"HLR_Face_Displacement", "14.000000"}, {"Hidden_Line_Color", "15 16 17"}, {"HLR_Weight", "18.000000"},
        {"HLR_Weight_Units", "19"}, {"HLR_HSR_Algorithm", "20"}, {"Nurbs_Mask", "0x000000FB"},
        {"Nurbs_Options_Mask", "0x00000037"}, {"Nurbs_Options_Value", "251"}, {"Nurbs_Options_Value", "55"},
        {"Curve_Budget", "21"}, {"Curve_Continued_Budget", "22"}, {"Surface_Budget", "23"},
        {"Surface_Trim_Budget", "24"}, {"Surface_Max_Trim_Curve_Deviation", "25.000000"},
        {"Surface_Max_Facet_Angle", "26.000000"}, {"Surface_Max_Facet_Deviation", "27.000000"},
        {"Surface_Max_Facet_Width", "28.000000"}, {"Curve_Max_Angle", "29.000000"},
        {"Curve_Max_Deviation", "30.000000"}, {"Curve_Max_Length", "31.000000"}, {"LOD_Options_Mask", "0x000BBF80"},
        {"LOD_Options_Value", "0x000BBF80"}, {"LOD_Algorithm", "32"}, {"LOD_Bounding", "33 34 35 36 37 38"},
        {"LOD_Calculation_Cutoff", "1"}, {"LOD_Calculation_Cutoff", "39"}, {"LOD_Clamp", "40"}, {"LOD_FallBack", "5"},
        {"LOD_Max_Degree", "41"}, {"LOD_Min_Triangle_Count", "42"}, {"LOD_Num_Levels", "43"}, {"LOD_Ratio", "2"},
        {"LOD_Ratio", "44 45"}, {"LOD_Threshold", "1"}, {"LOD_Threshold", "46"}, {"Threshold_Type", "3"},
        {"LOD_Usefullness_Heuristic", "47"}, {"Rendo_Tessellation", "3"}, {"Tessellation_Cylinder", "2"},
        {"Tessellation_Cylinder", "cd"}, {"Tessellation_Sphere", "1"}, {"Tessellation_Sphere", "s"},
        {"Rendo_Transparency_Options", "0x00000030"}, {"Transparency_Peeling_Layers", "0x00000030"},
        {"Transparency_Peeling_Min_Area", "49.000000"}, {"Rendo_Cut_Geometry", "7"}, {"Cut_Geometry_Level", "50"},
        {"Cut_Geometry_Tolerance", "51.000000"}, {"Cut_Geometry_Match_Color", "52"}, {"Rendo_Depth_Range", "53 54"},
        {"Rendo_Mask_Transform", "0x00000037"}, {"Rendo_Image_Scale", "56 57"},
        {"Rendo_Simple_Shadow_Mask", "0x000000FC"}, {"Simple_Shadow_Extended", "0x00000002"},
        {"Simple_Shadow_Plane", "58 59 60 61"}, {"Simple_Shadow_Light_Direction", "62 63 64"},
        {"Simple_Shadow_RGB", "1 0 0"}, {"Simple_Shadow_Blur", "65"}, {"Simple_Shadow_Resolution", "66"},
        {"Rendo_Geometry_Options", "0x00000001"}, {"Geometry_Options_Dihedral", "78.000000"},
        {"Image_Tint_RGB", "0 1 0"}, {"General_Displacement", "79"}, {"Join Cutoff Angle", "80"}});

static const Examples rendering({
    {"rendering options", "'R' i4096 i4096 05", filled<TK_Rendering_Options>([](auto& h) {
         h.mask[0] = h.value[0] = 0x1000;
         h.hsr = 5;
     }),
        "<TKE_Rendering_Options>\n<Mask> \"0x00001000\" </Mask>\n<Value> \"4096\" </Value>\n<HSR> \"5\" </HSR>\n"
        "</TKE_Rendering_Options>\n"},
    {"rendering options with everything",
        "'R' 00 30 F7 DF FB E7 0F 00 00 30 F7 DF FB E7 0F 00 01 02 i3 "
        "04 00 00 08 04 00 00 08 i8193 i8193 s1 s2 s-1 s3 i4 i5 6.0 7.0 i8 9.0 i10 01 01 i11 "
        "9C 80 13 00 i12 13.0 14.0 15.0 16.0 17.0 18.0 13 14 "
        "FB 37 FB 37 i21 i22 i23 i24 25.0 26.0 27.0 28.0 29.0 30.0 31.0 "
        "80 BF 0B 00 80 BF 0B 00 20 33.0 34.0 35.0 36.0 37.0 38.0 01 39.0 28 05 i41 i42 2B 02 44.0 45.0 01 46.0 03 2F "
        "03 02 'cd' 01 's' 30 30 49.0 07 32 51.0 34 53.0 54.0 37 56.0 57.0 "
        "FC 02 58.0 59.0 60.0 61.0 62.0 63.0 64.0 FF 00 00 41 s66 67.0 0C s68 45 "
        "CC 01 70.0 71.0 72.0 73.0 74.0 75.0 76.0 77.0 01 78.0 00 FF 00 i79 i80 81.0 82.0 83.0 84.0 55",
        filled<TK_Rendering_Options>(fill_all), all_as_text.c_str()},
    {"unlocked edges of cuts", "'R' i1048576 i1048576 i4 i4 i1048576 i0", filled<TK_Rendering_Options>([](auto& h) {
         h.mask[0] = h.value[0] = 0x100000;
         h.lock_mask = h.lock_value = 4;
         h.lock_color_mask = 0x100000;
     })},
    // In old versions, there is only one bit for each kind of geometry.
    {"colour locks of old streams", "'R' i1048576 i1048576 i4 i4 i3 i1", filled<TK_Rendering_Options>([](auto& h) {
         h.mask[0] = h.value[0] = 0x100000;
         h.lock_mask = h.lock_value = 4;
         h.lock_color_mask = 3;
         h.lock_color_value = 1;
     }),
        "<TKE_Rendering_Options>\n<Mask> \"0x00100000\" </Mask>\n<Value> \"1048576\" </Value>\n"
        "<Lock_Mask> \"4\" </Lock_Mask>\n<Lock_Value> \"4\" </Lock_Value>\n"
        "<Lock_Color_Mask> \"0x00000003\" </Lock_Color_Mask>\n<Lock_Color_Value> \"1\" </Lock_Color_Value>\n"
        "</TKE_Rendering_Options>\n",
        1100},
});
