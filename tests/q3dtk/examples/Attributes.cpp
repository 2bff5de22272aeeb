#include "../Examples.h"

#include <gtest/gtest.h>

#include <numeric>

#include "qvx/q3dtk/Attributes.h"

using namespace q3dtk;

static void count_up(auto&& values, int first = 1) { std::iota(std::begin(values), std::end(values), first); }

static const Examples attributes({
    {"heuristics", "'H' s64 s64 i5", filled<TK_Heuristics>([](auto& h) {
         h.mask = h.value = 0x40;
         h.related_select_limit = 5;
     })},
    {"heuristics with everything",
        "'H' s-32564 s353 s-32564 s353 i1 i2 05 86 0E i3 i4 i5 05 6.0 7.0 i8 09 i10 i11 i12 i13",
        filled<TK_Heuristics>([](auto& h) {
            h.mask = h.value = 0x16180CC;
            h.mask |= 0x8000;
            h.value |= 0x8000;
            h.related_select_limit = 1;
            h.internal_select_limit = 2;
            h.extras = 5;
            h.culling = 0xE86;
            h.pixel_threshold = 3;
            h.extent_culling = 4;
            h.maximum_extent = 5;
            h.weight_mask = 5;
            h.weights[0] = 6;
            h.weights[2] = 7;
            h.internal_polyline_limit = 8;
            h.extent_mode = 9;
            count_up(h.culling_words, 10);
            h.culling_word = 13;
        }),
        "<TKE_Heuristics>\n<Mask_Extended> \"0x000080CC\" </Mask_Extended>\n"
        "<Mask_Extended> \"0x00000161\" </Mask_Extended>\n<Value_Extended> \"0x000080CC\" </Value_Extended>\n"
        "<Value_Extended> \"0x00000161\" </Value_Extended>\n<Related_Select_Limit> \"1\" </Related_Select_Limit>\n"
        "<Internal_Select_Limit> \"2\" </Internal_Select_Limit>\n<Extras> \"0x00000005\" </Extras>\n"
        "<Culling> \"0x00000E86\" </Culling>\n<Pixel_Threshold> \"3\" </Pixel_Threshold>\n"
        "<Extent_Culling> \"4\" </Extent_Culling>\n<Maximum_Extent_Mode> \"5\" </Maximum_Extent_Mode>\n"
        "<Ordered_Weight_Mask> \"5\" </Ordered_Weight_Mask>\n<Ordered_Weight_0> \"6.000000\" </Ordered_Weight_0>\n"
        "<Ordered_Weight_2> \"7.000000\" </Ordered_Weight_2>\n"
        "<Internal_Polyline_Limit> \"8\" </Internal_Polyline_Limit>\n</TKE_Heuristics>\n"},
    {"visibility", "'V' 03 01", filled<TK_Visibility>([](auto& h) {
         h.mask = Geometry::face | Geometry::edge;
         h.value = Geometry::face;
     })},
    {"visibility of all kinds", "'V' 81 01 01 80 00 00 01 01", filled<TK_Visibility>([](auto& h) {
         h.mask = 0x01000101;
         h.value = 0x01000001;
     }),
        "<TKE_Visibility>\n<Mask> \"0x00000081\" </Mask>\n<Value> \"0x00000001\" </Value>\n"
        "<Geo_Extended_Mask> \"0x00008001\" </Geo_Extended_Mask>\n"
        "<Geo_Extended_Value> \"0x00000000\" </Geo_Extended_Value>\n"
        "<Geo_Extended2_Mask> \"0x00000001\" </Geo_Extended2_Mask>\n"
        "<Geo_Extended2_Value> \"0x00000001\" </Geo_Extended2_Value>\n</TKE_Visibility>\n"},
    {"selectability", "'!' 01 02 03 04 05 06", filled<TK_Selectability>([](auto& h) {
         h.mask = 1;
         h.down = 2;
         h.up = 3;
         h.move_down = 4;
         h.move_up = 5;
         h.invisible = 6;
     })},
    {"wide selectability", "'!' 81 01 s512 s0 s0 s0 s0", filled<TK_Selectability>([](auto& h) {
         h.mask = 0x181;
         h.down = 512;
     }),
        "<TKE_Selectability>\n<Mask> \"0x00000181\" </Mask>\n<Mouse_Down> \"0x00000200\" </Mouse_Down>\n"
        "<Mouse_Up> \"0x00000000\" </Mouse_Up>\n<Mouse_Move_Down> \"0x00000000\" </Mouse_Move_Down>\n"
        "<Mouse_Move_Up> \"0x00000000\" </Mouse_Move_Up>\n<Invisible> \"0x00000000\" </Invisible>\n"
        "</TKE_Selectability>\n"},
    {"modelling matrix", "'%' 1.0 2.0 3.0 5.0 6.0 7.0 9.0 10.0 11.0 13.0 14.0 15.0",
        filled<TK_Matrix>([](auto& h) { count_up(h.matrix); }, '%'),
        "<TKE_Modelling_Matrix>\n<Matrix_0-3> \"1 2 3\" </Matrix_0-3>\n<Matrix_4-8> \"5 6 7\" </Matrix_4-8>\n"
        "<Matrix_9-12> \"9 10 11\" </Matrix_9-12>\n<Matrix_13-16> \"13 14 15\" </Matrix_13-16>\n"
        "</TKE_Modelling_Matrix>\n"},
    {"texture matrix", "'$' 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0", filled<TK_Matrix>([](auto&) {}, '$')},
    {"line weight", "'=' 2.5", filled<TK_Size>([](auto& h) { h.value = 2.5f; }, '=')},
    {"edge weight in units", "0E -2.5 01",
        filled<TK_Size>(
            [](auto& h) {
                h.value = 2.5f;
                h.units = 1;
            },
            0x0E),
        "<TKE_Edge_Weight>\n<Value> \"-2.500000\" </Value>\n<Units> \"1\" </Units>\n</TKE_Edge_Weight>\n"},
    {"marker size of zero", "'+' 00 00 00 80 01", filled<TK_Size>([](auto& h) { h.units = 1; }, '+')},
    {"text spacing", "20 1.0", filled<TK_Size>([](auto& h) { h.value = 1; }, ' ')},
    {"window frame", "'#' FF", filled<TK_Enumerated>([](auto& h) { h.index = -1; }, '#'),
        "<TKE_Window_Frame>\n<Index> \"-1\" </Index>\n</TKE_Window_Frame>\n"},
    {"text alignment", "'*' 02", filled<TK_Enumerated>([](auto& h) { h.index = 2; }, '*')},
    {"face pattern", "'P' 02", filled<TK_Enumerated>([](auto& h) { h.index = 2; }, 'P')},
    {"handedness", "'h' 01", filled<TK_Enumerated>([](auto& h) { h.index = 1; }, 'h')},
    {"window pattern", "'p' 03", filled<TK_Enumerated>([](auto& h) { h.index = 3; }, 'p')},
    {"line pattern", "'-' s300", filled<TK_Named>([](auto& h) { h.index = 300; }, '-'),
        "<TKE_Line_Pattern>\n<Pattern> \"300\" </Pattern>\n</TKE_Line_Pattern>\n"},
    {"edge pattern by name", "0D FF 04 'dash'",
        filled<TK_Named>([](auto& h) { ASSERT_TRUE(h.set_name("dash")); }, 0x0D),
        "<TKE_Edge_Pattern>\n<Pattern> \"255\" </Pattern>\n<Name_Length> \"4\" </Name_Length>\n"
        "<Name> \"dash\" </Name>\n</TKE_Edge_Pattern>\n"},
    {"marker symbol", "'@' 07", filled<TK_Named>([](auto& h) { h.index = 7; }, '@'),
        "<TKE_Marker_Symbol>\n<Pattern> \"7\" </Pattern>\n</TKE_Marker_Symbol>\n"},
    {"condition", "'?' 01 'a'", filled<TK_Conditions>([](auto& h) { ASSERT_TRUE(h.string.assign("a")); })},
    {"user options", "'U' s4 'node'", filled<TK_User_Options>([](auto& h) { ASSERT_TRUE(h.set_options("node")); }),
        "<TKE_User_Options>\n<Length> \"4\" </Length>\n<String> \"node\" </String>\n</TKE_User_Options>\n"},
    {"Unicode options", "16 s2 41 00 40 9C",
        filled<TK_Unicode_Options>([](auto& h) { ASSERT_TRUE(h.string.assign(u"A\x9C40")); }),
        "<TKE_Unicode_Options>\n<Length> \"2\" </Length>\n<String> \"65 40000\" </String>\n</TKE_Unicode_Options>\n"},
    {"user index", "'n' i2 i1 i2 i10 i20", filled<TK_User_Index>([](auto& h) {
         const std::int32_t indices[] = {1, 2}, values[] = {10, 20};
         ASSERT_TRUE(h.indices.assign({indices, 2}) && h.values.assign({values, 2}));
     }),
        "<TKE_User_Index>\n<Count> \"2\" </Count>\n<Indices> \"1 2\" </Indices>\n<Values> \"10\" </Values>\n"
        "<Values> \"20\" </Values>\n</TKE_User_Index>\n"},
    {"user value", "'v' i-5", filled<TK_User_Value>([](auto& h) { h.value = -5; })},
    {"camera", "'>' 01 1.0 2.0 3.0 4.0 5.0 6.0 7.0 8.0 9.0 10.0 11.0",
        filled<TK_Camera>(
            [](auto& h) {
                h.projection = 1;
                count_up(h.settings);
            },
            '>')},
    {"view", "'}' 9D 1.0 2.0 3.0 4.0 5.0 6.0 7.0 8.0 9.0 10.0 11.0 12.0 13.0 14.0 07 'default'",
        filled<TK_Camera>(
            [](auto& h) {
                h.projection = 0x9D;
                count_up(h.settings);
                h.oblique_y = 12;
                h.oblique_x = 13;
                h.near_limit = 14;
                ASSERT_TRUE(h.set_default_name());
            },
            '}'),
        "<TKE_View>\n<Projection> \"0xFFFFFF9D\" </Projection>\n<Setting> \"1 2 3 4 5 6 7 8 9 10 11\" </Setting>\n"
        "<Camera_Oblique_Y> \"12.000000\" </Camera_Oblique_Y>\n<Camera_Oblique_X> \"13.000000\" </Camera_Oblique_X>\n"
        "<Camera_Near_Limit> \"14.000000\" </Camera_Near_Limit>\n<Length> \"7\" </Length>\n<Name> \"default\" </Name>\n"
        "</TKE_View>\n"},
    {"window", "'W' -1.0 1.0 -1.0 1.0", filled<TK_Window>([](auto& h) {
         h.window[0] = h.window[2] = -1;
         h.window[1] = h.window[3] = 1;
     })},
    {"callback", "07 s4 'draw'", filled<TK_Callback>([](auto& h) { ASSERT_TRUE(h.name.assign("draw")); }),
        "<TKE_Callback>\n<Length> \"4\" </Length>\n<String> \"draw\" </String>\n</TKE_Callback>\n"},
});
