// Writes a stream opcode by opcode; the counterpart of Reader.h.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

#include <functional>

namespace q3dtk {

// `full` is called whenever the output area is: it takes the bytes produced, hands over an area with give_output and
// answers TK_Ok, or ends the writing with another status. The handler is not reset. A key, when it is not 0, names the
// object from then on, unless there was nothing to write. After any other answer than TK_Ok the stream may end within an
// opcode.
TK_Status write_opcode(
    BStreamFileToolkit& tk, BBaseOpcodeHandler& handler, const std::function<TK_Status()>& full, std::int64_t key = 0);

// Makes sure that everything written so far has been taken.
TK_Status finish_writing(BStreamFileToolkit& tk, const std::function<TK_Status()>& full);

}
