#include "qvx/q3dtk/Reader.h"

#include <utility>

namespace q3dtk {

TK_Status read_stream(BStreamFileToolkit& tk, const std::function<TK_Status()>& more,
    const std::function<TK_Status(BBaseOpcodeHandler&)>& found)
{
    for (;;) { // ends, because each turn reads at least an opcode, and `more` stops at the end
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
