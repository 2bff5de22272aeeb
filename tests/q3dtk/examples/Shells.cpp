#include "../Examples.h"

#include <gtest/gtest.h>

#include "qvx/q3dtk/Geometry.h"
#include "qvx/q3dtk/Mesh.h"
#include "qvx/q3dtk/Shell.h"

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
        values.carried[element] = 1;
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
        "'S' 91 04 00 02 01 i4 0.0 0.0 0.0 1.0 1.0 0.0 08 i12 00 00 00 FF 00 00 FF FF 00 00 FF 00 01 i10 08 04 00 01 "
        "02 "
        "03 FD 00 01 02",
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
     })},
    {"shell to come", "'S' 90 02 00 00", filled<TK_Shell>([](auto& h) { h.suboptions2 = h.is_null; })},
    {"shell of other opcodes", "'S' 90 01 00 00 'l' 0.0 0.0 0.0 1.0 0.0 0.0 'l' 0.0 0.0 0.0 1.0 0.0 0.0 00",
        filled<TK_Shell>([](auto& h) {
            h.suboptions2 = h.is_collection;
            h.collection.push_back(line());
            h.collection.push_back(line());
        })},
    {"what vertices carry",
        "'S' 18 00 i3 0.0 0.0 0.0 1.0 0.0 0.0 1.0 1.0 0.0 01 i5 08 03 00 01 02 "
        "01 07 05 i4 A8 AB AE BA "                                               // normals: angles 23 and 10 of 31
        "03 01 02 0.0 0.0 1.0 2.0 08 i8 00 FF 00 00 00 00 FF 00 "                // parameters
        "05 01 08 i9 FF 00 00 00 FF 00 00 00 FF "                                // colours
        "08 01 08 01 01 i3 FF FF 00 "                                            // one of them for edges
        "0B 01 0.0 3.0 0.0 0.0 0.0 0.0 08 i4 00 FF 55 00 "                       // indices
        "0E 01 5.0 5.0 0.0 0.0 0.0 0.0 08 01 02 i4 00 00 00 00 "                 // one of them for edges
        "15 04 01 00 01 18 04 i3 00 01 02 02 FF 03 'dot' 05 1A 04 i1 00 1.5 00", // markers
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
            h.set_vertex_marker_visibilities("\1\0\1");
            h.set_vertex_marker_symbols("\2\xFF\5");
            h.vertex_marker_symbols.names.resize(3);
            ASSERT_TRUE(h.vertex_marker_symbols.names[1].assign("dot"));
            h.set_vertex_marker_sizes(nullptr);
            list(h.vertex_marker_sizes, {0});
            h.vertex_marker_sizes.floats[0] = 1.5f;
        })},
    {"what faces and edges carry",
        "'S' 18 00 i4 0.0 0.0 0.0 1.0 0.0 0.0 1.0 1.0 0.0 0.0 1.0 0.0 01 i9 08 03 00 01 02 03 00 02 03 "
        "22 01 08 01 01 i3 FF 00 FF "                                            // a colour
        "23 01 1.0 2.0 0.0 0.0 0.0 0.0 08 i4 00 00 FF 00 "                       // indices
        "33 09 02 01 01 27 04 01 00 2A 04 i1 01 07 "                             // regions, visibilities, a pattern
        "25 04 0.0 0.0 0.0 3.1415927 "                                           // normals up and down
        "4D 04 01 00 01 01 01 50 04 i5 00 01 02 03 04 01 FF 04 'dash' 02 03 04 " // of edges: visibilities, patterns,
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
            h.set_face_visibilities("\1\0");
            h.set_face_patterns(nullptr);
            list(h.face_patterns, {1});
            h.face_patterns.bytes[1] = 7;
            h.set_face_normals(normals);
            h.set_edge_visibilities("\1\0\1\1\1");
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
        })},
    {"mesh", "'M' 08 i2 i2 0.0 0.0 0.0 1.0 0.0 0.0 0.0 1.0 0.0 1.0 1.0 0.0 4D 04 01 00 01 00 01 00",
        filled<TK_Mesh>([](auto& h) {
            ASSERT_TRUE(h.set_size(2, 2));
            h.points[3] = h.points[7] = h.points[9] = h.points[10] = 1;
            h.suboptions = h.has_optionals;
            h.set_edge_visibilities("\1\0\1\0\1"); // 1-0, 2-0, 2-1, 3-1, 3-2
        })},
    {"mesh with compressed points", "'M' 01 i1 i2 01 i2 0.0 0.0 0.0 1.0 2.0 4.0 08 i6 00 00 00 FF FF FF",
        filled<TK_Mesh>([](auto& h) {
            ASSERT_TRUE(h.set_size(1, 2));
            h.points[3] = 1, h.points[4] = 2, h.points[5] = 4;
            h.suboptions = h.compressed_points;
        })},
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
