#include "../Examples.h"

#include <gtest/gtest.h>

#include "qvx/q3dtk/Geometry.h"
#include "qvx/q3dtk/Mesh.h"
#include "qvx/q3dtk/Shell.h"

using namespace q3dtk;

static void square(TK_Shell& shell)
{
    const float points[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0};
    const std::int32_t faces[] = {3, 0, 1, 2, 3, 0, 2, 3};
    ASSERT_EQ(shell.set_points(4, points), TK_Ok);
    ASSERT_EQ(shell.set_faces(8, faces), TK_Ok);
}

static void list(ElementValues& values, std::vector<std::size_t> elements)
{
    for (const std::size_t element : elements)
        values.is_set[element] = 1;
}

static std::unique_ptr<BBaseOpcodeHandler> line()
{
    auto line = std::make_unique<TK_Line>();
    line->points[3] = 1;
    return line;
}

static const Examples shells({
    {"shell", "'S' 10 00 i4 0.0 0.0 0.0 1.0 0.0 0.0 1.0 1.0 0.0 0.0 1.0 0.0 01 i9 08 03 00 01 02 03 00 02 03",
        filled<TK_Shell>(square),
        "<TKE_Shell>\n<SubOptions> \"0x00000010\" </SubOptions>\n<LOD_Level> \"0\" </LOD_Level>\n<Points>\n"
        "<Point_Count> \"4\" </Point_Count>\n<Coordinates> \"0 0 0 1 0 0 1 1 0 0 1 0\" </Coordinates>\n</Points>\n"
        "<Faces>\n<Compression_Scheme> \"1\" </Compression_Scheme>\n<Face_List_Length> \"8\" </Face_List_Length>\n"
        "<Face_List> \"3 0 1 2 3 0 2 3\" </Face_List>\n</Faces>\n</TKE_Shell>\n"},
    {"empty shell", "'S' 10 00 i0 01 i1 08", filled<TK_Shell>([](auto&) {})},
    {"shell with compressed points and a hole",
        "'S' 91 04 00 02 01 i4 0.0 0.0 0.0 1.0 1.0 0.0 08 i12 00 00 00 FF 00 00 FF FF 00 00 FF 00 "
        "01 i10 08 04 00 01 02 03 FD 00 01 02",
        filled<TK_Shell>([](auto& h) {
            square(h);
            const std::int32_t faces[] = {4, 0, 1, 2, 3, -3, 0, 1, 2};
            ASSERT_EQ(h.set_faces(9, faces), TK_Ok);
            ASSERT_EQ(h.face_count(), 1);
            h.suboptions = h.compressed_points;
            h.lod_level = 2;
        })},
    {"strip and fan",
        "'S' 94 04 00 00 i4 0.0 0.0 0.0 1.0 0.0 0.0 1.0 1.0 0.0 0.0 1.0 0.0 01 i11 08 04 00 01 03 02 FC 00 01 02 03",
        filled<TK_Shell>([](auto& h) {
            h.suboptions = h.triangle_strips;
            square(h);
            const std::int32_t faces[] = {4, 0, 1, 3, 2, -4, 0, 1, 2, 3};
            ASSERT_EQ(h.set_faces(10, faces), TK_Ok);
            ASSERT_EQ(h.face_count(), 4);
        })},
    {"box of a shell", "'S' 30 01 1.0 2.0 3.0 4.0 5.0 6.0", filled<TK_Shell>([](auto& h) {
         h.suboptions = h.bounding_only;
         h.lod_level = 1;
         for (int i = 0; i < 6; ++i)
             h.bounding[i] = float(i + 1);
     }),
        "<TKE_Shell>\n<SubOptions> \"0x00000030\" </SubOptions>\n<LOD_Level> \"1\" </LOD_Level>\n"
        "<Bounding_Box> \"1 2 3 4 5 6\" </Bounding_Box>\n"},
    {"shell whose geometry follows later", "'S' 90 02 00 00",
        filled<TK_Shell>([](auto& h) { h.suboptions2 = h.is_null; })},
    {"collection that follows later", "'S' 90 03 00 00", filled<TK_Shell>([](auto& h) {
         h.suboptions2 = h.is_null | h.is_collection;
         h.collection.push_back(line());
     })},
    {"collection of opcodes", "'S' 90 01 00 00 'l' 0.0 0.0 0.0 1.0 0.0 0.0 'l' 0.0 0.0 0.0 1.0 0.0 0.0 00",
        filled<TK_Shell>([](auto& h) {
            h.suboptions2 = h.is_collection;
            h.collection.push_back(line());
            h.collection.push_back(line());
        })},
    {"attributes of vertices",
        "'S' 18 00 i3 0.0 0.0 0.0 1.0 0.0 0.0 1.0 1.0 0.0 01 i5 08 03 00 01 02 "
        "01 07 05 i4 A8 AB AE BA "                                               // normals: angles 23 and 10 of 31
        "03 01 02 0.0 0.0 1.0 2.0 08 i8 00 FF 00 00 00 00 FF 00 "                // parameters
        "05 01 08 i9 FF 00 00 00 FF 00 00 00 FF "                                // colours
        "08 01 08 01 01 i3 FF FF 00 "                                            // one of them for edges
        "0B 01 0.0 255.0 0.0 0.0 0.0 0.0 08 i4 00 03 01 00 "                     // indices
        "0E 01 5.0 260.0 0.0 0.0 0.0 0.0 08 01 02 i4 00 00 00 00 "               // one of them for edges
        "15 04 01 02 01 18 04 i3 00 01 02 02 FF 03 'dot' 05 1A 04 i1 00 1.5 00", // markers
        filled<TK_Shell>([](auto& h) {
            square(h);
            const std::int32_t faces[] = {3, 0, 1, 2};
            ASSERT_TRUE(h.points.resize(9));
            ASSERT_EQ(h.set_faces(4, faces), TK_Ok);
            const float normals[] = {0, 0.5f, 0.8660254f, 0, 0.5f, 0.8660254f, 0, 0.5f, 0.8660254f};
            const float parameters[] = {0, 0, 1, 0, 0, 2}, colors[] = {1, 0, 0, 0, 1, 0, 0, 0, 1},
                        indices[] = {0, 1, 3};
            h.set_vertex_normals(normals);
            h.set_vertex_parameters(parameters, 2);
            h.set_vertex_face_colors(colors);
            h.set_vertex_edge_colors(nullptr);
            list(h.vertex_edge_colors, {1});
            h.vertex_edge_colors.floats[3] = h.vertex_edge_colors.floats[4] = 1;
            h.set_vertex_face_indices(indices);
            h.set_vertex_edge_indices(nullptr);
            list(h.vertex_edge_indices, {2});
            h.vertex_edge_indices.floats[2] = 5;
            h.set_vertex_marker_visibilities("\1\2\1");
            h.set_vertex_marker_symbols("\2\xFF\5");
            h.vertex_marker_symbols.names.resize(3);
            ASSERT_TRUE(h.vertex_marker_symbols.names[1].assign("dot"));
            h.set_vertex_marker_sizes(nullptr);
            list(h.vertex_marker_sizes, {0});
            h.vertex_marker_sizes.floats[0] = 1.5f;
        }),
        R"(<TKE_Shell>
<SubOptions> "0x00000018" </SubOptions>
<LOD_Level> "0" </LOD_Level>
<Points>
<Point_Count> "3" </Point_Count>
<Coordinates> "0 0 0 1 0 0 1 1 0" </Coordinates>
</Points>
<Faces>
<Compression_Scheme> "1" </Compression_Scheme>
<Face_List_Length> "4" </Face_List_Length>
<Face_List> "3 0 1 2" </Face_List>
</Faces>
<Optional_Opcode> "0x00000001" </Optional_Opcode>
<Vertex_Normals>
<Compression_Scheme> "7" </Compression_Scheme>
<Bits_Per_Sample> "5" </Bits_Per_Sample>
<Vertex_Normal_Count> "3" </Vertex_Normal_Count>
<Vertex_Normals> "0 0.5 0.866025 0 0.5 0.866025 0 0.5 0.866025" </Vertex_Normals>
</Vertex_Normals>
<Optional_Opcode> "0x00000003" </Optional_Opcode>
<Parameters>
<Compression_Scheme> "1" </Compression_Scheme>
<Parameter_Width> "2" </Parameter_Width>
<All_Parameters> "0 0 1 0 0 2" </All_Parameters>
<Bounding_Box> "0 0 1 2" </Bounding_Box>
<Bits_Per_Sample> "8" </Bits_Per_Sample>
</Parameters>
<Optional_Opcode> "0x00000005" </Optional_Opcode>
<Vertex_Color>
<Compression_Scheme> "1" </Compression_Scheme>
<Bits_Per_Sample> "8" </Bits_Per_Sample>
<Point_Count> "3" </Point_Count>
<Vertex_Face_Color> "1 0 0 0 1 0 0 0 1" </Vertex_Face_Color>
</Vertex_Color>
<Optional_Opcode> "0x00000008" </Optional_Opcode>
<Vertex_Marker_Color>
<Compression_Scheme> "1" </Compression_Scheme>
<Bits_Per_Sample> "8" </Bits_Per_Sample>
<Count> "1" </Count>
<Progress> "1" </Progress>
<Vertex_Edge_Color_Count> "1" </Vertex_Edge_Color_Count>
<Vertex_Edge_Color> "1 1 0" </Vertex_Edge_Color>
</Vertex_Marker_Color>
<Optional_Opcode> "0x0000000B" </Optional_Opcode>
<Vertex_Indices>
<Compression_Scheme> "1" </Compression_Scheme>
<Bounding_Box> "0 255 0 0 0 0" </Bounding_Box>
<Bits_Per_Sample> "8" </Bits_Per_Sample>
<Point_Count> "3" </Point_Count>
<Vertex_Face_Index> "0 1 3" </Vertex_Face_Index>
</Vertex_Indices>
<Optional_Opcode> "0x0000000E" </Optional_Opcode>
<Vertex_Indices>
<Compression_Scheme> "1" </Compression_Scheme>
<Bounding_Box> "5 260 0 0 0 0" </Bounding_Box>
<Bits_Per_Sample> "8" </Bits_Per_Sample>
<Count> "1" </Count>
<Progress> "2" </Progress>
<Vertex_Edge_Index_Count> "1" </Vertex_Edge_Index_Count>
<Vertex_Edge_Index> "5" </Vertex_Edge_Index>
</Vertex_Indices>
<Optional_Opcode> "0x00000015" </Optional_Opcode>
<Vertex_Marker_Visibilities>
<Compression_Scheme> "4" </Compression_Scheme>
<Visibilities> ")"
        "\1\2\1"
        R"(" </Visibilities>
</Vertex_Marker_Visibilities>
<Optional_Opcode> "0x00000018" </Optional_Opcode>
<Vertex_Marker_Symbols>
<Compression_Scheme> "4" </Compression_Scheme>
<Symbol_Count> "3" </Symbol_Count>
<Progress> "0" </Progress>
<Progress> "1" </Progress>
<Progress> "2" </Progress>
<Symbols> "2" </Symbols>
<Symbols> "255" </Symbols>
<String_Length> "3" </String_Length>
<Symbol_Strings> "dot" </Symbol_Strings>
<Symbols> "5" </Symbols>
</Vertex_Marker_Symbols>
<Optional_Opcode> "0x0000001A" </Optional_Opcode>
<Vertex_Marker_Sizes>
<Compression_Scheme> "4" </Compression_Scheme>
<Size_Count> "1" </Size_Count>
<Progress> "0" </Progress>
<Sizes> "1.500000" </Sizes>
</Vertex_Marker_Sizes>
<Optional_Opcode> "0x00000000" </Optional_Opcode>
</TKE_Shell>
)"},
    {"attributes of faces and edges",
        "'S' 18 00 i4 0.0 0.0 0.0 1.0 0.0 0.0 1.0 1.0 0.0 0.0 1.0 0.0 01 i9 08 03 00 01 02 03 00 02 03 "
        "22 01 08 01 01 i3 FF 00 FF "                                            // a colour
        "23 01 1.0 256.0 0.0 0.0 0.0 0.0 08 i4 00 00 01 00 "                     // indices
        "33 09 02 01 01 27 04 01 02 2A 04 i1 01 07 "                             // regions, visibilities, a pattern
        "25 04 0.0 0.0 0.0 3.1415927 "                                           // normals up and down
        "4D 04 01 02 01 01 01 50 04 i5 00 01 02 03 04 01 FF 04 'dash' 02 03 04 " // edges: visibilities, patterns,
        "48 04 i1 04 1.0 0.5 0.0 49 04 1.0 2.0 3.0 4.0 5.0 "                     // a colour, indices,
        "52 04 i2 00 03 1.0 2.0 4C 04 i1 02 0.0 0.0 "                            // weights, a normal
        "63 'l' 0.0 0.0 0.0 1.0 0.0 0.0 00 00",
        filled<TK_Shell>([](auto& h) {
            square(h);
            const float normals[] = {0, 1, 0, 0, -1, 0}, indices[] = {1, 2, 3, 4, 5};
            const std::int32_t regions[] = {0, 1};
            h.set_face_colors(nullptr);
            list(h.face_colors, {1});
            h.face_colors.floats[3] = h.face_colors.floats[5] = 1;
            h.set_face_indices(indices);
            h.set_face_regions(regions);
            h.set_face_visibilities("\1\2");
            h.set_face_patterns(nullptr);
            list(h.face_patterns, {1});
            h.face_patterns.bytes[1] = 7;
            h.set_face_normals(normals);
            h.set_edge_visibilities("\1\2\1\1\1");
            h.set_edge_patterns("\1\xFF\2\3\4");
            h.edge_patterns.names.resize(5);
            ASSERT_TRUE(h.edge_patterns.names[1].assign("dash"));
            h.set_edge_colors(nullptr);
            list(h.edge_colors, {4});
            h.edge_colors.floats[12] = 1;
            h.edge_colors.floats[13] = 0.5f;
            h.set_edge_indices(indices);
            h.set_edge_weights(nullptr);
            list(h.edge_weights, {0, 3});
            h.edge_weights.floats[0] = 1;
            h.edge_weights.floats[3] = 2;
            h.set_edge_normals(nullptr);
            list(h.edge_normals, {2});
            h.edge_normals.floats[7] = 1;
            h.collection.push_back(line());
        }),
        R"(<TKE_Shell>
<SubOptions> "0x00000018" </SubOptions>
<LOD_Level> "0" </LOD_Level>
<Points>
<Point_Count> "4" </Point_Count>
<Coordinates> "0 0 0 1 0 0 1 1 0 0 1 0" </Coordinates>
</Points>
<Faces>
<Compression_Scheme> "1" </Compression_Scheme>
<Face_List_Length> "8" </Face_List_Length>
<Face_List> "3 0 1 2 3 0 2 3" </Face_List>
</Faces>
<Optional_Opcode> "0x00000022" </Optional_Opcode>
<Face_Color>
<Compression_Scheme> "1" </Compression_Scheme>
<Bits_Per_Sample> "8" </Bits_Per_Sample>
<Count> "1" </Count>
<Progress> "1" </Progress>
<Face_Count> "2" </Face_Count>
<Face_Color> "0 0 0 1 0 1" </Face_Color>
</Face_Color>
<Optional_Opcode> "0x00000023" </Optional_Opcode>
<Face_Indices>
<Compression_Scheme> "1" </Compression_Scheme>
<Bounding_Box> "1 256 0 0 0 0" </Bounding_Box>
<Bits_Per_Sample> "8" </Bits_Per_Sample>
<Face_Count> "2" </Face_Count>
<Face_Colors_by_Index> "1 2" </Face_Colors_by_Index>
</Face_Indices>
<Optional_Opcode> "0x00000033" </Optional_Opcode>
<Face_Regions>
<Compression_Scheme> "1" </Compression_Scheme>
<Face_Regions> "0 1" </Face_Regions>
</Face_Regions>
<Optional_Opcode> "0x00000027" </Optional_Opcode>
<Face_Visibilities>
<Compression_Scheme> "4" </Compression_Scheme>
<Visibilities> ")"
        "\1\2"
        R"(" </Visibilities>
</Face_Visibilities>
<Optional_Opcode> "0x0000002A" </Optional_Opcode>
<Face_Patterns>
<Compression_Scheme> "4" </Compression_Scheme>
<Pattern_Count> "1" </Pattern_Count>
<Progress> "1" </Progress>
<Face_Pattern> "7" </Face_Pattern>
</Face_Patterns>
<Optional_Opcode> "0x00000025" </Optional_Opcode>
<Face_Normals>
<Compression_Scheme> "4" </Compression_Scheme>
<Face_Normals> "0 0 0 3.14159" </Face_Normals>
</Face_Normals>
<Optional_Opcode> "0x0000004D" </Optional_Opcode>
<Edge_Visibilities>
<Compression_Scheme> "4" </Compression_Scheme>
<Visibilities> ")"
        "\1\2\1\1\1"
        R"(" </Visibilities>
</Edge_Visibilities>
<Optional_Opcode> "0x00000050" </Optional_Opcode>
<Edge_Patterns>
<Compression_Scheme> "4" </Compression_Scheme>
<PatternCount> "5" </PatternCount>
<Progress> "0" </Progress>
<Progress> "1" </Progress>
<Progress> "2" </Progress>
<Progress> "3" </Progress>
<Progress> "4" </Progress>
<Patterns> "1" </Patterns>
<Patterns> "255" </Patterns>
<String_Length> "4" </String_Length>
<Pattern_Strings> "dash" </Pattern_Strings>
<Patterns> "2" </Patterns>
<Patterns> "3" </Patterns>
<Patterns> "4" </Patterns>
</Edge_Patterns>
<Optional_Opcode> "0x00000048" </Optional_Opcode>
<Face_Color>
<Compression_Scheme> "4" </Compression_Scheme>
<Color_Count> "1" </Color_Count>
<Progress> "4" </Progress>
<Colors> "1 0.5 0" </Colors>
</Face_Color>
<Optional_Opcode> "0x00000049" </Optional_Opcode>
<Edge_Indices>
<Compression_Scheme> "4" </Compression_Scheme>
<Indices> "1 2 3 4 5" </Indices>
</Edge_Indices>
<Optional_Opcode> "0x00000052" </Optional_Opcode>
<Edge_Weights>
<Compression_Scheme> "4" </Compression_Scheme>
<WeightCount> "2" </WeightCount>
<Progress> "0" </Progress>
<Progress> "3" </Progress>
<Weights> "1.000000" </Weights>
<Weights> "2.000000" </Weights>
</Edge_Weights>
<Optional_Opcode> "0x0000004C" </Optional_Opcode>
<Edge_Normals>
<Compression_Scheme> "4" </Compression_Scheme>
<Edge_Normal_Count> "1" </Edge_Normal_Count>
<Progress> "2" </Progress>
<Edge_Normals> "0 0" </Edge_Normals>
</Edge_Normals>
<Optional_Opcode> "0x00000063" </Optional_Opcode>
<TKE_Line>
<Points> "0 0 0 1 0 0" </Points>
</TKE_Line>
<TKE_Termination/>
</TKE_Shell>
<Optional_Opcode> "0x00000000" </Optional_Opcode>
</TKE_Shell>
)"},
    {"mesh", "'M' 08 i2 i2 0.0 0.0 0.0 1.0 0.0 0.0 0.0 1.0 0.0 1.0 1.0 0.0 4D 04 01 00 01 00 01 00",
        filled<TK_Mesh>([](auto& h) {
            ASSERT_TRUE(h.set_size(2, 2));
            h.points[3] = h.points[7] = h.points[9] = h.points[10] = 1;
            h.suboptions = h.has_optionals;
            h.set_edge_visibilities("\1\0\1\0\1"); // 1-0, 2-0, 2-1, 3-1, 3-2
        })},
    {"mesh whose first point has a normal", "'M' 08 i1 i2 0.0 0.0 0.0 1.0 0.0 0.0 02 07 05 01 00 i4 00 00 00 80 00",
        filled<TK_Mesh>([](auto& h) {
            ASSERT_TRUE(h.set_size(1, 2));
            h.points[3] = 1;
            h.suboptions = h.has_optionals;
            const float normals[] = {0, 1, 0, 0, 0, 0};
            h.set_vertex_normals(normals);
        }),
        R"(<TKE_Mesh>
<SubOptions> "0x00000008" </SubOptions>
<Rows> "1" </Rows>
<Columns> "2" </Columns>
<Points> "0 0 0 1 0 0" </Points>
<Optional_Opcode> "0x00000002" </Optional_Opcode>
<Vertex_Normals>
<Vertex_Normal_Count> "1" </Vertex_Normal_Count>
<Vertex_Normals> "0 1 0" </Vertex_Normals>
</Vertex_Normals>
<Optional_Opcode> "0x00000000" </Optional_Opcode>
</TKE_Mesh>
)"},
    {"mesh with compressed points", "'M' 01 i1 i2 01 i2 0.0 0.0 0.0 1.0 2.0 4.0 08 i6 00 00 00 FF FF FF",
        filled<TK_Mesh>([](auto& h) {
            ASSERT_TRUE(h.set_size(1, 2));
            h.points[3] = 1, h.points[4] = 2, h.points[5] = 4;
            h.suboptions = h.compressed_points;
        })},
    {"mesh of the oldest streams", "'M' i1 i1 1.0 2.0 3.0", filled<TK_Mesh>([](auto& h) {
         ASSERT_TRUE(h.set_size(1, 1));
         h.points[0] = 1, h.points[1] = 2, h.points[2] = 3;
         h.suboptions = h.compressed_points | h.has_optionals;
         h.suboptions2 = h.global_quantization;
         h.set_vertex_marker_indices(h.points.begin());
     }),
        nullptr, 100},
    {"tube", "'Q' i2 0.0 0.0 0.0 0.0 0.0 5.0 i1 0.5 1C 0.0 0.0 -1.0 0.0 0.0 1.0 15 04 01 00 00",
        filled<TK_PolyCylinder>([](auto& h) {
            const float points[] = {0, 0, 0, 0, 0, 5};
            ASSERT_EQ(h.set_points(2, points), TK_Ok);
            ASSERT_TRUE(h.set_radii(1));
            h.radii[0] = 0.5f;
            h.flags = h.has_start_normal | h.has_end_normal | h.has_attributes;
            h.start_normal[2] = -1;
            h.end_normal[2] = 1;
            h.set_vertex_marker_visibilities("\1\0");
        })},
});
