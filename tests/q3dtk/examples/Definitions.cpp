#include "../Examples.h"

#include <gtest/gtest.h>

#include "qvx/q3dtk/Definitions.h"

static const Examples definitions({
    {"texture", "'t' 01 'n' 01 'i' s2 05", filled<TK_Texture>([](auto& h) {
         ASSERT_TRUE(h.name.assign("n") && h.image.assign("i"));
         h.flags = TK_Texture::has_tiling;
         h.tiling = 5;
     })},
    {"texture with everything", "'t' 01 'n' 01 'i' s-28673 s7 01 02 03 07 05 06 07 08 09 0A 0.5 1.0 01 't' 0B 0C",
        filled<TK_Texture>([](auto& h) {
            ASSERT_TRUE(h.name.assign("n") && h.image.assign("i") && h.transform.assign("t"));
            h.flags = 0x78FFF;
            h.param_source = 1;
            h.tiling = 2;
            h.interpolation = 3;
            h.decimation = 7;
            h.red_mapping = 5;
            h.green_mapping = 6;
            h.blue_mapping = 7;
            h.alpha_mapping = 8;
            h.parameter_function = 9;
            h.layout = 10;
            h.value_scale[0] = 0.5f;
            h.value_scale[1] = 1;
            h.apply_mode = 11;
            h.param_offset = 12;
        }),
        "<TKE_Texture>\n<Name_Length> \"1\" </Name_Length>\n<Name> \"n\" </Name>\n"
        "<Image_Length> \"1\" </Image_Length>\n<Image> \"i\" </Image>\n<Flags> \"0x00008FFF\" </Flags>\n"
        "<Texture_Extended> \"7\" </Texture_Extended>\n<Texture_Param_Source> \"1\" </Texture_Param_Source>\n"
        "<Texture_Tiling> \"2\" </Texture_Tiling>\n<Texture_Interpolation> \"3\" </Texture_Interpolation>\n"
        "<Texture_Decimation> \"7\" </Texture_Decimation>\n<Texture_Red_Mapping> \"5\" </Texture_Red_Mapping>\n"
        "<Texture_Green_Mapping> \"6\" </Texture_Green_Mapping>\n<Texture_Blue_Mapping> \"7\" </Texture_Blue_Mapping>\n"
        "<Texture_Alpha_Mapping> \"8\" </Texture_Alpha_Mapping>\n"
        "<Texture_Parameter_Function> \"9\" </Texture_Parameter_Function>\n<Texture_Layout> \"10\" </Texture_Layout>\n"
        "<Texture_Value_Scale> \"0.5 1\" </Texture_Value_Scale>\n<Length> \"1\" </Length>\n"
        "<Texture_Transform> \"t\" </Texture_Transform>\n<Apply_Mode> \"11\" </Apply_Mode>\n"
        "<Texture_Param_Offset> \"12\" </Texture_Param_Offset>\n</TKE_Texture>\n"},
    {"texture before version 1410", "'t' 01 'n' 01 'i' s8 03", filled<TK_Texture>([](auto& h) {
         ASSERT_TRUE(h.name.assign("n") && h.image.assign("i"));
         h.flags = TK_Texture::has_decimation;
         h.decimation = 7;
     }),
        nullptr, 1409},
    {"glyph definition", "'j' 01 'g' s3 01 02 03",
        filled<TK_Glyph_Definition>([](auto& h) { ASSERT_TRUE(h.name.assign("g") && h.data.assign("\1\2\3")); }),
        "<TKE_Glyph Definition>\n<Name_Length> \"1\" </Name_Length>\n<Name> \"g\" </Name>\n<Size> \"3\" </Size>\n"
        "<Data> \"\1\2\3\" </Data>\n</TKE_Glyph Definition>\n"},
    {"line style", "'J' 04 'dash' s3 '2,1'",
        filled<TK_Line_Style>([](auto& h) { ASSERT_TRUE(h.set_name("dash") && h.definition.assign("2,1")); }),
        "<TKE_Line_Style>\n<Name_Length> \"4\" </Name_Length>\n<Name> \"dash\" </Name>\n"
        "<Definition_Length> \"3\" </Definition_Length>\n<Definition> \"2,1\" </Definition>\n</TKE_Line_Style>\n"},
    {"image reference", "E0 04 'wood' i640 i480 18", filled<Q3D_Image>([](auto& h) {
         ASSERT_TRUE(h.set_name("wood"));
         h.width = 640;
         h.height = 480;
         h.bits_per_pixel = 24;
     }),
        "<TKE_Q3D_Image>\n<Name_Length> \"4\" </Name_Length>\n<Name> \"wood\" </Name>\n<Width> \"640\" </Width>\n"
        "<Height> \"480\" </Height>\n<Bits_Per_Pixel> \"24\" </Bits_Per_Pixel>\n</TKE_Q3D_Image>\n"},
    {"image reference without a name", "E0 00 i1 i1 08", filled<Q3D_Image>([](auto& h) {
         h.width = h.height = 1;
         h.bits_per_pixel = 8;
     }),
        "<TKE_Q3D_Image>\n<Width> \"1\" </Width>\n<Height> \"1\" </Height>\n<Bits_Per_Pixel> \"8\" </Bits_Per_Pixel>\n"
        "</TKE_Q3D_Image>\n"},
});
