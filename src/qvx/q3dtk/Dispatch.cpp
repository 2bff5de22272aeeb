#include "qvx/q3dtk/Dispatch.h"

#include "qvx/q3dtk/OpcodeNames.h"

#include <new>
#include <utility>

using namespace q3dtk;

TK_Status TK_Default::Read(BStreamFileToolkit& tk)
{
    unsigned char opcode;
    try {
        if (const TK_Status s = next_.find(tk, opcode); s != TK_Ok) return s;
    } catch (const std::bad_alloc&) {
        return tk.Error(no_memory);
    }
    tk.count_opcode(opcode);
    tk.current_handler = &tk.handler(opcode);
    tk.current_handler->Reset();
    if (opcode == pause_opcode) ++tk.pauses_read;
    return tk.current_handler->Read(tk);
}

TK_Status NextOpcode::find(BStreamFileToolkit& tk, unsigned char& opcode)
{
    constexpr std::size_t max_element_length = 1024;
    constexpr std::string_view start_of_name = "<TKE_";
    if (!tk.ascii_mode) return tk.get_bytes(&opcode, 1);
    for (char c = 0;;) { // ends, because each turn reads a byte and the length of an element is limited
        if (const TK_Status s = tk.get_bytes(&c, 1); s != TK_Ok) return s;
        if (element_ == ";") { // a comment line, which is ignored
            if (c == '\n') element_.clear();
            continue;
        }
        if (element_.empty() && (c == '\r' || c == '\n' || c == '\t' || c == '\0')) continue;
        element_ += c;
        if (element_.size() > max_element_length) return tk.Error("an element is too long");
        if (c != '>') continue;

        const std::string element = std::exchange(element_, {});
        if (equals_ignoring_case(element, "<BSX>")) continue;
        // Older files have this end tag after a shell that is only a box.
        if (equals_ignoring_case(element, "</TKE_Shell>")) continue;
        if (equals_ignoring_case(element, "</BSX>")) return TK_Finished;
        std::string_view name = std::string_view(element).substr(0, element.find_first_of("/>"));
        name = name.substr(0, name.find_last_not_of(' ') + 1);
        if (!equals_ignoring_case(name.substr(0, start_of_name.size()), start_of_name))
            return tk.Error(" error, expected <OPCODE\n");
        const int found = find_opcode(name.substr(start_of_name.size()));
        if (found < 0) return tk.report("unknown opcode %s", element.c_str());
        opcode = static_cast<unsigned char>(found);
        return TK_Ok;
    }
}

TK_Status TK_Unavailable::Read(BStreamFileToolkit& tk)
{
    return tk.report("unhandled opcode %s read", OpcodeText(opcode()).text);
}
