#include "../Examples.h"

#include <gtest/gtest.h>

#include <numeric>

#include "qvx/q3dtk/Geometry.h"

// Fills values with 1, 2, 3 and so on.
static void count_up(auto&& values, float first = 1) { std::iota(std::begin(values), std::end(values), first); }

static const Examples geometry({
    {"marker", "'X' 1.0 2.0 3.0", filled<TK_Point>([](auto& h) { count_up(h.point); }, 'X'),
        "<TKE_Marker>\n<Point> \"1 2 3\" </Point>\n</TKE_Marker>\n"},
    {"text path", "'|' 1.0 2.0 3.0", filled<TK_Point>([](auto& h) { count_up(h.point); }, '|')},
    {"local light", "'.' 1.0 2.0 3.0 81",
        filled<TK_Point>(
            [](auto& h) {
                count_up(h.point);
                h.options = 0x81;
            },
            '.'),
        "<TKE_Local_Light>\n<Point> \"1 2 3\" </Point>\n<Options> \"-127\" </Options>\n</TKE_Local_Light>\n"},
    {"distant light", "'d' 1.0 2.0 3.0 00", filled<TK_Point>([](auto& h) { count_up(h.point); }, 'd')},
    {"line", "'l' 1.0 2.0 3.0 4.0 5.0 6.0", filled<TK_Line>([](auto& h) { count_up(h.points); })},
    {"infinite line", "'`' 1.0 2.0 3.0 4.0 5.0 6.0", filled<TK_Infinite_Line>([](auto& h) { count_up(h.points); })},
    {"polyline", "'L' i-2 1.0 2.0 3.0 4.0 5.0 6.0",
        filled<TK_Polypoint>(
            [](auto& h) {
                ASSERT_TRUE(h.set_point_count(-2));
                count_up(h.points);
            },
            'L')},
    {"polygon", "'G' i2 1.0 2.0 3.0 4.0 5.0 6.0",
        filled<TK_Polypoint>(
            [](auto& h) {
                ASSERT_TRUE(h.set_point_count(2));
                count_up(h.points);
            },
            'G'),
        "<TKE_Polygon>\n<Count> \"2\" </Count>\n<Points> \"1 2 3 4 5 6\" </Points>\n</TKE_Polygon>\n"},
    {"circle", "'C' 1.0 2.0 3.0 4.0 5.0 6.0 7.0 8.0 9.0 00",
        filled<TK_Circle>(
            [](auto& h) {
                count_up(h.start);
                count_up(h.middle, 4);
                count_up(h.end, 7);
            },
            'C')},
    {"arc with its centre", "'c' 1.0 2.0 3.0 4.0 5.0 6.0 7.0 8.0 9.0 01 10.0 11.0 12.0",
        filled<TK_Circle>(
            [](auto& h) {
                count_up(h.start);
                count_up(h.middle, 4);
                count_up(h.end, 7);
                count_up(h.center, 10);
                h.flags = TK_Circle::has_center;
            },
            'c'),
        "<TKE_Circular_Arc>\n<Start> \"1 2 3\" </Start>\n<Middle> \"4 5 6\" </Middle>\n<End> \"7 8 9\" </End>\n"
        "<Flags> \"0x00000001\" </Flags>\n<Center> \"10 11 12\" </Center>\n</TKE_Circular_Arc>\n"},
    {"chord", "'\\' 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 00", filled<TK_Circle>([](auto&) {}, '\\')},
    {"wedge", "'w' 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 00", filled<TK_Circle>([](auto&) {}, 'w')},
    {"ellipse", "'E' 1.0 2.0 3.0 4.0 5.0 6.0 7.0 8.0 9.0",
        filled<TK_Ellipse>(
            [](auto& h) {
                count_up(h.center);
                count_up(h.major, 4);
                count_up(h.minor, 7);
            },
            'E')},
    {"elliptical arc", "'e' 1.0 2.0 3.0 4.0 5.0 6.0 7.0 8.0 9.0 0.25 0.5",
        filled<TK_Ellipse>(
            [](auto& h) {
                count_up(h.center);
                count_up(h.major, 4);
                count_up(h.minor, 7);
                h.limits[0] = 0.25f;
                h.limits[1] = 0.5f;
            },
            'e')},
    {"sphere", "1A 01 1.0 2.0 3.0 4.0", filled<TK_Sphere>([](auto& h) {
         count_up(h.center);
         h.radius = 4;
     }),
        "<TKE_Sphere>\n<Flags> \"0x00000001\" </Flags>\n<Center> \"1 2 3\" </Center>\n"
        "<Radius> \"4.000000\" </Radius>\n</TKE_Sphere>\n"},
    {"sphere with axes", "1A 00 0.0 0.0 0.0 -1.0 0.0 1.0 0.0 1.0 0.0 0.0",
        filled<TK_Sphere>([](auto& h) { h.flags = 0; })},
    {"cylinder", "'Y' 1.0 2.0 3.0 4.0 5.0 6.0 7.0 03", filled<TK_Cylinder>([](auto& h) {
         count_up(h.axis);
         h.radius = 7;
         h.flags = 3;
     })},
    {"grid", "'g' 02 1.0 2.0 3.0 4.0 5.0 6.0 7.0 8.0 9.0 i10 i11", filled<TK_Grid>([](auto& h) {
         h.type = 2;
         count_up(h.origin);
         count_up(h.ref1, 4);
         count_up(h.ref2, 7);
         h.counts[0] = 10;
         h.counts[1] = 11;
     })},
    {"area light", "'a' i1 1.0 2.0 3.0 05", filled<TK_Area_Light>([](auto& h) {
         ASSERT_TRUE(h.set_points(1));
         count_up(h.points);
         h.options = 5;
     })},
    {"spot light", "'^' 1.0 2.0 3.0 4.0 5.0 6.0 24 7.0 8.0", filled<TK_Spot_Light>([](auto& h) {
         count_up(h.position);
         count_up(h.target, 4);
         h.options = 0x24;
         h.inner = 7;
         h.concentration = 8;
     }),
        "<TKE_Spot_Light>\n<Position> \"1 2 3\" </Position>\n<Target> \"4 5 6\" </Target>\n"
        "<Options> \"0x00000024\" </Options>\n<Inner> \"7.000000\" </Inner>\n"
        "<Concentration> \"8.000000\" </Concentration>\n</TKE_Spot_Light>\n"},
    {"cutting planes", "'/' i2 1.0 2.0 3.0 4.0 5.0 6.0 7.0 8.0", filled<TK_Cutting_Plane>([](auto& h) {
         ASSERT_TRUE(h.set_planes(2));
         count_up(h.planes);
     })},
    {"cutting plane of old streams", "'/' 1.0 2.0 3.0 4.0", filled<TK_Cutting_Plane>([](auto& h) {
         ASSERT_TRUE(h.set_planes(1));
         count_up(h.planes);
     }),
        "<TKE_Cutting_Plane>\n<Planes> \"1 2 3 4\" </Planes>\n</TKE_Cutting_Plane>\n", 1304},
});
