#include "../Examples.h"

#include <gtest/gtest.h>

#include "qvx/q3dtk/Dictionary.h"
#include "qvx/q3dtk/References.h"

static const Examples references({
    {"include segment", "'<' 05 'walls'",
        filled<TK_Referenced_Segment>([](auto& h) { ASSERT_TRUE(h.set_segment("walls")); }, '<'),
        "<TKE_Include_Segment>\n<Length> \"5\" </Length>\n<String> \"walls\" </String>\n</TKE_Include_Segment>\n"},
    {"style segment with a condition", "'{' 00 05 'walls' 01 'a'",
        filled<TK_Referenced_Segment>(
            [](auto& h) { ASSERT_TRUE(h.set_segment("walls") && h.condition.assign("a")); }, '{'),
        "<TKE_Style_Segment>\n<Has_Condition_Length_Flag> \"0\" </Has_Condition_Length_Flag>\n"
        "<Length> \"5\" </Length>\n<String> \"walls\" </String>\n<Condition_Length> \"1\" </Condition_Length>\n"
        "<Condition> \"a\" </Condition>\n</TKE_Style_Segment>\n"},
    {"reference", "'r' i7 00", filled<TK_Reference>([](auto& h) { h.index = 7; }),
        "<TKE_Reference>\n<Index> \"7\" </Index>\n<Condition_Length> \"0\" </Condition_Length>\n</TKE_Reference>\n"},
    {"reference with a condition", "'r' i7 02 'ab'", filled<TK_Reference>([](auto& h) {
         h.index = 7;
         ASSERT_TRUE(h.condition.assign("ab"));
     })},
    {"instance", "'&' i3 i0 i7 i-1 05 1.0 0.0 0.0 0.0 1.0 0.0 0.0 0.0 1.0 4.0 5.0 6.0",
        filled<TK_Instance>([](auto& h) {
            h.from_index = 3;
            h.to_index = 7;
            h.to_variant = -1;
            h.options = 5;
            h.matrix[0] = h.matrix[5] = h.matrix[10] = h.matrix[15] = 1;
            h.matrix[12] = 4;
            h.matrix[13] = 5;
            h.matrix[14] = 6;
        }),
        "<TKE_Repeat_Object>\n<From_Index> \"3\" </From_Index>\n<From_Variant> \"0\" </From_Variant>\n"
        "<To_Index> \"7\" </To_Index>\n<To_Variant> \"-1\" </To_Variant>\n<Options> \"5\" </Options>\n"
        "<Matrix_0> \"1 0 0\" </Matrix_0>\n<Matrix_4> \"0 1 0\" </Matrix_4>\n<Matrix_8> \"0 0 1\" </Matrix_8>\n"
        "<Matrix_12> \"4 5 6\" </Matrix_12>\n</TKE_Repeat_Object>\n"},
    {"delete object", "7F i12", filled<TK_Delete_Object>([](auto& h) { h.index = 12; })},
    {"bounding sphere of the model", "'B' 01 1.0 2.0 3.0 2.0",
        filled<TK_Bounding>(
            [](auto& h) {
                h.set_sphere({1, 2, 3}, 2);
            },
            'B'),
        "<TKE_Bounding_Info>\n<Type> \"1\" </Type>\n<Values> \"1 2 3 2\" </Values>\n</TKE_Bounding_Info>\n"},
    {"bounding box of a segment", "'b' 00 1.0 2.0 3.0 4.0 5.0 6.0",
        filled<TK_Bounding>(
            [](auto& h) {
                h.set_box({1, 2, 3}, {4, 5, 6});
            },
            'b')},
    // Between the pauses and the offset of the dictionary, there is a zlib stream with a count of 0.
    {"empty dictionary", "'D' 03 s0 78 DA 63 60 60 60 00 00 00 04 00 01 i0", filled<TK_Dictionary>([](auto&) {}),
        "<TKE_Dictionary>\n<Format> \"3\" </Format>\n<Pauses> \"0\" </Pauses>\n<Pause_Table> \" </Pause_Table>\n"
        "<Count> \"0\" </Count>\n<Dictionary_Offset> \"0\" </Dictionary_Offset>\n</TKE_Dictionary>\n"},
    {"dictionary locater", "'_' i100 i3000", filled<TK_Dictionary_Locater>([](auto& h) {
         h.size = 100;
         h.offset = 3000;
     })},
});
