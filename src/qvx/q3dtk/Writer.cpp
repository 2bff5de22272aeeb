#include "qvx/q3dtk/Writer.h"

namespace q3dtk {

namespace {

TK_Status make_room(BStreamFileToolkit& tk, const std::function<TK_Status()>& full)
{
    do
        if (const TK_Status s = full(); s != TK_Ok) return s;
    while (tk.flush() == TK_Pending);
    return TK_Ok;
}

}

TK_Status write_opcode(
    BStreamFileToolkit& tk, BBaseOpcodeHandler& handler, const std::function<TK_Status()>& full, std::int64_t key)
{
    const auto complete = [&](auto step) {
        TK_Status s;
        while ((s = step()) == TK_Pending)
            if (s = make_room(tk, full); s != TK_Ok) break;
        return s;
    };
    const auto write = [&] { return complete([&] { return handler.Write(tk); }); };
    if (key == 0) return write();

    tk.last_keys.clear();
    tk.append_last_key(key); // before writing, because some objects tag themselves
    if (tk.last_keys.empty()) return TK_Fail;
    const int before = tk.opcodes();
    TK_Status s = write();
    const bool written = tk.opcodes() != before; // if nothing was written, a tag would apply to the previous object
    if (s == TK_Ok && written) s = complete([&] { return tk.Tag(-1); });
    tk.last_keys.clear(); // the next object has another key, or none
    return s;
}

TK_Status finish_writing(BStreamFileToolkit& tk, const std::function<TK_Status()>& full)
{
    const TK_Status s = make_room(tk, full);
    return s == TK_Ok && tk.produced() > 0 ? full() : s;
}

}
