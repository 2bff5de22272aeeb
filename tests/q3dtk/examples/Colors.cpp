#include "../Examples.h"

#include <gtest/gtest.h>

#include "qvx/q3dtk/Colors.h"

using namespace q3dtk;

static const std::string long_name(300, 'n');
static const std::string long_name_bytes = "'\"' 01 01 FF i300 '" + long_name + "'";

static void set_rgb(float (&rgb)[3], float r, float g, float b)
{
    rgb[0] = r;
    rgb[1] = g;
    rgb[2] = b;
}

static const Examples colors({
    {"colour", "'\"' 01 01 00 FF 00 7F", filled<TK_Color>([](auto& h) {
         h.mask = Geometry::face;
         h.channels = h.has_diffuse;
         set_rgb(h.diffuse.rgb, 1, 0, 0.498f);
     }),
        "<TKE_Color>\n<Mask> \"0x00000001\" </Mask>\n<Channels> \"0x00000001\" </Channels>\n<Length> \"0\" </Length>\n"
        "<Diffuse_RGB> \"1 0 0.498\" </Diffuse_RGB>\n</TKE_Color>\n"},
    {"colour with every channel", "'\"' 81 80 00 FF 03 01 'd' 00 FF FF FF 01 'm' 01 't' 01 'e' 0.5 2.0 03 'env' 01 'b'",
        filled<TK_Color>([](auto& h) {
            h.mask = Geometry::face | Geometry::extended | Geometry::extended_twice;
            ASSERT_TRUE(h.set_diffuse_name("d") && h.set_mirror_name("m") && h.set_transmission_name("t"));
            ASSERT_TRUE(h.set_emission_name("e") && h.set_environment_name("env") && h.set_bump_name("b"));
            h.channels |= h.has_specular | h.has_gloss | h.has_index | h.extended;
            set_rgb(h.specular.rgb, 1, 1, 1);
            h.gloss = 0.5f;
            h.index = 2;
        }),
        "<TKE_Color>\n<Mask> \"0x00000081\" </Mask>\n<Extended_Mask> \"0x00000080\" </Extended_Mask>\n"
        "<Extended_Colors> \"0x00000000\" </Extended_Colors>\n<Channels> \"0x000000FF\" </Channels>\n"
        "<Channels_Extended> \"0x00000003\" </Channels_Extended>\n<Length> \"1\" </Length>\n"
        "<Diffuse_Name> \"d\" </Diffuse_Name>\n<Length> \"0\" </Length>\n<Specular_RGB> \"1 1 1\" </Specular_RGB>\n"
        "<Length> \"1\" </Length>\n<Mirror_Name> \"m\" </Mirror_Name>\n<Length> \"1\" </Length>\n"
        "<Transmission_Name> \"t\" </Transmission_Name>\n<Length> \"1\" </Length>\n"
        "<Emission_Name> \"e\" </Emission_Name>\n<Gloss> \"0.500000\" </Gloss>\n<Index> \"2.000000\" </Index>\n"
        "<Length> \"3\" </Length>\n<Environment> \"env\" </Environment>\n<Length> \"1\" </Length>\n"
        "<Bump> \"b\" </Bump>\n</TKE_Color>\n"},
    {"colour with a long name", long_name_bytes.c_str(), filled<TK_Color>([](auto& h) {
         h.mask = Geometry::face;
         ASSERT_TRUE(h.set_diffuse_name(long_name.c_str()));
     })},
    {"RGB colour", "'~' 80 01 FF FF 00", filled<TK_Color_RGB>([](auto& h) {
         h.mask = 0x180;
         set_rgb(h.rgb, 1, 1, 0);
     }),
        "<TKE_Color_RGB>\n<Mask> \"0x00000080\" </Mask>\n<Mask> \"0x00000001\" </Mask>\n<RGB> \"1 1 0\" </RGB>\n"
        "</TKE_Color_RGB>\n"},
    {"colour of the highest kind", "'~' 80 80 80 01 00 00 00",
        filled<TK_Color_RGB>([](auto& h) { h.mask = Geometry::text_contrast; })},
    {"colour of simple reflections", "'~' 80 80 20 00 00 00",
        filled<TK_Color_RGB>([](auto& h) { h.set_geometry(Geometry::simple_reflection); })},
    {"colour by value", "0B 02 01 0.25 0.5 1.0", filled<TK_Color_By_Value>([](auto& h) {
         h.mask = Geometry::edge;
         h.space = 1;
         set_rgb(h.value, 0.25f, 0.5f, 1);
     }),
        "<TKE_Color_By_Value>\n<Mask> \"0x00000002\" </Mask>\n<Space> \"1\" </Space>\n<Value> \"0.25 0.5 1\" </Value>\n"
        "</TKE_Color_By_Value>\n"},
    {"colour by a small index", "08 04 2C",
        filled<TK_Color_By_Index>(
            [](auto& h) {
                h.mask = Geometry::line;
                h.index = 300; // only the low byte is written
            },
            0x08),
        "<TKE_Color_By_Index>\n<Mask> \"0x00000004\" </Mask>\n<Index> \"300\" </Index>\n</TKE_Color_By_Index>\n"},
    {"colour by index", "09 04 s300",
        filled<TK_Color_By_Index>(
            [](auto& h) {
                h.mask = Geometry::line;
                h.index = 300;
            },
            0x09),
        "<TKE_Color_By_Index_16>\n<Mask> \"0x00000004\" </Mask>\n<Index> \"300\" </Index>\n</TKE_Color_By_Index_16>\n"},
    {"colour between two indices", "0A 04 1.5", filled<TK_Color_By_FIndex>([](auto& h) {
         h.mask = Geometry::line;
         h.index = 1.5f;
     }),
        "<TKE_Color_By_FIndex>\n<Mask> \"0x00000004\" </Mask>\n<Index> \"1.500000\" </Index>\n"
        "</TKE_Color_By_FIndex>\n"},
    {"colour map", "0C 00 i2 FF 00 00 00 FF 00", filled<TK_Color_Map>([](auto& h) {
         h.length = 2;
         h.values[0][0] = h.values[1][1] = 1;
     }),
        "<TKE_Color_Map>\n<Format> \"0\" </Format>\n<Length> \"2\" </Length>\n<Values> \"1 0 0 0 1 0\" </Values>\n"
        "</TKE_Color_Map>\n"},
});
