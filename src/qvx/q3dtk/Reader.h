// Reads a stream opcode by opcode.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

#include <functional>

namespace q3dtk {

// `more` is called whenever the input runs out: it hands over the next piece with give_input and answers TK_Ok, or ends
// the reading with another status, after which the same call goes on where it stood. `found` sees each opcode after it
// was executed, and may end the reading too. The answer is what ended it: TK_Finished after a whole stream.
TK_Status read_stream(BStreamFileToolkit& tk, const std::function<TK_Status()>& more,
    const std::function<TK_Status(BBaseOpcodeHandler&)>& found = nullptr);

}
