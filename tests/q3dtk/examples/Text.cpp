#include "../Examples.h"

#include <gtest/gtest.h>

#include "qvx/q3dtk/Text.h"

static const std::string long_text(300, 't');
static const std::string long_text_bytes = "'T' 0.0 0.0 0.0 FE s300 '" + long_text + "' 00";

static const Examples texts({
    {"text", "'T' 1.0 2.0 3.0 02 'ab' 00",
        filled<TK_Text>(
            [](auto& h) {
                h.position[0] = 1;
                h.position[1] = 2;
                h.position[2] = 3;
                ASSERT_TRUE(h.string.assign("ab"));
            },
            'T'),
        "<TKE_Text>\n<Position> \"1 2 3\" </Position>\n<Length> \"2\" </Length>\n<String> \"ab\" </String>\n"
        "<Options> \"0x00000000\" </Options>\n</TKE_Text>\n"},
    {"long text", long_text_bytes.c_str(),
        filled<TK_Text>([](auto& h) { ASSERT_TRUE(h.string.assign(long_text)); }, 'T')},
    {"text in UTF-16", "'x' 0.0 0.0 0.0 05 06 'a' 00 'b' 00 00 00 00",
        filled<TK_Text>([](auto& h) { ASSERT_TRUE(h.set_string(u"ab")); }, 'x'),
        "<TKE_Text_With_Encoding>\n<Position> \"0 0 0\" </Position>\n<Encoding> \"5\" </Encoding>\n"
        "<Length> \"6\" </Length>\n<String> \"97 98 0\" </String>\n<Options> \"0x00000000\" </Options>\n"
        "</TKE_Text_With_Encoding>\n"},
    // This opcode does not store the encoding, so the text is written as bytes.
    {"text in UTF-16 without saying so", "'T' 0.0 0.0 0.0 03 'a' 00 'b' 00",
        filled<TK_Text>(
            [](auto& h) {
                h.encoding = TK_Text::utf16;
                ASSERT_TRUE(h.string.assign({"a\0b", 3}));
            },
            'T')},
    // The last byte is an incomplete character. It is included in the length, but not written.
    {"text in UTF-32", "'x' 0.0 0.0 0.0 06 05 'a' 00 00 00 00",
        filled<TK_Text>(
            [](auto& h) {
                h.encoding = TK_Text::utf32;
                ASSERT_TRUE(h.string.assign({"a\0\0\0", 5}));
            },
            'x')},
    {"text with a region and attributes",
        "'T' 0.0 0.0 0.0 01 'a' 03 07 02 1.0 2.0 3.0 4.0 5.0 6.0 i2 s231 i2 'no' 1.0 05 2.0 06 3.0 4.0 5.0 s128 9.0",
        filled<TK_Text>(
            [](auto& h) {
                ASSERT_TRUE(h.string.assign("a"));
                h.options = TK_Text::has_region | TK_Text::has_attributes;
                h.region_options = 7;
                h.region_count = 2;
                for (int i = 0; i < 6; ++i)
                    h.region[i / 3][i % 3] = float(i + 1);
                h.attributes.resize(2);
                auto& a = h.attributes[0];
                a.mask = 0xE7;
                ASSERT_TRUE(a.name.assign("no"));
                a.size = 1;
                a.size_units = 5;
                a.vertical_offset = 2;
                a.vertical_offset_units = 6;
                a.slant = 3;
                a.rotation = 4;
                a.width_scale = 5;
                h.attributes[1].mask = 0x80;
                h.attributes[1].rotation = 9;
            },
            'T'),
        "<TKE_Text>\n<Position> \"0 0 0\" </Position>\n<Length> \"1\" </Length>\n<String> \"a\" </String>\n"
        "<Options> \"0x00000003\" </Options>\n<Region_Options> \"7\" </Region_Options>\n"
        "<Region_Count> \"2\" </Region_Count>\n<Region> \"1 2 3 4 5 6\" </Region>\n<Count> \"2\" </Count>\n"
        "<Mask> \"231\" </Mask>\n<Len> \"2\" </Len>\n<Name> \"no\" </Name>\n<Size> \"1.000000\" </Size>\n"
        "<Size_units> \"5\" </Size_units>\n<Vertical_Offset> \"2.000000\" </Vertical_Offset>\n"
        "<Vertical_Offset_Unit> \"6\" </Vertical_Offset_Unit>\n<Slant> \"3.000000\" </Slant>\n"
        "<Rotation> \"4.000000\" </Rotation>\n<Width_Scale> \"5.000000\" </Width_Scale>\n<Mask> \"128\" </Mask>\n"
        "<Rotation> \"9.000000\" </Rotation>\n</TKE_Text>\n"},
    {"font", "'f' 00 02 'Ab' 01 00 i3 01 02 03", filled<TK_Font>([](auto& h) {
         h.encoding = 1;
         ASSERT_TRUE(h.name.assign("Ab") && h.data.assign("\1\2\3"));
     })},
    {"font in UTF-32", "'f' 00 02 'Ab' 06 01 'l' i0", filled<TK_Font>([](auto& h) {
         h.encoding = TK_Text::utf32;
         ASSERT_TRUE(h.name.assign("Ab") && h.lookup.assign("l"));
     }),
        "<TKE_Font>\n<Type> \"0x00000000\" </Type>\n<Name_Length> \"2\" </Name_Length>\n<Name> \"Ab\" </Name>\n"
        "<Encoding> \"6\" </Encoding>\n<LookUp_Length> \"1\" </LookUp_Length>\n<LookUp> \"l\" </LookUp>\n"
        "<Length> \"0\" </Length>\n</TKE_Font>\n"},
    {"text font", "'F' 03 03 02 'Ab' 12.0 04", filled<TK_Text_Font>([](auto& h) {
         h.mask = h.value = TK_Text_Font::has_names | TK_Text_Font::has_size;
         ASSERT_TRUE(h.set_names("Ab"));
         h.size = 12;
         h.size_units = 4;
     })},
    {"text font with everything",
        "'F' FF FF 83 83 71 00 71 00 02 'Ab' 1.0 01 2.0 02 03 4.0 5.0 6.0 7.0 07 8.0 9.0 09 0A F2 10.0 0B 31 11.0 0C",
        filled<TK_Text_Font>([](auto& h) {
            h.mask = h.value = 0x7183FF;
            ASSERT_TRUE(h.set_names("Ab"));
            h.size = h.size_units = 1;
            h.size_tolerance = h.size_tolerance_units = 2;
            h.transforms = 3;
            h.rotation = 4;
            h.slant = 5;
            h.width_scale = 6;
            h.extra_space = h.extra_space_units = 7;
            h.line_spacing = 8;
            h.greeking_limit = h.greeking_units = 9;
            h.greeking_mode = 10;
            h.renderers[0] = 2;
            h.renderer_cutoff = 10;
            h.renderer_cutoff_units = 11;
            h.preferences[0] = 1;
            h.preferences[1] = 3;
            h.preference_cutoff = 11;
            h.preference_cutoff_units = 12;
        }),
        "<TKE_Text_Font>\n<Mask> \"0x000000FF\" </Mask>\n<Value> \"0x000000FF\" </Value>\n"
        "<Extended_Mask> \"0x00000083\" </Extended_Mask>\n<Extended_Value> \"131\" </Extended_Value>\n"
        "<Font_Extended2> \"113\" </Font_Extended2>\n<Font_Extended2> \"113\" </Font_Extended2>\n"
        "<Name_Length> \"2\" </Name_Length>\n<Font_Name> \"Ab\" </Font_Name>\n<Font_Size> \"1.000000\" </Font_Size>\n"
        "<Size_Units> \"1\" </Size_Units>\n<Font_Size_Tolerence> \"2.000000\" </Font_Size_Tolerence>\n"
        "<Font_Size_Tolerence> \"2\" </Font_Size_Tolerence>\n<Font_Transforms> \"3\" </Font_Transforms>\n"
        "<Font_Rotation> \"4.000000\" </Font_Rotation>\n<Font_Slant> \"5.000000\" </Font_Slant>\n"
        "<Font_Width_Scale> \"6.000000\" </Font_Width_Scale>\n<Font_Extra_Space> \"7.000000\" </Font_Extra_Space>\n"
        "<Font_Extra_Space_Units> \"7\" </Font_Extra_Space_Units>\n"
        "<Font_Line_Spacing> \"8.000000\" </Font_Line_Spacing>\n<Greeking_Limit> \"9.000000\" </Greeking_Limit>\n"
        "<Greeking_Units> \"9\" </Greeking_Units>\n<Greeking_Mode> \"10\" </Greeking_Mode>\n"
        "<Font_Renderer> \"242\" </Font_Renderer>\n<Font_Renderer_Cutoff> \"10.000000\" </Font_Renderer_Cutoff>\n"
        "<Font_Renderer_Cutoff_Units> \"11\" </Font_Renderer_Cutoff_Units>\n"
        "<Font_Preferences> \"49\" </Font_Preferences>\n"
        "<Font_Preferences_Cutoff> \"11.000000\" </Font_Preferences_Cutoff>\n"
        "<Font_Preferences_Cutoff> \"12\" </Font_Preferences_Cutoff>\n</TKE_Text_Font>\n"},
});
