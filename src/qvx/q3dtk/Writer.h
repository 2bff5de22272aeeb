// Writes a stream opcode by opcode; the counterpart of Reader.h.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

#include <functional>

namespace q3dtk {

// Calls `full` whenever the output area is full. It must save the bytes produced, provide a new area with give_output
// and return TK_Ok. Any other status stops writing. If `key` is not 0, the object is tagged with it, so that later
// opcodes can refer to the object. The handler is not reset. Unless the result is TK_Ok, the stream may end in the
// middle of an opcode.
TK_Status write_opcode(
    BStreamFileToolkit& tk, BBaseOpcodeHandler& handler, const std::function<TK_Status()>& full, std::int64_t key = 0);

// Passes all bytes that are still buffered to `full`.
TK_Status finish_writing(BStreamFileToolkit& tk, const std::function<TK_Status()>& full);

}
