// Reads a stream opcode by opcode.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

#include <functional>

namespace q3dtk {

// Calls `more` whenever the input runs out. It must provide the next bytes with give_input and return TK_Ok. Any other
// status stops reading; a later call of read_stream then continues at the same place. `found` is called for each opcode
// after its Execute, and can stop reading in the same way. Returns the status that stopped reading, which is
// TK_Finished at the end of the stream.
TK_Status read_stream(BStreamFileToolkit& tk, const std::function<TK_Status()>& more,
    const std::function<TK_Status(BBaseOpcodeHandler&)>& found = nullptr);

}
