#include "qvx/q3dtk/OpcodeNames.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstring>

namespace q3dtk {

namespace {

// Logs and text streams contain these names, so misspelt ones must stay as they are.
constexpr struct {
    unsigned char opcode;
    const char* name;
} known_names[] = {
    {0x00, "Termination"},
    {0x01, "Pause"},
    {0x07, "Callback"},
    {0x08, "Color_By_Index"},
    {0x09, "Color_By_Index_16"},
    {0x0A, "Color_By_FIndex"},
    {0x0B, "Color_By_Value"},
    {0x0C, "Color_Map"},
    {0x0D, "Edge_Pattern"},
    {0x0E, "Edge_Weight"},
    {0x0F, "[Rsrv:Complex_Clip]"},
    {0x10, "PolyPolyline"},
    {0x12, "External_Reference"},
    {0x14, "Thumbnail"},
    {0x15, "URL"},
    {0x16, "Unicode_Options"},
    {0x18, "XML"},
    {0x19, "LOD"},
    {0x1A, "Sphere"},
    {0x20, "Text_Spacing"},
    {0x21, "Selectability"},
    {0x22, "Color"},
    {0x23, "Window_Frame"},
    {0x24, "Texture_Matrix"},
    {0x25, "Modelling_Matrix"},
    {0x26, "Repeat_Object"},
    {0x28, "Open_Segment"},
    {0x29, "Close_Segment"},
    {0x2A, "Text_Alignment"},
    {0x2B, "Marker_Size"},
    {0x2C, "<Streaming_Mode>"},
    {0x2D, "Line_Pattern"},
    {0x2E, "Local_Light"},
    {0x2F, "Cutting_Plane"},
    {0x30, "Priority"},
    {0x39, "Close_GeoAttributes"},
    {0x3A, "Geometry_Attibutes"},
    {0x3B, "Comment"},
    {0x3C, "Include_Segment"},
    {0x3D, "Line_Weight"},
    {0x3E, "Camera"},
    {0x3F, "Conditional"},
    {0x40, "Marker_Symbol"},
    {0x41, "NURBS_Surface"},
    {0x42, "Bounding_Info"},
    {0x43, "Circle"},
    {0x44, "Dictionary"},
    {0x45, "Ellipse"},
    {0x46, "Text_Font"},
    {0x47, "Polygon"},
    {0x48, "Heuristics"},
    {0x49, "File_Info"},
    {0x4A, "Line_Style"},
    {0x4B, "Renumber_Key_Global"},
    {0x4C, "Polyline"},
    {0x4D, "Mesh"},
    {0x4E, "NURBS_Curve"},
    {0x4F, "Clip_Region"},
    {0x50, "Face_Pattern"},
    {0x51, "PolyCylinder"},
    {0x52, "Rendering_Options"},
    {0x53, "Shell"},
    {0x54, "Text"},
    {0x55, "User_Options"},
    {0x56, "Visibility"},
    {0x57, "Window"},
    {0x58, "Marker"},
    {0x59, "Cylinder"},
    {0x5A, "Start_Compression"},
    {0x5B, "Start_User_Data"},
    {0x5C, "Circular_Chord"},
    {0x5D, "Stop_User_Data"},
    {0x5E, "Spot_Light"},
    {0x5F, "Dictionary_Locater"},
    {0x60, "Infinite_Line"},
    {0x61, "Area_Light"},
    {0x62, "Bounding"},
    {0x63, "Circular_Arc"},
    {0x64, "Distant_Light"},
    {0x65, "Elliptical_Arc"},
    {0x66, "Font"},
    {0x67, "Grid"},
    {0x68, "Handedness"},
    {0x69, "Image"},
    {0x6A, "Glyph Definition"},
    {0x6B, "Renumber_Key_Local"},
    {0x6C, "Line"},
    {0x6E, "User_Index"},
    {0x6F, "Clip_Rectangle"},
    {0x70, "Window_Pattern"},
    {0x71, "Tag"},
    {0x72, "Reference"},
    {0x73, "Reopen_Segment"},
    {0x74, "Texture"},
    {0x76, "User_Value"},
    {0x77, "Circular_Wedge"},
    {0x78, "Text_With_Encoding"},
    {0x7A, "Stop_Compression"},
    {0x7B, "Style_Segment"},
    {0x7C, "Text_Path"},
    {0x7D, "View"},
    {0x7E, "Color_RGB"},
    {0x7F, "Delete_Object"},
    {0xE0, "Q3D_Image"},
    {0xFE, "[Pseudo-Handler]"},
    {0xFF, "<Extended>"},
};

// Makes a name from the code of an opcode that has none.
void make_placeholder(char* to, std::size_t size, int opcode)
{
    if (std::strchr("'12345678muy", opcode) && opcode)
        std::snprintf(to, size, "-- %c --", opcode);
    else if (opcode >= 0xA0 && opcode <= 0xEF)
        std::snprintf(to, size, "-< 0x%02X >-", opcode);
    else
        std::snprintf(to, size, opcode == 0x11 ? "-- 0x0%02X --" : "-- 0x%02X --", opcode);
}

struct Names {
    char names[256][21];

    Names()
    {
        for (int i = 0; i < 256; ++i)
            make_placeholder(names[i], sizeof names[i], i);
        for (const auto& known : known_names)
            std::snprintf(names[known.opcode], sizeof names[0], "%s", known.name);
    }
};

const Names& all()
{
    static const Names names;
    return names;
}

char lower(char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; }

}

const char* opcode_name(unsigned char opcode) { return all().names[opcode]; }

int find_opcode(std::string_view name)
{
    for (int i = 0; i < 256; ++i)
        if (equals_ignoring_case(name, opcode_name(static_cast<unsigned char>(i)))) return i;
    return -1;
}

bool equals_ignoring_case(std::string_view a, std::string_view b) { return std::ranges::equal(a, b, {}, lower, lower); }

OpcodeText::OpcodeText(unsigned char opcode)
{
    char code[] = "(x)";
    if (opcode >= 0x20 && opcode <= 0x7E)
        code[1] = char(opcode);
    else
        code[0] = '\0';
    std::snprintf(text, sizeof text, "0x%02X %-3s    %-20s", opcode, code, opcode_name(opcode));
}

}
