#include "qvx/q3dtk/Reader.h"

#include <utility>

namespace q3dtk {

TK_Status read_stream(BStreamFileToolkit& tk, const std::function<TK_Status()>& more,
    const std::function<TK_Status(BBaseOpcodeHandler&)>& found)
{
    for (;;) { // each turn takes at least the byte of an opcode, and `more` tells when there are no further ones
        TK_Status s;
        while ((s = tk.current_handler->Read(tk)) == TK_Pending)
            if (s = more(); s != TK_Ok) return s;
        BBaseOpcodeHandler& handler = *std::exchange(tk.current_handler, &tk.default_handler());
        if (s != TK_Ok && s != TK_Paused) return s;
        if (s = handler.Execute(tk); s != TK_Ok && s != TK_Rescan) return s;
        if (!found) continue;
        if (s = found(handler); s != TK_Ok) return s;
    }
}

}
