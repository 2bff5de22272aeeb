#include "qvx/q3dtk/OpcodeList.h"

#include "qvx/q3dtk/Archive.h"
#include "qvx/q3dtk/Framing.h"

namespace q3dtk {

extern template class q3dtk::OpcodeWithFields<TK_Terminator>;

template<class Ar> TK_Status OpcodeList::fields(Ar& ar, NestedOpcodes& items)
{
    BStreamFileToolkit& tk = ar.toolkit();

    BSF_FIELDS
    if (ar.writing) {
        for (ar.progress() = 0; ar.progress() < std::ssize(items); ++ar.progress()) {
            items[std::size_t(ar.progress())]->rewind();
            BSF_STEP(ar.nested(*items[std::size_t(ar.progress())]));
        }
        end_ = std::make_unique<TK_Terminator>(0, false);
        BSF_STEP(ar.nested(*end_));
    } else {
        items.clear();
        for (next_.restart();;) { // ends, because each turn reads at least an opcode
            BSF_STEP(next_.find(tk, opcode_));
            if (opcode_ == 0) break;
            if (!ar.add_parts(1)) return ar.fail(too_many_nested);
            // Opcodes whose handlers cannot be cloned have no meaning in a list. The toolkit's own handler reads them,
            // and they are ignored.
            current_ = &tk.handler(opcode_);
            if (current_->can_be_cloned()) {
                items.emplace_back();
                if (const TK_Status s = current_->clone(tk, items.back()); s != TK_Ok) return s;
                current_ = items.back().get();
                current_->set_opcode(opcode_); // clone turns a view into a camera
            }
            current_->Reset();
            BSF_STEP(ar.nested(*current_));
        }
        BSF_STEP(ar.rest_of_line());
    }
    BSF_END;
}

BSF_SCRIPT(OpcodeList::fields, NestedOpcodes&);

}
