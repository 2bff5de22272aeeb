#include "../Examples.h"

#include <gtest/gtest.h>

#include "qvx/q3dtk/Images.h"

static void fill(TK_Image& h, std::uint8_t format, int width, int height, std::string_view pixels)
{
    h.format = format;
    h.width = width;
    h.height = height;
    ASSERT_TRUE(h.pixels.assign(pixels));
}

static const Examples images({
    {"image", "'i' 1.0 2.0 3.0 02 i2 i1 00 'abcdef'", filled<TK_Image>([](auto& h) {
         fill(h, TK_Image::rgb, 2, 1, "abcdef");
         h.position[0] = 1;
         h.position[1] = 2;
         h.position[2] = 3;
     }),
        "<TKE_Image>\n<Position> \"1 2 3\" </Position>\n<Format_Options> \"0x00000002\" </Format_Options>\n"
        "<Size> \"2 1\" </Size>\n<Compression> \"0\" </Compression>\n<Data> \"61 62 63 64 65 66\" </Data>\n"
        "</TKE_Image>\n"},
    {"named image with an explicit size", "'i' 0.0 0.0 0.0 90 04 'wood' i1 i1 00 05 0.5 2.0 01 02",
        filled<TK_Image>([](auto& h) {
            fill(h, TK_Image::gray, 1, 1, "\5");
            ASSERT_TRUE(h.name.assign("wood"));
            h.options = TK_Image::has_explicit_size;
            h.explicit_size[0] = 0.5f;
            h.explicit_size[1] = 2;
            h.explicit_units[0] = 1;
            h.explicit_units[1] = 2;
        }),
        "<TKE_Image>\n<Position> \"0 0 0\" </Position>\n<Format_Options> \"0x00000090\" </Format_Options>\n"
        "<Name_Length> \"4\" </Name_Length>\n<Name> \"wood\" </Name>\n<Size> \"1 1\" </Size>\n"
        "<Compression> \"0\" </Compression>\n<Data> \"05\" </Data>\n<Explicit_Size> \"0.5 2\" </Explicit_Size>\n"
        "<Explicit_Units> \"01 02\" </Explicit_Units>\n</TKE_Image>\n"},
    // Two runs of 131 and 125 equal pixels.
    {"image in runs", "'i' 0.0 0.0 0.0 00 i16 i16 01 i4 80 07 86 07", filled<TK_Image>([](auto& h) {
         fill(h, TK_Image::gray, 16, 16, std::string(256, 7));
         h.compression = TK_Image::runs;
     }),
        "<TKE_Image>\n<Position> \"0 0 0\" </Position>\n<Format_Options> \"0x00000000\" </Format_Options>\n"
        "<Size> \"16 16\" </Size>\n<Compression> \"1\" </Compression>\n"
        "<Reference_Length_Or_Used_Work_Area> \"4\" </Reference_Length_Or_Used_Work_Area>\n"
        "<Data> \"80 07 86 07\" </Data>\n</TKE_Image>\n"},
    {"image by reference", "'i' 0.0 0.0 0.0 03 i640 i480 63 s4 'wood'", filled<TK_Image>([](auto& h) {
         fill(h, TK_Image::rgba, 640, 480, "");
         h.compression = TK_Image::reference;
         ASSERT_TRUE(h.referred.assign("wood"));
     }),
        "<TKE_Image>\n<Position> \"0 0 0\" </Position>\n<Format_Options> \"0x00000003\" </Format_Options>\n"
        "<Size> \"640 480\" </Size>\n<Compression> \"99\" </Compression>\n"
        "<Reference_Length_Or_Used_Work_Area> \"4\" </Reference_Length_Or_Used_Work_Area>\n<Data> \"wood\" </Data>\n"
        "</TKE_Image>\n"},
    {"thumbnail", "14 01 02 01 'abcdefgh'", filled<TK_Thumbnail>([](auto& h) {
         h.format = h.rgba;
         h.width = 2;
         h.height = 1;
         ASSERT_TRUE(h.pixels.assign("abcdefgh"));
     }),
        "<TKE_Thumbnail>\n<Format> \"1\" </Format>\n<Size> \"02 01\" </Size>\n"
        "<ThumbNail_Bytes_Per_Pixel> \"abcdefgh\" </ThumbNail_Bytes_Per_Pixel>\n</TKE_Thumbnail>\n"},
});
