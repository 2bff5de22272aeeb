#include "../Examples.h"

#include <gtest/gtest.h>

#include <numeric>

#include "qvx/q3dtk/Nurbs.h"

static void count_up(BArray<float>& values, float first) { std::iota(values.begin(), values.end(), first); }

static void fill_trims(TK_NURBS_Surface& h)
{
    h.optionals = h.has_trims;
    SV_NURBS_Trim& last = *h.new_trim(SV_NURBS_Trim::collection);
    last.options = 1;
    SV_NURBS_Trim& curve = *last.children.emplace_back(std::make_unique<SV_NURBS_Trim>(SV_NURBS_Trim::curve));
    curve.options = curve.has_weights | curve.has_knots;
    curve.degree = 1;
    curve.count = 1;
    ASSERT_TRUE(curve.points.resize(2) && curve.weights.resize(1) && curve.knots.resize(3));
    count_up(curve.points, 1);
    count_up(curve.weights, 3);
    count_up(curve.knots, 4);
    SV_NURBS_Trim& first = *h.new_trim(SV_NURBS_Trim::polyline);
    first.count = 1;
    ASSERT_TRUE(first.points.resize(2));
    count_up(first.points, 8);
}

static const Examples nurbs({
    {"NURBS curve", "'N' 07 01 i2 1.0 2.0 3.0 4.0 5.0 6.0 7.0 8.0 9.0 10.0 11.0 12.0 0.25",
        filled<TK_NURBS_Curve>([](auto& h) {
            h.optionals = h.has_weights | h.has_knots;
            ASSERT_TRUE(h.set_curve(1, 2, 0.25f));
            count_up(h.control_points, 1);
            count_up(h.weights, 7);
            count_up(h.knots, 9);
        }),
        "<TKE_NURBS_Curve>\n<Optionals> \"0x00000007\" </Optionals>\n<Degree> \"1\" </Degree>\n"
        "<Control_Point_Count> \"2\" </Control_Point_Count>\n<Control_Points> \"1 2 3 4 5 6\" </Control_Points>\n"
        "<Weights> \"7 8\" </Weights>\n<Knots> \"9 10 11 12\" </Knots>\n<Start> \"0.250000\" </Start>\n"
        "</TKE_NURBS_Curve>\n"},
    {"NURBS surface", "'A' 03 01 02 i1 i2 1.0 2.0 3.0 4.0 5.0 6.0 7.0 8.0 9.0 10.0 11.0 12.0 13.0 14.0 15.0 16.0",
        filled<TK_NURBS_Surface>([](auto& h) {
            h.optionals = h.has_weights | h.has_knots;
            ASSERT_TRUE(h.set_surface(1, 2, 1, 2));
            count_up(h.control_points, 1);
            count_up(h.weights, 7);
            count_up(h.knots[0], 9);
            count_up(h.knots[1], 12);
        }),
        "<TKE_NURBS_Surface>\n<Optionals> \"0x00000003\" </Optionals>\n<Degree> \"1 2\" </Degree>\n"
        "<Size> \"1 2\" </Size>\n<Control_Points> \"1 2 3 4 5 6\" </Control_Points>\n<Weights> \"7 8\" </Weights>\n"
        "<U_Knots> \"9 10 11\" </U_Knots>\n<V_Knots> \"12 13 14 15 16\" </V_Knots>\n</TKE_NURBS_Surface>\n"},
    {"trimmed surface", "'A' 04 00 00 i0 i0 01 00 i1 8.0 9.0 03 01 02 06 i1 1.0 2.0 01 3.0 4.0 5.0 6.0 00 00",
        filled<TK_NURBS_Surface>(fill_trims),
        "<TKE_NURBS_Surface>\n<Optionals> \"0x00000004\" </Optionals>\n<Degree> \"0 0\" </Degree>\n"
        "<Size> \"0 0\" </Size>\n<Control_Points> \" </Control_Points>\n<Type> \"0x00000001\" </Type>\n"
        "<Options> \"0x00000000\" </Options>\n<Count> \"1\" </Count>\n<Points> \"8 9\" </Points>\n"
        "<Type> \"0x00000003\" </Type>\n<Options> \"0x00000001\" </Options>\n<Type> \"0x00000002\" </Type>\n"
        "<Options> \"0x00000006\" </Options>\n<Count> \"1\" </Count>\n<Points> \"1 2\" </Points>\n"
        "<Degree> \"1\" </Degree>\n<Weights> \"3\" </Weights>\n<Knots> \"4 5 6\" </Knots>\n"
        "<Type> \"0x00000000\" </Type>\n<Type> \"0x00000000\" </Type>\n</TKE_NURBS_Surface>\n"},
});
