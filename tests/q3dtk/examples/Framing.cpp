#include "../Examples.h"

#include "qvx/q3dtk/Framing.h"

static const Examples framing({
    {"comment", "';' 'made by hand' 0A", filled<TK_Comment>([](auto& h) { h.set_text("made by hand"); }),
        "<TKE_Comment>made by hand</TKE_Comment>\n"},
    {"comment with a line feed at its end", "';' 'abc' 0A", filled<TK_Comment>([](auto& h) { h.set_text("abc\n"); })},
    {"comment with a line feed inside", "';' 'a b' 0A", filled<TK_Comment>([](auto& h) { h.set_text("a\nb"); })},
    {"empty comment", "';' 0A", filled<TK_Comment>([](auto&) {})},
    {"file information", "'I' 06 9A 00 00", filled<TK_File_Info>([](auto& h) { h.flags = 0x9A06; }),
        "<TKE_File_Info>\n<Flags> \"0x00009A06\" </Flags>\n</TKE_File_Info>\n"},
    {"pause", "01", filled<TK_Terminator>([](auto&) {}, 1), "<TKE_Pause/>\n"},
});
